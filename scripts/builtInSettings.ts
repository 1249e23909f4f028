/**
 * What is built into the programs: the version, and the settings in the JSON file that
 * ONDRAVAL_SETTINGS names.
 */
import { readFileSync } from 'node:fs';
import packageFile from '../package.json' with { type: 'json' };
import { isARecord } from '../tools/records.ts';
import { SETTINGS, type Settings } from '../protocol/settings.ts';

/** The values in the form that Vite's `define` takes. */
export function builtInSettings(): Record<string, string> {
  const { version, buildNumber } = packageFile;
  const BUILT_IN_VERSION = JSON.stringify({ version, buildNumber });
  return { BUILT_IN_VERSION, BUILT_IN_SETTINGS: JSON.stringify(settingsGiven()) };
}

/** The settings that the built programs will have. */
export function settingsOfTheBuild(): Settings {
  return { ...SETTINGS, ...settingsGiven() };
}

function settingsGiven(): Partial<Settings> {
  const file = process.env.ONDRAVAL_SETTINGS;
  if (!file) return {};
  const settings: unknown = JSON.parse(readFileSync(file, 'utf8'));
  if (!isARecord(settings)) throw new Error(`${file} does not hold a record of settings`);
  // A misspelt name would silently leave the release's own value in force.
  for (const [name, value] of Object.entries(settings)) {
    if (!(name in SETTINGS) || typeof value !== 'string') {
      throw new Error(`${file}: ${name} is no setting, or not text`);
    }
  }
  return settings;
}
