/** Copies a build for practice, with the addresses of servers that run in place of those built in. */
import { cpSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import type { Settings } from '../../protocol/settings.ts';
import BUILT_IN from './settings.json' with { type: 'json' };

const HOLDS_ADDRESSES = new Set(['.js', '.cjs', '.mjs', '.html', '.json']);

const PROJECT = join(import.meta.dirname, '..', '..');
/** The build that `npm run build:practice` made last. */
export const BUILT_FOR_PRACTICE = join(PROJECT, 'run', 'built-for-practice');

/** Copies the whole application, with all that it needs beside it. */
export function applicationForTheCouncil(folder: string, settings: Partial<Settings>): void {
  for (const name of ['package.json', 'sounds']) {
    cpSync(join(PROJECT, name), join(folder, name), { recursive: true });
  }
  copyForTheCouncil(BUILT_FOR_PRACTICE, join(folder, 'out'), settings);
}

/** Copies the screens alone, for a browser. */
export function screensForTheCouncil(folder: string, settings: Partial<Settings>): void {
  copyForTheCouncil(join(BUILT_FOR_PRACTICE, 'screens'), folder, settings);
}

export function copyForTheCouncil(built: string, copy: string, settings: Partial<Settings>): void {
  if (!existsSync(built)) throw new Error('Run "npm run build:practice" first');
  cpSync(built, copy, { recursive: true, filter: (path) => extname(path) !== '.map' });
  for (const entry of readdirSync(copy, { recursive: true, encoding: 'utf8' })) {
    if (!HOLDS_ADDRESSES.has(extname(entry))) continue;
    const path = join(copy, entry);
    const text = readFileSync(path, 'utf8');
    const forTheCouncil = withTheAddresses(text, settings);
    if (forTheCouncil !== text) writeFileSync(path, forTheCouncil);
  }
}

function withTheAddresses(text: string, settings: Partial<Settings>): string {
  let changed = text;
  for (const [name, builtIn] of Object.entries(BUILT_IN)) {
    const address = settings[name as keyof Settings];
    if (address !== undefined) changed = changed.replaceAll(builtIn, address);
  }
  return changed;
}
