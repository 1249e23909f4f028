/**
 * Notices a reader that gives more seconds of sound than have passed: it takes the input's samples
 * in the wrong format, and what it gives is noise.
 */
import { SAMPLE_RATE } from '../../../shared/sound/soundFormat.ts';

export type SoundAgainstTheClock = {
  /**
   * Both functions take the number of the reader now running, and the count of all samples read so
   * far.
   */
  samplesCame(reader: number, samplesRead: number): void;
  /** Once a second. True when the reader is to be started again. */
  tick(reader: number, samplesRead: number): boolean;
};

const SHARE_THE_SOUND_MAY_RUN_AHEAD = 0.05;
const SECONDS_IN_A_WINDOW_AGAINST_THE_CLOCK = 10;
/** A reader that was held up at a window's end delivers its late seconds in the next one. */
const WINDOWS_AHEAD_BEFORE_THE_READER_IS_STARTED_AGAIN = 2;

/** A stretch of one reader's sound, compared with the clock at its end. */
type Window = {
  readonly atMilliseconds: number;
  readonly samplesReadThen: number;
  readonly reader: number;
};

export function createSoundAgainstTheClock(
  monotonicMilliseconds: () => number,
  log: (line: string) => void,
): SoundAgainstTheClock {
  let window: Window | null = null;
  let windowsAheadInARow = 0;
  return {
    samplesCame(reader, samplesRead) {
      if (window?.reader === reader) return;
      window = { atMilliseconds: monotonicMilliseconds(), samplesReadThen: samplesRead, reader };
      windowsAheadInARow = 0;
    },
    tick(reader, samplesRead) {
      if (window?.reader !== reader) return false;
      const now = monotonicMilliseconds();
      const clock = now - window.atMilliseconds;
      if (clock < SECONDS_IN_A_WINDOW_AGAINST_THE_CLOCK * 1000) return false;
      const sound = ((samplesRead - window.samplesReadThen) * 1000) / SAMPLE_RATE;
      window = { atMilliseconds: now, samplesReadThen: samplesRead, reader };
      if (sound <= clock * (1 + SHARE_THE_SOUND_MAY_RUN_AHEAD)) {
        windowsAheadInARow = 0;
        return false;
      }
      windowsAheadInARow += 1;
      log(
        `the sound ran ${Math.round((sound / clock - 1) * 100)} % ahead of the clock over ` +
          `${Math.round(clock)} ms: ${Math.round(sound)} ms of sound (${windowsAheadInARow} of ` +
          `${WINDOWS_AHEAD_BEFORE_THE_READER_IS_STARTED_AGAIN} windows in a row)`,
      );
      if (windowsAheadInARow < WINDOWS_AHEAD_BEFORE_THE_READER_IS_STARTED_AGAIN) return false;
      windowsAheadInARow = 0;
      return true;
    },
  };
}
