/*
 * Draws the test broadcast's row from a display object that is worked out elsewhere: the head, the
 * ticked steps, the lines and the button. It keeps no state of its own, and a press only calls
 * `onSend`.
 */
import type { ReactElement } from 'react';
import { Button, Mark } from '../../kit/index.ts';
import type { TestBroadcastDisplay } from '../testBroadcast/testBroadcastDisplay.ts';
import { TEST_BROADCAST_WORDS } from '../words/testBroadcast.ts';
import { CheckHead } from './ChecksList.tsx';

export type TestBroadcastRowProps = {
  row: TestBroadcastDisplay;
  /**
   * Has no effect while `row.pending` is true: the button then shows as pending and not as
   * disabled, even if both are set.
   */
  isDisabled: boolean;
  onSend: () => void;
};

/** The last check. It sends half a minute of the room, and follows it as far as the listeners. */
export function TestBroadcastRow({ row, isDisabled, onSend }: TestBroadcastRowProps): ReactElement {
  return (
    <li className="check">
      <CheckHead name={TEST_BROADCAST_WORDS.row} mark={row.mark} word={row.word} />
      {row.stepsTicked.length > 0 && (
        <ul className="check__steps">
          {row.stepsTicked.map((step) => (
            <li key={step}>
              <Mark mark="tick" />
              {step}
            </li>
          ))}
        </ul>
      )}
      {row.lines.map((line) => (
        <p key={line} className="small">
          {line}
        </p>
      ))}
      <div>
        <Button isPending={row.pending} isDisabled={isDisabled && !row.pending} onPress={onSend}>
          {row.button}
        </Button>
      </div>
    </li>
  );
}
