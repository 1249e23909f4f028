/*
 * Draws one line of the summary, with a mark to see and the same state in hidden words for a
 * screen reader.
 */
import type { ReactElement } from 'react';
import { Mark } from '../../kit/index.ts';
import type { Witness } from '../controller/controllerState.ts';
import { WITNESS_WORDS } from '../words/stopping.ts';
import './summary.css';

const WITNESS_MARKS = { confirmed: 'tick', waiting: 'waiting', notConfirmed: 'warning' } as const;

/** A line of the summary. Without a witness, it has no mark. */
export function WitnessLine({
  says,
  witness,
}: {
  says: string;
  witness: Witness | null;
}): ReactElement {
  // "Ondraval has the stop" has no full stop, so one is put before the hidden words to keep them
  // apart.
  const isASentence = /[.…]$/.test(says);
  return (
    <li className="witness">
      <Mark mark={witness === null ? 'none' : WITNESS_MARKS[witness]} />
      <p>
        {says}
        {witness && (
          <span className="visually-hidden">
            {(isASentence ? ' ' : '. ') + WITNESS_WORDS[witness]}
          </span>
        )}
      </p>
    </li>
  );
}
