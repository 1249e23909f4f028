import { afterEach, expect, test, vi } from 'vitest';
import { councilHasNoYouTube, keepCouncilHasNoYouTube } from './councils.ts';

afterEach(() => void vi.unstubAllGlobals());

test('twenty councils without YouTube are remembered, the oldest dropped first', async () => {
  const kept = new Map([
    [
      'councils-without-youtube',
      JSON.stringify([
        'Not A Name',
        ...Array.from({ length: 25 }, (_, place) => `council${place}`),
      ]),
    ],
  ]);
  vi.stubGlobal('window', {
    localStorage: {
      getItem: (name: string) => kept.get(name) ?? null,
      setItem: (name: string, text: string) => void kept.set(name, text),
    },
  });
  expect(await councilHasNoYouTube('council19')).toBe(true);
  expect(await councilHasNoYouTube('council20')).toBe(false);
  await keepCouncilHasNoYouTube('northwick', true);
  expect(await councilHasNoYouTube('northwick')).toBe(true);
  expect(await councilHasNoYouTube('council19')).toBe(false);
  await keepCouncilHasNoYouTube('northwick', false);
  expect(await councilHasNoYouTube('northwick')).toBe(false);
});
