/**
 * A sound in which each moment has a pitch of its own, so that any piece of a recording tells by
 * its pitch which moment of the sound it holds.
 */
import { execFileSync } from 'node:child_process';
import { FFMPEG } from './decodedSound.ts';

const SAMPLES_A_SECOND = 48_000;
const LONGEST_SECONDS = 60;
const FIRST_HERTZ = 300;
const RISES_BY_HERTZ_A_SECOND = 100;
const LOUDEST = 8000;
/** Samples quieter than this are silence. */
const HEARD_FROM = 2000;
const LOOK_SAMPLES = SAMPLES_A_SECOND / 10;
const LOOKS_AT_EACH_END = 9;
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
  /** The length of the whole recording. */
  seconds: number;
  silentAtFirstSeconds: number;
  /** The length from the first sound heard to the last. */
  heardSeconds: number;
  /** How much sound is missing in between. A busy browser's microphone stumbles. */
  lostSeconds: number;
};

export function whatIsHeardIn(recording: string): HeardOfIt {
  const format = ['-f', 's16le', '-ar', String(SAMPLES_A_SECOND), '-ac', '1', 'pipe:1'];
  const decoded = execFileSync(FFMPEG, ['-loglevel', 'fatal', '-i', recording, ...format], {
    maxBuffer: 2 ** 27,
  });
  const samples = new Int16Array(new Uint8Array(decoded).buffer);
  const first = samples.findIndex(isHeard);
  const last = samples.findLastIndex(isHeard);
  const starts: number[] = [];
  const looksEnd = last - BLURRED_SAMPLES - LOOK_SAMPLES;
  for (let from = first + BLURRED_SAMPLES; from <= looksEnd; from += LOOK_SAMPLES) {
    starts.push(startHeardBy(samples.subarray(from, from + LOOK_SAMPLES), from));
  }
  const half = Math.min(LOOKS_AT_EACH_END, starts.length / 2);
  return {
    seconds: samples.length / SAMPLES_A_SECOND,
    silentAtFirstSeconds: first / SAMPLES_A_SECOND,
    heardSeconds: (last - first) / SAMPLES_A_SECOND,
    lostSeconds: middleOf(starts.slice(0, half)) - middleOf(starts.slice(-half)),
  };
}

/** The middle value is taken, as a look at a place where the sound stumbles can give any. */
function middleOf(starts: number[]): number {
  return starts.toSorted((one, other) => one - other)[Math.floor(starts.length / 2)] ?? 0;
}

function isHeard(sample: number): boolean {
  return Math.abs(sample) >= HEARD_FROM;
}

/** Works out from the pitch when the sound began: the same all through an unbroken recording. */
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
