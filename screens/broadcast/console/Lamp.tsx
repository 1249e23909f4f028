import type { ReactElement } from 'react';
import './lamp.css';

/**
 * The lamp says what listeners hear now. It is red while they hear the room, amber while they
 * should but don't, and unlit otherwise.
 */
export type Lamp = {
  says: string;
  tally?: 'on-air' | 'not-heard';
  /**
   * A word is the largest, to be read from afar, and a phrase is large too. Without this, it is a
   * sentence.
   */
  reads?: 'word' | 'phrase';
};

/** A sentence longer than this takes two lines, in smaller letters. */
const LONG_CHARACTERS = 60;

export function LampLine({ says, tally, reads }: Lamp): ReactElement {
  return (
    <p
      className="lamp"
      role="status"
      data-tally={tally}
      data-reads={reads}
      data-long={(tally && says.length > LONG_CHARACTERS) || undefined}
    >
      {says}
    </p>
  );
}
