/** How loud the sound is that a streaming server took. */
import type { PublishedFrame } from '../../practice/streaming/streaming.ts';
import { decodedSound } from './decodedSound.ts';

/** Of the 32768 that a sample can reach. */
export const SILENT_AT_MOST = 4;

export function loudest(frames: readonly PublishedFrame[]): number {
  const sound = frames.map(({ body }, number) => ({ number, sound: body, from: 'room' }) as const);
  return decodedSound(sound).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
}
