/** The one format of sound: recordings, the live stream and joined files all hold it. */

export const SAMPLE_RATE = 48_000;
export const CHANNELS = 1;
/** Signed, low byte first. */
export const BYTES_IN_A_SAMPLE = 2;
export const SAMPLES_IN_A_FRAME = 1024;
export const BITS_A_SECOND = 64_000;

/**
 * What a frame was made from: the room's sound, zeros while the input is away, or zeros while the
 * gate is closed.
 */
export type FrameOrigin = 'room' | 'filler' | 'silence';

/** One encoded frame. */
export type SoundFrame = {
  /**
   * The frame's time: it begins at sample number x 1024. Numbers go up by one; a gap in them is
   * exactly the time for which no frame exists.
   */
  readonly number: number;
  /** A raw AAC-LC frame without its ADTS header. Whoever holds it leaves its bytes alone. */
  readonly sound: Uint8Array;
  readonly from: FrameOrigin;
};

/**
 * The time is worked out from the count each time, never summed frame by frame, so that a stream
 * hours long does not drift from its frames' true times.
 */
export function millisecondsBeforeFrame(frames: number): number {
  return Math.floor((frames * SAMPLES_IN_A_FRAME * 1000) / SAMPLE_RATE);
}
