/** What a listener hears of frames: their samples, decoded by ffmpeg. */
import { execFileSync } from 'node:child_process';
import { adtsHeaderFor } from '../../shell/shared/sound/adts.ts';
import type { SoundFrame } from '../../shell/shared/sound/soundFormat.ts';

export const FFMPEG = process.env['ONDRAVAL_FFMPEG'] || 'ffmpeg';

export function decodedSound(frames: readonly SoundFrame[]): Int16Array {
  const stream = Buffer.concat(frames.flatMap(({ sound }) => [adtsHeaderFor(sound.length), sound]));
  const options = ['-loglevel', 'error', '-f', 'aac', '-i', 'pipe:0', '-f', 's16le', 'pipe:1'];
  const samples = execFileSync(FFMPEG, options, { input: stream, maxBuffer: 2 ** 27 });
  return new Int16Array(new Uint8Array(samples).buffer);
}
