import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '../temporaryFolder.ts';

/**
 * Makes a shell script that behaves as ffmpeg does in cases that the real one cannot be brought to,
 * and gives its path.
 */
export function standInFfmpeg(...shellLines: string[]): string {
  const path = join(temporaryFolder(), 'ffmpeg');
  writeFileSync(path, ['#!/bin/sh', ...shellLines, ''].join('\n'), { mode: 0o755 });
  return path;
}
