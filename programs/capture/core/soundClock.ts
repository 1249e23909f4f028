/** Compares the sound that was read with the time that passed, in a line for the log. */
import { SAMPLE_RATE } from '../../shared/sound/soundFormat.ts';
import type { SoundPathCounts } from '../sound/soundPath.ts';

const MILLISECONDS_IN_A_SECOND = 1000;

export type SoundClock = {
  readonly startedAtMilliseconds: number;
  readonly samplesThen: number;
};

/** Null until the input has given samples: the time that an input takes to open is not its fault. */
export function startSoundClock(
  nowMilliseconds: number,
  counts: SoundPathCounts,
): SoundClock | null {
  if (counts.samplesRead === 0) return null;
  return { startedAtMilliseconds: nowMilliseconds, samplesThen: samplesByTheClock(counts) };
}

export function soundAgainstTheClock(
  clock: SoundClock | null,
  nowMilliseconds: number,
  counts: SoundPathCounts,
): string {
  if (clock === null) return 'sound against the clock: the input has given no samples yet';
  const samples = samplesByTheClock(counts) - clock.samplesThen;
  const sound = (samples * MILLISECONDS_IN_A_SECOND) / SAMPLE_RATE;
  const time = nowMilliseconds - clock.startedAtMilliseconds;
  const ahead = Math.round(sound - time);
  return (
    `sound against the clock: ${samples} samples, ${inSeconds(sound)} s of sound, in ` +
    `${inSeconds(time)} s by the clock since the input first gave any; the sound is ` +
    `${Math.abs(ahead)} ms ${ahead >= 0 ? 'ahead of' : 'behind'} the clock`
  );
}

/** The zeros of a switch fill the time between two readers, so they count as sound. */
function samplesByTheClock(counts: SoundPathCounts): number {
  return counts.samplesRead + counts.samplesOfSwitchZeros;
}

function inSeconds(milliseconds: number): string {
  return (milliseconds / MILLISECONDS_IN_A_SECOND).toFixed(1);
}
