/**
 * The page's player. It plays the version in use, or the original while a preview needs pieces that
 * the version in use no longer has.
 */
import type { ArchivedRecording } from '../../../recording/service/records.ts';

export type MediaPlayer = Pick<
  HTMLMediaElement,
  'currentTime' | 'duration' | 'load' | 'pause' | 'paused' | 'play'
> & {
  /** Only an element that can show a picture has this. */
  videoWidth?: number;
};

export type Played = {
  recording: ArchivedRecording | null;
  isTheOriginalForAPreview: boolean;
  /** Null until the player has read the beginning of the file. */
  hasPicture: boolean | null;
  lengthSeconds: number | null;
  problem: string | null;
};

export type Playing = {
  state(): Played;
  player(): MediaPlayer | null;
  attach(player: MediaPlayer | null): void;
  playVersion(version: ArchivedRecording | null): void;
  playTheOriginal(original: ArchivedRecording): void;
  /** Goes to this place as soon as the player can. */
  seek(seconds: number, play: boolean): void;
  isSeekPending(): boolean;
  /** Told when the player has read the beginning of the recording with this asset id. */
  headRead(assetId: number): void;
  /** True when the player has read the beginning of what it must play now. */
  isHeadRead(): boolean;
  failed(): void;
  /** Loads the recording again, and goes back to where it failed. */
  tryAgain(): void;
  /** Called when another version comes into use, of whose recording nothing is known yet. */
  forget(): void;
};

const MESSAGE_NOT_PLAYED = 'The recording could not be played. Check the connection and try again.';

export function createPlaying(changed: () => void): Playing {
  let state: Played = {
    recording: null,
    isTheOriginalForAPreview: false,
    hasPicture: null,
    lengthSeconds: null,
    problem: null,
  };
  let player: MediaPlayer | null = null;
  let headReadOf: number | null = null;
  let pendingSeek: { seconds: number; play: boolean } | null = null;

  function set(change: Partial<Played>): void {
    state = { ...state, ...change };
    changed();
  }

  function load(recording: ArchivedRecording | null, isTheOriginalForAPreview: boolean): void {
    const isAnother = recording?.assetId !== state.recording?.assetId;
    if (isAnother) headReadOf = null;
    set({ recording, isTheOriginalForAPreview, ...(isAnother && { lengthSeconds: null }) });
  }

  function applyThePendingSeek(): void {
    if (player === null || pendingSeek === null || headReadOf === null) return;
    const { seconds, play } = pendingSeek;
    pendingSeek = null;
    player.currentTime = seconds;
    if (play) player.play().catch(tellWhatIsNotSupported);
    else player.pause();
  }

  /**
   * The player also refuses to play when a pause or a seek follows at once. Those refusals mean
   * nothing.
   */
  function tellWhatIsNotSupported(refusal: unknown): void {
    if (refusal instanceof DOMException && refusal.name === 'NotSupportedError') failed();
  }

  function failed(): void {
    set({ problem: MESSAGE_NOT_PLAYED });
  }

  return {
    state: () => state,
    player: () => player,
    attach(next) {
      player = next;
      if (next === null) headReadOf = null;
    },
    playVersion: (version) => load(version, false),
    playTheOriginal: (original) => load(original, true),
    seek(seconds, play) {
      pendingSeek = { seconds, play };
      applyThePendingSeek();
    },
    isSeekPending: () => pendingSeek !== null,
    headRead(assetId) {
      // The player may only now report the recording that it had before.
      if (player === null || assetId !== state.recording?.assetId) return;
      headReadOf = assetId;
      const { duration, videoWidth = 0 } = player;
      const isKnown = Number.isFinite(duration) && duration > 0;
      const lengthSeconds = isKnown ? duration : null;
      set({ hasPicture: videoWidth > 0, lengthSeconds, problem: null });
      applyThePendingSeek();
    },
    isHeadRead: () => headReadOf !== null,
    failed,
    tryAgain() {
      if (player === null) return;
      headReadOf = null;
      pendingSeek ??= { seconds: player.currentTime, play: false };
      player.load();
      set({ problem: null });
    },
    forget() {
      // A seek that was asked for before the first recording was known is meant for that one, and
      // stays.
      if (state.recording !== null) pendingSeek = null;
      set({ hasPicture: null, problem: null });
    },
  };
}
