/*
 * Checks both acknowledgement counters at the edges of their windows and of 32 bits.
 */
import { expect, test } from 'vitest';
import { createAcknowledgedCount, createReceivedCount } from './acknowledgements.ts';

test('each window received is acknowledged once, with the whole count in 32 bits', () => {
  const count = createReceivedCount();
  expect(count.received(100)).toBeNull();
  count.setWindow(4096);
  // The 100 bytes from before the window count too: 4000 is still under 4096.
  expect(count.received(3900)).toBeNull();
  expect(count.received(100)).toBe(4100);
  expect(count.received(4095)).toBeNull();
  // The total is now exactly 2 ** 32, which wraps to 0, a real figure unlike null.
  expect(count.received(2 ** 32 - 8195)).toBe(0);
  count.setWindow(0);
  expect(count.received(1_000_000)).toBeNull();
});

test("the server's figure is followed round 32 bits, and not back", () => {
  const count = createAcknowledgedCount();
  expect(count.acknowledged(2 ** 31, 0)).toBe('wentBack');
  expect(count.bytesAcknowledged()).toBeNull();
  // The first two steps are each 2 ** 31 - 1, the longest believed; the last wraps, adding 202.
  for (const figure of [2 ** 31 - 1, 2 ** 32 - 2, 200]) {
    expect(count.acknowledged(figure, 0)).toBe('countedOn');
  }
  expect(count.bytesAcknowledged()).toBe(2 ** 32 + 200);
  expect(count.acknowledged(199, 0)).toBe('wentBack');
  expect(count.bytesAcknowledged()).toBe(2 ** 32 + 200);
});
