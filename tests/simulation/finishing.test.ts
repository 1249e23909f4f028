/*
 * Hands simulate to simulateFor and passes only if the awaited result is above zero.
 */
import { expect, test } from 'vitest';
import { simulateFor } from '../../testing/simulating.ts';
import { simulate } from './finishing.ts';

test('every promise holds through some random lives of recordings', async () => {
  expect(await simulateFor('finishing', simulate, 4000)).toBeGreaterThan(0);
});
