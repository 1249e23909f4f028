/**
 * The sending thread's own program: every connection to Wowza lives here, so that neither the
 * capture's work nor the connection can hold the other up. Frames come and counts go as messages.
 */
import { parentPort } from 'node:worker_threads';
import type { PublishAddress, PublishCredential } from '../../../protocol/captureProtocol.ts';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import { getReadyToConnect } from '../../shared/ways/readyToConnect.ts';
import { createPublisher } from '../rtmp/publisher.ts';
import type { PublisherOptions } from '../rtmp/publisherOptions.ts';
import type { PublishCounts, PublishEnding, Publisher } from '../rtmp/publishing.ts';

export type FrameToTheThread = SoundFrame & { readonly sound: Uint8Array<ArrayBuffer> };

export type MessageToTheThread = { publisherId: number } & (
  | {
      kind: 'begin';
      address: PublishAddress;
      credential: PublishCredential | null;
      options: PublisherOptions;
    }
  /**
   * Frames that came from the encoder together go in one message, as each message wakes the thread.
   * Their buffers are moved, and the sender can't use them any more.
   */
  | { kind: 'send'; frames: FrameToTheThread[] }
  | { kind: 'stop' }
);

export type MessageFromAPublisher = { publisherId: number } & (
  | { kind: 'accepted' | 'acknowledged' | 'counts'; counts: PublishCounts }
  /** The last message about its publisher. */
  | { kind: 'ended'; ended: PublishEnding; counts: PublishCounts }
  | { kind: 'log'; line: string }
);

export type MessageFromTheThread = { kind: 'trusted'; line: string } | MessageFromAPublisher;

const MILLISECONDS_BETWEEN_COUNTS = 1000;

const port = parentPort;
if (!port) {
  throw new Error("this is the sending thread's own file, which cannot be run by itself");
}
const post = (message: MessageFromTheThread) => port.postMessage(message);

/** The publishers that have begun and not ended. */
const publishers = new Map<number, Publisher>();

post({ kind: 'trusted', line: getReadyToConnect() });

setInterval(() => {
  for (const [publisherId, publisher] of publishers) {
    post({ kind: 'counts', publisherId, counts: publisher.counts() });
  }
}, MILLISECONDS_BETWEEN_COUNTS);

port.on('message', (message: MessageToTheThread) => {
  const { publisherId } = message;
  if (message.kind === 'begin') {
    begin(message);
  } else if (message.kind === 'send') {
    for (const frame of message.frames) publishers.get(publisherId)?.send(frame);
  } else {
    publishers.get(publisherId)?.stop();
  }
});

function begin({
  publisherId,
  address,
  credential,
  options,
}: MessageToTheThread & { kind: 'begin' }): void {
  const publisher = createPublisher(
    address,
    credential,
    {
      accepted: () => post({ kind: 'accepted', publisherId, counts: publisher.counts() }),
      acknowledged: (counts) => post({ kind: 'acknowledged', publisherId, counts }),
      ended(ended) {
        publishers.delete(publisherId);
        post({ kind: 'ended', publisherId, ended, counts: publisher.counts() });
      },
      log: (line) => post({ kind: 'log', publisherId, line }),
    },
    options,
  );
  publishers.set(publisherId, publisher);
  publisher.begin();
}
