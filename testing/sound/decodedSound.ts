/** Decodes frames with ffmpeg into the samples that a listener hears. */
import { execFileSync } from 'node:child_process';
import { adtsHeaderFor } from '../../programs/shared/sound/adts.ts';
import type { PublishedFrame } from '../../practice/streaming/streaming.ts';
import type { SoundFrame } from '../../programs/shared/sound/soundFormat.ts';

export const FFMPEG = process.env['ONDRAVAL_FFMPEG'] || 'ffmpeg';

/** Sound no louder than this, of the 32768 that a sample can reach, counts as silence. */
export const SILENT_AT_MOST = 4;

export function decodedSound(frames: readonly SoundFrame[]): Int16Array {
  const stream = Buffer.concat(frames.flatMap(({ sound }) => [adtsHeaderFor(sound.length), sound]));
  const options = ['-loglevel', 'error', '-f', 'aac', '-i', 'pipe:0', '-f', 's16le', 'pipe:1'];
  const samples = execFileSync(FFMPEG, options, { input: stream, maxBuffer: 2 ** 27 });
  return new Int16Array(new Uint8Array(samples).buffer);
}

/** How loud the sound is that a streaming server took. */
export function loudest(frames: readonly PublishedFrame[]): number {
  const sound = frames.map(({ body }, number) => ({ number, sound: body, from: 'room' }) as const);
  return decodedSound(sound).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
}
