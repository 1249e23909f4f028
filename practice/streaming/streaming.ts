/** The practice streaming server as its users know it: what it is told, and what it saw. */

export type StreamingServerOptions = {
  /** 0, which is what is taken when none is given, lets the system choose. */
  port?: number;
  /** With a certificate (both in PEM) the server speaks RTMPS, without one plain RTMP. */
  certificate?: { key: string; certificate: string };
  /** Without one, whoever asks may publish. */
  credential?: { user: string; password: string };
  /** Where each publish is written as an .aac file besides being kept in memory. */
  folder?: string;
  conduct?: Conduct;
};

/**
 * How the server behaves.
 * - `refuse`: says no, to the connect or, for one stream, to its publish.
 * - `neverAnswer`: takes everything and says nothing, the stop's answer included.
 * - `drop`: cuts the connections there are, and every new one as it opens.
 * - `stopReading`: leaves what is sent in the line until the line is full. On loopback that takes
 *   about 4 MB, so a test has to send its sound faster than it is played.
 * - `stopAcknowledging`: does all else.
 */
export type Conduct =
  | 'serve'
  | 'refuse'
  | 'neverAnswer'
  | 'drop'
  | 'stopReading'
  | 'stopAcknowledging';

export type StreamingServer = {
  readonly port: number;
  /** Every publish accepted so far, the oldest first. They grow as their sound comes. */
  readonly published: readonly PublishedStream[];
  /** Connections made so far, those of the credential exchange included. */
  connections(): number;
  /** What a publisher sent that RTMP does not allow. Its connection was cut for it. */
  readonly faults: readonly string[];
  /** From now on, for connections already open too; for one stream, or for all that have no conduct of their own. */
  behave(conduct: Conduct, streamName?: string): void;
  close(): Promise<void>;
};

export type PublishedStream = {
  readonly application: string;
  readonly streamName: string;
  /** Null when the server asks for no credential. */
  readonly user: string | null;
  /** What the publisher said of the stream, null until it has. */
  metadata: Readonly<Record<string, unknown>> | null;
  /** The AudioSpecificConfig, null until it has come. */
  soundConfig: Uint8Array | null;
  readonly frames: PublishedFrame[];
  /** Bodies of picture messages, as they came. */
  readonly pictures: PublishedFrame[];
  /** `stopped` when the publisher said so, `cut` when its connection ended without that. */
  ended: 'stopped' | 'cut' | null;
  /** The .aac file, when the server was given a folder. */
  readonly file: string | null;
};

/** One raw AAC frame, or one picture message's body, with its RTMP timestamp in milliseconds. */
export type PublishedFrame = { readonly timestamp: number; readonly body: Uint8Array };
