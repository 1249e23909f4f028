import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import type { PublishCounts, PublishEnding } from '../rtmp/publishing.ts';

export type LinkState = 'closed' | 'connecting' | 'connected' | 'retrying' | 'refused';

export type WowzaLinkListener = {
  /** Told only when the state is another one; the reason is for the log. */
  changed(state: LinkState, reason: string): void;
  log(line: string): void;
};

export type LinkCounts = {
  attempts: number;
  /** Of every try, the one under way included. */
  framesSent: number;
  framesNotSent: number;
  /** Given while there was no accepted try to take them. */
  framesWithNoConnection: number;
  /** The try under way, or else the last one that is over. */
  latestAttempt: PublishCounts | null;
};

export type WowzaLink = {
  /**
   * A refusal before any acceptance is "final" unless said otherwise, and tries go on "untilWanted"
   * no longer.
   */
  open(whenRefused?: 'final' | 'triedAgain', tries?: 'untilWanted' | 'one'): void;
  send(frame: SoundFrame): void;
  sendsFramesNow(): boolean;
  /** Since the last open. */
  hasBeenAccepted(): boolean;
  /** The try under way goes on; there is none after it. */
  makeNoMoreTries(): void;
  /** Ends the accepted try under way and makes another at once. */
  connectAgain(why: string): void;
  /** Gives how the try under way ended, or null when there was none or it never said. */
  close(): Promise<PublishEnding | null>;
  state(): LinkState;
  counts(): LinkCounts;
  describe(ending: PublishEnding): string;
};
