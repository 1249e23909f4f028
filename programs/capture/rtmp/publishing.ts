/**
 * One attempt to publish the sound to Wowza, as the rest of the capture sees it, whether it runs in
 * this thread or another, over TCP or TLS.
 */
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';

export type PublishCounts = {
  framesSent: number;
  /** Frames given while publishing and never written. */
  framesNotSent: number;
  bytesSent: number;
  /** Null until Wowza acknowledges something. */
  bytesAcknowledged: number | null;
  acknowledgements: number;
};

/** A picture beside the sound. No broadcast has one. */
export type PictureFormat = { width: number; height: number; framesPerSecond: number };

export type PictureMessage = {
  /** An FLV video tag body, sent exactly as the picture's source made it. */
  readonly body: Uint8Array;
  /** Counted from the beginning of the sound path's frame 0. */
  readonly atMilliseconds: number;
};

export type PictureCounts = { framesSent: number; framesNotSent: number; headersSent: number };

export type RefusalKind = 'credentialWrong' | 'credentialNeeded' | 'other';

/** "refused" and "notReached" come only before Wowza accepted the publish, "lost" only after it. */
export type PublishEnding =
  | { how: 'refused'; refusal: RefusalKind; wowzaSaid: string }
  | { how: 'notReached'; why: string }
  | { how: 'lost'; why: string }
  | { how: 'stopped'; wowzaAnsweredTheStop: boolean };

export type PublisherListener = {
  /** At most once, and before `ended`. */
  accepted(): void;
  acknowledged(counts: PublishCounts): void;
  /** At most once, and nothing is told after it. */
  ended(ending: PublishEnding): void;
  log(line: string): void;
};

export type Publisher = {
  begin(): void;
  /** A frame that cannot be sent now is dropped, never held for later. */
  send(frame: SoundFrame): void;
  /** May be called at any time, and again. The ending always comes, within seconds. */
  stop(): void;
  counts(): PublishCounts;
  /** Only a publisher in its own thread has the two functions for pictures. */
  sendVideo?(message: PictureMessage): void;
  videoCounts?(): PictureCounts;
};

export function describeEnding(ending: PublishEnding): string {
  if (ending.how === 'refused')
    return `refused (${ending.refusal}), Wowza said ${ending.wowzaSaid}`;
  if (ending.how === 'notReached') return `not reached: ${ending.why}`;
  if (ending.how === 'lost') return `lost: ${ending.why}`;
  return ending.wowzaAnsweredTheStop
    ? 'stopped, and Wowza answered the stop'
    : 'stopped, with no answer from Wowza to the stop';
}
