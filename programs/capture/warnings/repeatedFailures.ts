/**
 * Folds the log of a reader that fails the same way again and again: the first failures are
 * written whole, each later one as a single line. The lines of a later attempt are held until it is
 * known how that attempt ends.
 */
import { withoutFfmpegsAddresses } from '../inputs/soundInputs.ts';
import type { ReaderFailure } from '../sound/reading/readerSupervisor.ts';

export type RepeatedFailures = {
  /** A line of a reader's failure or of its retry. */
  line(text: string): void;
  failed(failure: ReaderFailure): void;
  /** The same source is about to be read again after a failure. */
  restartBegins(): void;
  over(): void;
};

const FAILURES_WRITTEN_WHOLE = 5;

export function createRepeatedFailures(log: (line: string) => void): RepeatedFailures {
  let mode: 'writing' | 'holding' | 'dropping' = 'writing';
  let held: string[] = [];
  let last: ReaderFailure | null = null;
  let alikeInARow = 0;

  function writeWhatIsHeld(): void {
    for (const text of held) log(text);
    held = [];
  }

  return {
    line(text) {
      if (mode === 'writing') log(text);
      else if (mode === 'holding') held.push(text);
    },
    failed(failure) {
      // The supervisor counts from 1 again once the reader has worked.
      if (failure.inARow === 1) last = null;
      alikeInARow = last !== null && areAlike(last, failure) ? alikeInARow + 1 : 1;
      last = failure;
      if (alikeInARow > FAILURES_WRITTEN_WHOLE) {
        held = [];
        log(`the reader failed again as before, the ${ordinal(failure.inARow)} in a row`);
        mode = 'dropping';
      } else {
        writeWhatIsHeld();
        for (const text of failure.logLines) log(text);
        mode = 'writing';
      }
    },
    restartBegins() {
      writeWhatIsHeld();
      mode = alikeInARow >= FAILURES_WRITTEN_WHOLE ? 'holding' : 'writing';
    },
    over() {
      writeWhatIsHeld();
      mode = 'writing';
      last = null;
      alikeInARow = 0;
    },
  };
}

function areAlike(one: ReaderFailure, other: ReaderFailure): boolean {
  const texts = [one, other].map(({ why, linesSaid }) =>
    JSON.stringify([why, linesSaid.map(withoutFfmpegsAddresses)]),
  );
  return texts[0] === texts[1];
}

/** 1st, 2nd, 3rd, 4th, 11th, 21st. */
export function ordinal(count: number): string {
  const isATeen = count % 100 >= 11 && count % 100 <= 13;
  const ending = isATeen ? undefined : ['th', 'st', 'nd', 'rd'][count % 10];
  return `${count}${ending ?? 'th'}`;
}
