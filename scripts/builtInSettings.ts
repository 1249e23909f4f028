/**
 * For Vite's `define`: the version that package.json names, and the settings that a build takes from the
 * JSON file ONDRAVAL_SETTINGS names.
 */
import { readFileSync } from 'node:fs';
import packageFile from '../package.json' with { type: 'json' };
import { isARecord } from '../protocol/records.ts';
import { SETTINGS } from '../protocol/settings.ts';

export function builtInSettings(): Record<string, string> {
  const { version, buildNumber } = packageFile;
  const BUILT_IN_VERSION = JSON.stringify({ version, buildNumber });
  const file = process.env.ONDRAVAL_SETTINGS;
  if (!file) return { BUILT_IN_VERSION };
  const settings: unknown = JSON.parse(readFileSync(file, 'utf8'));
  if (!isARecord(settings)) throw new Error(`${file} does not hold a record of settings`);
  // A misspelt one would leave the release's own in force.
  for (const [name, value] of Object.entries(settings)) {
    if (!(name in SETTINGS) || typeof value !== 'string') {
      throw new Error(`${file}: ${name} is no setting, or not text`);
    }
  }
  return { BUILT_IN_VERSION, BUILT_IN_SETTINGS: JSON.stringify(settings) };
}
