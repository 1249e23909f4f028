import { expect, test } from 'vitest';
import { layOutAgendaMarkers } from './agendaMarkers.ts';
import { keptLength } from './changesDrawn.ts';
import { waveformPath } from './waveformPath.ts';

test('a bar of silence can still be seen, and the loudest leaves room above and below', () => {
  expect(waveformPath([0, 1])).toBe('M0 49.5h0.8v1.0h-0.8zM1 2.0h0.8v96.0h-0.8z');
});

test.each([
  [[0, 0.5], 300, [0, 150]],
  [[0.1, 0.11, 0.12], 300, [30, 60, 90]],
  [[0.97, 0.99, 1], 300, [212, 242, 272]],
  [[0.1, 0.2, 0.3], 87, null],
])('markers at %o of a line %i wide', (places, width, offsets) => {
  expect(layOutAgendaMarkers(places, width, 28, 2)).toEqual(offsets);
});

test('what is kept counts cuts that overlap once, and only within the marks', () => {
  const cuts = [
    { from: 20, to: 40 },
    { from: 10, to: 30 },
    { from: 90, to: 200 },
    { from: 0, to: 5 },
  ];
  expect(keptLength(5, 100, cuts)).toBe(55);
  expect(keptLength(10, 5, [])).toBe(0);
});
