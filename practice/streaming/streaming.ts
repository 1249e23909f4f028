/** The practice streaming server's options, what it can be told to do, and what it saw. */

export type StreamingServerOptions = {
  /** Left out or 0, the system chooses a port. */
  port?: number;
  /** With a certificate (both in PEM) the server speaks RTMPS, without one plain RTMP. */
  certificate?: { key: string; certificate: string };
  /** Without a credential, anyone may publish. */
  credential?: { user: string; password: string };
  /** A folder in which each publish is also written to an .aac file. */
  folder?: string;
  conduct?: Conduct;
};

/**
 * How the server behaves. - `refuse`: says no, to the connect or, for one stream, to its publish. -
 * `neverAnswer`: takes everything and says nothing, the stop's answer included. - `drop`: cuts the
 * connections there are, and every new one as it opens. - `stopReading`: leaves what is sent in the
 * line until the line is full. On loopback that takes about 4 MB, so a test has to send its sound
 * faster than it is played. - `stopAcknowledging`: sends no more acknowledgements, and does all
 * else.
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
  /**
   * Changes how the server behaves from now on, on open connections too: to one stream, or to all
   * that have no conduct of their own.
   */
  behave(conduct: Conduct, streamName?: string): void;
  close(): Promise<void>;
};

export type PublishedStream = {
  readonly application: string;
  readonly streamName: string;
  /** Null when the server asks for no credential. */
  readonly user: string | null;
  /** The publisher's metadata, null until it has come. */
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
