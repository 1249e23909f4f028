import { expect, test } from 'vitest';
import { simulateFor } from '../../testing/simulating.ts';
import { simulate } from './finishing.ts';

test('random lives hold every promise', async () => {
  expect(await simulateFor('finishing', simulate, 4000)).toBeGreaterThan(0);
});
