/** The pause as the officer is told of it, and what of it vorbels has yet to hear. */

type Written = {
  line: string | null;
  resumeOffered: boolean;
  /** vorbels has not been told of the pause yet. */
  toTell: boolean;
  notSeen: boolean;
  /** What is to be told should a pause end that the capture would not end. */
  onceEnded: { readonly line: string | null } | null;
  /** The meeting of a capture that went live already paused. */
  wentLivePaused: number | null;
};

export type PauseTold = Readonly<Written>;

const NO_PAUSE = {
  line: null,
  resumeOffered: true,
  toTell: false,
  notSeen: false,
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
