/**
 * A sound in which each moment has a pitch of its own, so that a recording of it tells where it came
 * from: a stretch that is lost, said twice or out of its turn shows as a jump.
 */
import { execFileSync } from 'node:child_process';
import { FFMPEG } from './decodedSound.ts';

const SAMPLES_A_SECOND = 48_000;
const LONGEST_SECONDS = 60;
const FIRST_HERTZ = 300;
const RISES_BY_HERTZ_A_SECOND = 100;
const LOUDEST = 8000;
/** Quieter is silence. */
const HEARD_FROM = 2000;
const LOOK_SAMPLES = SAMPLES_A_SECOND / 10;
/** Less than the shortest packet. A busy browser's microphone can stumble by some milliseconds. */
const SAME_PLACE_WITHIN_SECONDS = 0.015;
/** The coding blurs where a sound begins and ends. */
const BLURRED_SAMPLES = SAMPLES_A_SECOND / 50;

export function writeRisingSound(path: string): void {
  const samples = Int16Array.from({ length: LONGEST_SECONDS * SAMPLES_A_SECOND }, (_, at) => {
    const time = at / SAMPLES_A_SECOND;
    const turns = FIRST_HERTZ * time + (RISES_BY_HERTZ_A_SECOND / 2) * time * time;
    return Math.round(LOUDEST * Math.sin(2 * Math.PI * turns));
  });
  const raw = ['-f', 's16le', '-ar', String(SAMPLES_A_SECOND), '-ac', '1', '-i', 'pipe:0'];
  const input = new Uint8Array(samples.buffer);
  execFileSync(FFMPEG, ['-loglevel', 'error', ...raw, '-y', path], { input });
}

export type HeardOfIt = {
  /** Of the whole recording. */
  seconds: number;
  silentAtFirstSeconds: number;
  /** From the first that is heard to the last. */
  heardSeconds: number;
  /** Where the sound does not go on as it should, in seconds from the recording's start. */
  jumps: number[];
};

export function whatIsHeardIn(recording: string): HeardOfIt {
  const format = ['-f', 's16le', '-ar', String(SAMPLES_A_SECOND), '-ac', '1', 'pipe:1'];
  const decoded = execFileSync(FFMPEG, ['-loglevel', 'fatal', '-i', recording, ...format], {
    maxBuffer: 2 ** 27,
  });
  const samples = new Int16Array(new Uint8Array(decoded).buffer);
  const first = samples.findIndex(isHeard);
  const last = samples.findLastIndex(isHeard);
  const looks: { from: number; start: number }[] = [];
  const looksEnd = last - BLURRED_SAMPLES - LOOK_SAMPLES;
  for (let from = first + BLURRED_SAMPLES; from <= looksEnd; from += LOOK_SAMPLES) {
    looks.push({ from, start: startHeardBy(samples.subarray(from, from + LOOK_SAMPLES), from) });
  }
  const jumps: number[] = [];
  let place = looks[0]?.start ?? 0;
  for (const [at, { from, start }] of looks.entries()) {
    const next = looks[at + 1]?.start ?? start;
    // What a busy browser's microphone makes up for at once has lost nothing.
    if (isTheSamePlace(start, place) || isTheSamePlace(next, place)) continue;
    jumps.push(from / SAMPLES_A_SECOND);
    place = next;
  }
  return {
    seconds: samples.length / SAMPLES_A_SECOND,
    silentAtFirstSeconds: first / SAMPLES_A_SECOND,
    heardSeconds: (last - first) / SAMPLES_A_SECOND,
    jumps,
  };
}

function isTheSamePlace(one: number, other: number): boolean {
  return Math.abs(one - other) < SAME_PLACE_WITHIN_SECONDS;
}

function isHeard(sample: number): boolean {
  return Math.abs(sample) >= HEARD_FROM;
}

/** When the sound began, by the pitch that it has come to: the same for all of an unbroken recording. */
function startHeardBy(look: Int16Array, from: number): number {
  const rises: number[] = [];
  for (let at = 1; at < look.length; at += 1) {
    const [before = 0, now = 0] = look.subarray(at - 1, at + 1);
    if (before < 0 && now >= 0) rises.push(at - now / (now - before));
  }
  const [first = 0] = rises;
  const last = rises.at(-1) ?? 0;
  const hertz = ((rises.length - 1) * SAMPLES_A_SECOND) / (last - first);
  const middle = (from + (first + last) / 2) / SAMPLES_A_SECOND;
  return middle - (hertz - FIRST_HERTZ) / RISES_BY_HERTZ_A_SECOND;
}
