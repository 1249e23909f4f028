import { expect, test } from 'vitest';
import { simulateFor } from '../../testing/simulating.ts';
import { simulate } from './screens.ts';

test('every promise holds through some random evenings at the Broadcast page', async () => {
  expect(await simulateFor('screens', simulate, 1000)).toBeGreaterThan(0);
}, 60_000);
