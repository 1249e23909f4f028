/**
 * Whether a meeting also goes live on the council's YouTube channel, and who can see it there.
 * vorbels keeps the choice, and later says what has become of it.
 */
import type { Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type {
  YouTubeLive,
  YouTubeLiveRecord,
  YouTubePrivacy,
} from '../../vorbels/meetings/youTube.ts';
import {
  isInTrouble,
  isSessionLost,
  NOT_ACCEPTED_MESSAGE,
  VorbelsError,
} from '../../vorbels/client/vorbelsError.ts';

export type YouTubeLiveState = {
  /** Whether the council has YouTube. Null until it is known. */
  offered: boolean | null;
  /** True if the council had no YouTube when this device last asked. */
  hadNone: boolean;
  /** Null while it isn't known. */
  on: boolean | null;
  privacy: YouTubePrivacy;
  changing: boolean;
  problem: string | null;
  live: YouTubeLiveRecord | null;
};

export type YouTubeLiveOptions = {
  /** Without this, vorbels is read only once. */
  readEveryMs?: number;
  isFinal?: (live: YouTubeLiveRecord | null) => boolean;
  /** Keeps the officer's last choice of privacy. */
  keptPrivacy?: { read(): YouTubePrivacy | null; keep(privacy: YouTubePrivacy): void };
};

export type YouTubeLiveParts = YouTubeLiveOptions & {
  council: string;
  meetingId: number;
  vorbels: {
    /** Fails with a lost session when the person must sign in again. */
    readYouTubeLive(meetingId: number): Promise<YouTubeLive>;
    setYouTubeLive(meetingId: number, privacy: YouTubePrivacy | null): Promise<YouTubeLive>;
  };
  councilHasNoYouTube(council: string): Promise<boolean>;
  keepCouncilHasNoYouTube(council: string, hasNone: boolean): Promise<void>;
  checkSession(): void;
  timers: Timers;
};

export type YouTubeLiveController = Readable<YouTubeLiveState> & {
  setOn(on: boolean): void;
  setPrivacy(privacy: YouTubePrivacy): void;
  end(): void;
};

const TRIED_AGAIN_AFTER_MILLISECONDS = 5000;
/** After this time, hiding the choice would move the buttons, as there is already room for it. */
const REMEMBERED_WITHIN_MILLISECONDS = 500;

export const YOUTUBE_LIVE_NOT_READ: YouTubeLiveState = {
  offered: null,
  hadNone: false,
  on: null,
  privacy: 'unlisted',
  changing: false,
  problem: null,
  live: null,
};

export function createYouTubeLive(parts: YouTubeLiveParts): YouTubeLiveController {
  const { council, meetingId, vorbels, timers, keptPrivacy } = parts;
  const store = createStore<YouTubeLiveState>({
    ...YOUTUBE_LIVE_NOT_READ,
    privacy: keptPrivacy?.read() ?? YOUTUBE_LIVE_NOT_READ.privacy,
  });
  const change = (now: Partial<YouTubeLiveState>) => store.set({ ...store.state(), ...now });
  let hasEnded = false;
  /**
   * Reads and changes are numbered together, so that an answer is ignored if a later one was begun.
   */
  let asked = 0;
  let cancelTheNextRead: (() => void) | null = null;

  async function remember(): Promise<void> {
    let isInTime = true;
    const tooLate = timers.after(REMEMBERED_WITHIN_MILLISECONDS, () => (isInTime = false));
    const hadNone = await parts.councilHasNoYouTube(council).catch(() => false);
    tooLate();
    if (hadNone && isInTime && !hasEnded) change({ hadNone });
  }

  function readAfter(milliseconds: number): void {
    cancelTheNextRead?.();
    cancelTheNextRead = timers.after(milliseconds, () => void read());
  }

  async function read(): Promise<void> {
    cancelTheNextRead?.();
    asked += 1;
    const thisOne = asked;
    try {
      const answer = await vorbels.readYouTubeLive(meetingId);
      if (thisOne === asked && !hasEnded) takeIn(answer);
    } catch (failure) {
      if (thisOne !== asked || hasEnded) return;
      if (isSessionLost(failure)) parts.checkSession();
      else readAfter(TRIED_AGAIN_AFTER_MILLISECONDS);
    }
  }

  function takeIn({ available, connected, live }: YouTubeLive): void {
    const offered = available && connected;
    parts.keepCouncilHasNoYouTube(council, !offered).catch(() => {});
    change({
      offered,
      on: live?.chosen ?? null,
      privacy: live?.privacy ?? store.state().privacy,
      live,
    });
    const { readEveryMs, isFinal } = parts;
    if (readEveryMs !== undefined && !isFinal?.(live)) readAfter(readEveryMs);
  }

  /** `privacy` is null if the meeting isn't to go live on YouTube. */
  async function choose(privacy: YouTubePrivacy | null): Promise<void> {
    if (store.state().changing || meetingId <= 0) return;
    cancelTheNextRead?.();
    asked += 1;
    change({ changing: true, problem: null });
    let hasFailed = false;
    try {
      const answer = await vorbels.setYouTubeLive(meetingId, privacy);
      if (!hasEnded) takeIn(answer);
    } catch (failure) {
      hasFailed = true;
      if (!hasEnded) sayWhyNot(failure);
    }
    if (hasEnded) return;
    change({ changing: false });
    if (hasFailed) void read();
  }

  function sayWhyNot(failure: unknown): void {
    const isLost = isSessionLost(failure);
    if (isLost) parts.checkSession();
    const wasRefused = failure instanceof VorbelsError && !isInTrouble(failure);
    // Unless vorbels refused, the change may have been made all the same.
    if (!wasRefused) change({ on: null });
    else change({ problem: isLost ? NOT_ACCEPTED_MESSAGE : failure.message });
  }

  if (council !== '') void remember();
  if (council !== '' && meetingId > 0) void read();
  return {
    state: store.state,
    subscribe: store.subscribe,
    setOn: (on) => void choose(on ? store.state().privacy : null),
    setPrivacy(privacy) {
      if (store.state().changing) return;
      keptPrivacy?.keep(privacy);
      // The privacy is only sent if the meeting is to go live on YouTube.
      if (store.state().on) void choose(privacy);
      else change({ privacy });
    },
    end() {
      hasEnded = true;
      cancelTheNextRead?.();
    },
  };
}
