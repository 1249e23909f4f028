/**
 * Builds the whole application with addresses that lead nowhere. Each run with a practice council
 * of its own starts a copy that has the council's in their place. The council's recordings are made
 * here too, as that takes every processor for a while: a test that runs by the clock would fail
 * beside it.
 */
import { join } from 'node:path';
import { build } from 'vite';
import { BUILT_FOR_PRACTICE } from '../practice/council/builtCopy.ts';
import { makeRecordedFiles } from '../practice/archive/recordedFiles.ts';

const PROJECT = join(import.meta.dirname, '..');

const recordings = makeRecordedFiles();
process.env.ONDRAVAL_SETTINGS = join(PROJECT, 'practice', 'council', 'settings.json');
for (const [config, outDir] of [
  ['vite.config.ts', BUILT_FOR_PRACTICE],
  ['vite.bridge.config.ts', BUILT_FOR_PRACTICE],
  ['vite.screens.config.ts', join(BUILT_FOR_PRACTICE, 'screens')],
] as const) {
  await build({ configFile: join(PROJECT, config), logLevel: 'warn', build: { outDir } });
}
await recordings;
