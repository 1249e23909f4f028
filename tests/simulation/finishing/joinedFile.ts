/** A recording of two seconds joined once, and a program that gives it in place of every later join. */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { joinArguments } from '../../../programs/finish/joining/recordingJoiner.ts';
import { FFMPEG } from '../../../testing/sound/decodedSound.ts';
import { writeARecording } from '../../../testing/recordingOnDisk.ts';

/**
 * Runs a real ffmpeg join on the first call and keeps its result in a temporary folder, next to a
 * shell script that copies that result to wherever a join should write. The module remembers both
 * paths, so later calls in the same process do no work.
 */
type JoinedOnce = { readonly joinedFile: string; readonly ffmpegPath: string };

let joinedOnce: JoinedOnce | null = null;

export function joinedFileAndItsFfmpeg(): JoinedOnce {
  if (joinedOnce !== null) return joinedOnce;
  const folder = mkdtempSync(join(tmpdir(), 'ondraval-simulation-'));
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
  const recording = writeARecording(folder, 0, {});
  const joinedFile = join(folder, 'joined.mp4');
  execFileSync(FFMPEG, joinArguments(join(recording.folder, 'part-1.aac'), joinedFile));
  const ffmpegPath = join(folder, 'ffmpeg');
  // The empty loop leaves the last argument in file, so the output path must come last: called
  // with a b out.mp4, the script copies to out.mp4.
  const script = `#!/bin/sh\nfor file; do :; done\nexec cp '${joinedFile}' "$file"\n`;
  writeFileSync(ffmpegPath, script, { mode: 0o755 });
  joinedOnce = { joinedFile, ffmpegPath };
  return joinedOnce;
}
