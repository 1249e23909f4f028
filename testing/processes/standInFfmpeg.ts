import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '../temporaryFolder.ts';

/** A program that does as ffmpeg does where, or when, the real one won't: the path of a shell script. */
export function standInFfmpeg(...shellLines: string[]): string {
  const path = join(temporaryFolder(), 'ffmpeg');
  writeFileSync(path, ['#!/bin/sh', ...shellLines, ''].join('\n'), { mode: 0o755 });
  return path;
}
