/** One attempt to publish the sound to Wowza, without a socket, a timer or a clock. */
import type { PublishAddress, PublishCredential } from '../../shared/protocol/captureProtocol.ts';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import type {
  PictureCounts,
  PictureFormat,
  PictureMessage,
  PublishCounts,
  PublisherListener,
} from './publishing.ts';

export type PublishSessionSettings = {
  address: PublishAddress;
  /** Null for an application that asks for none. */
  credential: PublishCredential | null;
  /** How often Wowza is asked to acknowledge; 0 asks for nothing. */
  acknowledgementWindowBytes: number;
  /** The timestamp of the first sound frame sent. */
  firstFrameMilliseconds: number;
  /** Cryptographically random. */
  randomBytes(count: number): Uint8Array;
  video?: PictureFormat | undefined;
};

/** "answer" runs until Wowza accepts, "stopDrain" while frames wait at the stop, then "stopAnswer". */
export type PublishDeadline = 'answer' | 'stopDrain' | 'stopAnswer';

/** What the session asks of the layer that holds the connection. Each call returns at once. */
export type PublishSessionEffects = PublisherListener & {
  /** Drops whatever connection there still is, at once, and opens a new one. */
  openConnection(): void;
  /** "inOrder" lets Wowza close its side first. */
  closeConnection(how: 'inOrder' | 'atOnce'): void;
  write(bytes: Uint8Array): void;
  /** False as well when there is no open connection. */
  nothingOfOursIsUnwritten(): boolean;
  startDeadline(deadline: PublishDeadline): void;
  /** A deadline that isn't running is left alone. */
  cancelDeadline(deadline: PublishDeadline): void;
};

/** Every operation may be called in every stage: where it does not apply, it does nothing. */
export type PublishSession = {
  begin(): void;
  send(frame: SoundFrame): void;
  stop(): void;
  counts(): PublishCounts;
  sendVideo(message: PictureMessage): void;
  videoCounts(): PictureCounts;

  /** `what` is the layer's words for the connection: address, TLS version, way. */
  connectionOpened(what: string): void;
  connectionFailed(error: string | null): void;
  certificateNotBelieved(reason: string): void;
  bytesReceived(bytes: Uint8Array): void;
  /** Only for a connection that had opened. */
  connectionClosed(error: string | null): void;
  /** The connection has passed every byte of ours on to the system. */
  socketIsClear(): void;
  deadlinePassed(deadline: PublishDeadline): void;
};
