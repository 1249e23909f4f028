/**
 * How often the installer of a build was run on this computer. An installer that the computer
 * blocks would otherwise be downloaded, and close the application, over and over.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { recordFromJson } from '../../../../tools/records.ts';

export type KeptTries = { of(build: number): number; note(build: number): void };

/** Reads and writes without promises, for which the end of the application does not wait. */
export function keptTries(file: string): KeptTries {
  function of(build: number): number {
    const kept = recordFromJson(textOf(file));
    const tries = kept?.['build'] === build ? kept['tries'] : 0;
    return typeof tries === 'number' ? tries : 0;
  }
  return {
    of,
    note: (build) =>
      writeFileSync(file, `${JSON.stringify({ build, tries: of(build) + 1 })}\n`, 'utf8'),
  };
}

function textOf(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
