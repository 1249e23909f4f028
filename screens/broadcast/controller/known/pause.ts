/** What the officer is told about the pause, and what vorbels has yet to be told. */

type Written = {
  line: string | null;
  resumeOffered: boolean;
  /** True when vorbels has yet to be told of the pause. */
  toTell: boolean;
  /** True when the device has paused, or may still do so, and no step has told vorbels of it. */
  notSeen: boolean;
  /**
   * True once the officer has pressed Pause or Resume on this page. False again when the capture
   * pauses outside such a step.
   */
  pressedHere: boolean;
  /** The line to show if the pause ends after all, although the capture failed to end it. */
  onceEnded: { readonly line: string | null } | null;
  /** The meeting that was already paused when it went live. */
  wentLivePaused: number | null;
};

export type PauseTold = Readonly<Written>;

const NO_PAUSE = {
  line: null,
  resumeOffered: true,
  toTell: false,
  notSeen: false,
  pressedHere: false,
  onceEnded: null,
} as const;

export function noPauseYet(): PauseTold {
  return { ...NO_PAUSE, wentLivePaused: null };
}

export function notePause(pause: Written, now: Partial<PauseTold>): void {
  Object.assign(pause, now);
}

export function forgetThePause(pause: Written): void {
  Object.assign(pause, NO_PAUSE);
}
