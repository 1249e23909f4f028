/*
 * Hands the simulation to simulateFor under the name 'broadcast' and expects a result above zero.
 */
import { expect, test } from 'vitest';
import { simulateFor } from '../../testing/simulating.ts';
import { simulate } from './broadcast.ts';

test('every promise holds through some random afternoons of broadcasts', async () => {
  expect(await simulateFor('broadcast', simulate, 4000)).toBeGreaterThan(0);
});
