import type { ReactElement } from 'react';
import './lamp.css';

/**
 * What listeners hear now, on the one lamp that says so: red while they hear the room, amber while
 * they should and don't, and unlit while nothing is said of it.
 */
export type Lamp = {
  says: string;
  tally?: 'on-air' | 'not-heard';
  /** Large, to be read from afar: a word most of all. Else it is a sentence. */
  reads?: 'word' | 'phrase';
};

/** A sentence that takes two lines, which are set smaller. */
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
