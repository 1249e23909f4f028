/*
 * Drives the queue with a lookup that answers only when the test says so, to check which lookups
 * run, who shares one and in what order they are told.
 */
import { expect, test } from 'vitest';
import { oneLookupAtATime } from './oneLookupAtATime.ts';

test('looks names up one after the other, and the same name once for all who wait', () => {
  const running: { host: string; answer: (address: string) => void }[] = [];
  const told: string[] = [];
  const lookUp = oneLookupAtATime((host, _options, told) => {
    if (host === 'refused') throw new Error('not a name');
    running.push({ host, answer: (address) => told(null, address, 4) });
  });
  const ask = (host: string, who: string, family = 0) =>
    lookUp(host, { family }, (error, address) =>
      told.push(`${who}: ${error ? error.message : (address as string)}`),
    );

  ask('one', 'a');
  ask('two', 'b');
  ask('one', 'c');
  ask('one', 'd', 6);
  ask('refused', 'e');
  expect(running.map(({ host }) => host)).toEqual(['one']);
  running[0]?.answer('1.1.1.1');
  // A second answer to a finished lookup is ignored, as that lookup no longer heads the queue.
  running[0]?.answer('9.9.9.9');
  expect(told).toEqual(['a: 1.1.1.1', 'c: 1.1.1.1']);
  running[1]?.answer('2.2.2.2');
  running[2]?.answer('::1');
  // The refused name fails while the next lookup is being started, which happens before "d" is
  // told.
  expect(told.slice(2)).toEqual(['b: 2.2.2.2', 'e: not a name', 'd: ::1']);

  lookUp('three', {}, () => ask('four', 'f'));
  running[3]?.answer('3.3.3.3');
  expect(running.map(({ host }) => host)).toEqual(['one', 'two', 'one', 'three', 'four']);
});
