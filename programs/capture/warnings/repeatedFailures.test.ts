/*
 * Plays a reader's failures to the log folder in a fixed order: a restart begins, a line comes,
 * the failure is told, another line comes. What each attempt adds to the log is compared whole, so
 * a line that leaks out or is lost shows.
 */
import { expect, test } from 'vitest';
import { createRepeatedFailures, ordinal } from './repeatedFailures.ts';

/**
 * The default line carries an address that differs with inARow, so attempts are alike only while
 * such addresses are left out of the comparison.
 */
function begin() {
  const said: string[] = [];
  const failures = createRepeatedFailures((line) => void said.push(line));
  /** A reader is started, says something, and fails. Gives what the log got of it. */
  const attempt = (inARow: number, linesSaid = [`[dshow @ 0x${inARow}00] no device`]) => {
    const before = said.length;
    failures.restartBegins();
    failures.line('started');
    failures.failed({
      why: 'it ended',
      linesSaid,
      inARow,
      retryWaitIsOver: false,
      logLines: ['it ended', 'it waits'],
    });
    failures.line('its wait is over');
    return said.slice(before);
  };
  return { failures, said, attempt };
}

const WHOLE = ['started', 'it ended', 'it waits', 'its wait is over'];

test('five failures alike are written whole, and each later one in a line', () => {
  const { attempt } = begin();
  for (let inARow = 1; inARow <= 5; inARow += 1) expect(attempt(inARow)).toEqual(WHOLE);
  expect(attempt(6)).toEqual(['the reader failed again as before, the 6th in a row']);
  expect(attempt(7)).toEqual(['the reader failed again as before, the 7th in a row']);
  // A different text sets the count of failures alike back to 1, so the held 'started' is written
  // too.
  expect(attempt(8, ['something else'])).toEqual(WHOLE);
  expect(attempt(9, ['something else'])).toEqual(WHOLE);
});

test('the attempt that works is written whole, and a new run of failures too', () => {
  const { failures, said, attempt } = begin();
  for (let inARow = 1; inARow <= 6; inARow += 1) attempt(inARow);
  failures.restartBegins();
  failures.line('started at last');
  // After six failures alike a restart's lines are held, since this attempt may fail as well;
  // over() lets them out.
  expect(said.at(-1)).not.toBe('started at last');
  failures.over();
  expect(said.at(-1)).toBe('started at last');
  expect(attempt(1)).toEqual(WHOLE);
});

test('ordinals have their English endings', () => {
  expect([1, 2, 3, 4, 10, 11, 12, 13, 21, 22, 23, 101, 111, 112].map(ordinal).join(' ')).toBe(
    '1st 2nd 3rd 4th 10th 11th 12th 13th 21st 22nd 23rd 101st 111th 112th',
  );
});
