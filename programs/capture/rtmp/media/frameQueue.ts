/** Sound frames waiting for a connection that has fallen behind: the newest sound is what stays. */
import {
  SAMPLE_RATE,
  SAMPLES_IN_A_FRAME,
  type SoundFrame,
} from '../../../shared/sound/soundFormat.ts';

export type FrameQueue = {
  /** Gives back the oldest frame when this one pushes it out. */
  add(frame: SoundFrame): SoundFrame | null;
  takeOldest(): SoundFrame | null;
  oldest(): SoundFrame | null;
  waiting(): number;
};

const SECONDS_THAT_MAY_WAIT = 2;
/** A count of frames, not a span of time, so that a computer's sleep does not upset it. */
const FRAMES_THAT_MAY_WAIT = Math.ceil((SECONDS_THAT_MAY_WAIT * SAMPLE_RATE) / SAMPLES_IN_A_FRAME);

export function createFrameQueue(): FrameQueue {
  const frames: SoundFrame[] = [];
  const takeOldest = () => frames.shift() ?? null;
  return {
    add(frame) {
      frames.push(frame);
      return frames.length > FRAMES_THAT_MAY_WAIT ? takeOldest() : null;
    },
    takeOldest,
    oldest: () => frames[0] ?? null,
    waiting: () => frames.length,
  };
}
