/**
 * One publisher's connection, from the server's side: the handshake, the connect with its
 * credential, a stream, a publish, sound until the publisher says stop. It holds no socket: bytes
 * go in, and bytes to write come out.
 */
import { randomBytes } from 'node:crypto';
import { type Value, readAmf0, writeAmf0 } from './amf0.ts';
import {
  SET_CHUNK_SIZE,
  type Message,
  createChunkReader,
  createChunkWriter,
} from './chunkStream.ts';
import type { Verdict } from './credentialExchange.ts';
import type { Conduct, PublishedFrame } from './streaming.ts';

export type ConnectionParts = {
  write(bytes: Buffer): void;
  /** Closes the connection once all that was written has gone. */
  close(): void;
  /** How the server behaves now to this stream, or to a connection that has named none. */
  conduct(streamName: string | null): Conduct;
  judgeTheCredential(query: string): Verdict;
  publishBegan(application: string, streamName: string, user: string | null): PublishInHand;
};

/** Takes what is published on the connection. */
export type PublishInHand = {
  readonly streamName: string;
  metadata(metadata: Record<string, unknown>): void;
  soundConfig(config: Uint8Array): void;
  sound(frame: PublishedFrame): void;
  picture(frame: PublishedFrame): void;
  ended(how: 'stopped' | 'cut'): void;
};

/** Message types. */
const ACKNOWLEDGEMENT = 3;
const USER_CONTROL = 4;
const WINDOW_ACKNOWLEDGEMENT_SIZE = 5;
const SET_PEER_BANDWIDTH = 6;
const AUDIO = 8;
const VIDEO = 9;
const DATA = 18;
const COMMAND = 20;

const VERSION = 3;
const BLOCK_BYTES = 1536;
/** The bytes in front of a block's random part: its time, and a second field. */
const BEFORE_THE_RANDOM_PART = 8;

const CONTROL_CHUNKS = 2;
const COMMAND_CHUNKS = 3;
const STREAM_CHUNKS = 5;

const OUR_CHUNK_SIZE = 1024;
/** The window that we ask of a publisher, and use for one that asks for none. */
const WINDOW_BYTES = 2_500_000;
const THE_STREAM = 1;
/** The first byte of an audio body holds the codec in its high half: 10 is AAC. */
const AAC = 10;

/** Takes the next bytes. Throws when they are not what a publisher may send. */
export function createPublisherConnection(parts: ConnectionParts): (bytes: Buffer) => void {
  const serverBlock = Buffer.concat([
    Buffer.alloc(BEFORE_THE_RANDOM_PART),
    randomBytes(BLOCK_BYTES - BEFORE_THE_RANDOM_PART),
  ]);
  const read = createChunkReader();
  const chunksOf = createChunkWriter();
  let handshake: Buffer = Buffer.alloc(0);
  let isGreeted = false;
  let isOpen = false;

  let application = '';
  let user: string | null = null;
  let isLetIn = false;
  let hasAStream = false;
  let publish: PublishInHand | null = null;
  /**
   * The transaction of an FCUnpublish, answered only with the deleteStream that follows it. A
   * publisher that does not wait for answers has closed by then, so any word to it resets the
   * connection, and what we had not read would be lost.
   */
  let unpublishAsked: number | null = null;

  let window = WINDOW_BYTES;
  let received = 0;
  let acknowledged = 0;

  const conduct = (): Conduct => parts.conduct(publish?.streamName ?? null);
  const write = (bytes: Buffer): void => {
    if (conduct() !== 'neverAnswer') parts.write(bytes);
  };
  const say = (chunkStream: number, type: number, messageStream: number, body: Buffer): void =>
    write(chunksOf({ chunkStream, type, messageStream, timestamp: 0, body }));
  const sayFigure = (type: number, figure: number, ...after: number[]): void => {
    const body = Buffer.alloc(4 + after.length);
    body.writeUInt32BE(figure);
    body.set(after, 4);
    say(CONTROL_CHUNKS, type, 0, body);
  };
  const answer = (...values: Value[]): void =>
    say(COMMAND_CHUNKS, COMMAND, 0, writeAmf0(...values));
  const status = (level: 'status' | 'error', code: string, description: string): void =>
    say(
      STREAM_CHUNKS,
      COMMAND,
      THE_STREAM,
      writeAmf0('onStatus', 0, null, { level, code, description }),
    );

  /** Gives the bytes after the handshake: none until it is done. */
  function takeHandshake(bytes: Buffer): Buffer {
    handshake = Buffer.concat([handshake, bytes]);
    const echoAt = 1 + BLOCK_BYTES;
    if (!isGreeted && handshake.length >= echoAt) {
      if (handshake[0] !== VERSION) throw new Error(`a handshake of version ${handshake[0]}`);
      write(Buffer.concat([Buffer.of(VERSION), serverBlock, handshake.subarray(1, echoAt)]));
      isGreeted = true;
    }
    const end = echoAt + BLOCK_BYTES;
    if (handshake.length < end) return Buffer.alloc(0);
    const echo = handshake.subarray(echoAt + BEFORE_THE_RANDOM_PART, end);
    if (!echo.equals(serverBlock.subarray(BEFORE_THE_RANDOM_PART))) {
      throw new Error("a handshake that does not give back the server's random part");
    }
    isOpen = true;
    return handshake.subarray(end);
  }

  function takeMessage({ type, messageStream, timestamp, body }: Message): void {
    switch (type) {
      case WINDOW_ACKNOWLEDGEMENT_SIZE:
        window = body.readUInt32BE(0);
        break;
      case COMMAND:
        takeCommand(readAmf0(body), messageStream);
        break;
      case DATA: {
        const metadata = readAmf0(body).at(-1);
        if (typeof metadata === 'object' && metadata !== null && !Array.isArray(metadata)) {
          publish?.metadata(metadata);
        }
        break;
      }
      case AUDIO: {
        const [codecAndFormat = 0, isAFrame] = body;
        if (codecAndFormat >> 4 !== AAC) throw new Error('sound that is not AAC');
        if (isAFrame) publish?.sound({ timestamp, body: body.subarray(2) });
        else publish?.soundConfig(body.subarray(2));
        break;
      }
      case VIDEO:
        publish?.picture({ timestamp, body });
        break;
      default:
        break;
    }
  }

  function takeCommand([name, transaction, ...given]: Value[], messageStream: number): void {
    if (typeof name !== 'string' || typeof transaction !== 'number') {
      throw new Error('a command with no name or no transaction');
    }
    if (name === 'connect') {
      takeConnect(transaction, given[0]);
      return;
    }
    if (!isLetIn) throw new Error(`the command ${name} before a connect was accepted`);
    switch (name) {
      case 'createStream':
        hasAStream = true;
        answer('_result', transaction, null, THE_STREAM);
        break;
      case 'publish':
        if (!hasAStream || messageStream !== THE_STREAM) throw new Error('a publish on no stream');
        takePublish(given[1]);
        break;
      case 'FCUnpublish':
        unpublishAsked = transaction;
        break;
      case 'deleteStream':
        if (unpublishAsked !== null) {
          answer('onFCUnpublish', 0, null, { code: 'NetStream.Unpublish.Success' });
          answer('_result', unpublishAsked, null);
          unpublishAsked = null;
        }
        if (publish) status('status', 'NetStream.Unpublish.Success', 'The publish is over.');
        publish?.ended('stopped');
        publish = null;
        break;
      default:
        // releaseStream and FCPublish want no more than an answer.
        answer('_result', transaction, null);
    }
  }

  function takeConnect(transaction: number, about: Value | undefined): void {
    const app = typeof about === 'object' && about && 'app' in about ? about['app'] : null;
    if (typeof app !== 'string') throw new Error('a connect that names no application');
    const [name = '', query = ''] = app.split(/\?(.*)/s);
    const verdict: Verdict =
      conduct() === 'refuse'
        ? { letIn: false, words: '[ Server.Reject ] : this server takes no publish now' }
        : parts.judgeTheCredential(query);
    if (!verdict.letIn) {
      const code = 'NetConnection.Connect.Rejected';
      answer('_error', transaction, null, { level: 'error', code, description: verdict.words });
      parts.close();
      return;
    }
    isLetIn = true;
    application = name;
    user = verdict.user;
    sayFigure(WINDOW_ACKNOWLEDGEMENT_SIZE, WINDOW_BYTES);
    sayFigure(SET_PEER_BANDWIDTH, WINDOW_BYTES, 2);
    // Stream Begin, for stream 0.
    say(CONTROL_CHUNKS, USER_CONTROL, 0, Buffer.alloc(6));
    sayFigure(SET_CHUNK_SIZE, OUR_CHUNK_SIZE);
    const code = 'NetConnection.Connect.Success';
    const info = { level: 'status', code, description: 'Connection succeeded.' };
    answer('_result', transaction, { capabilities: 31 }, info);
  }

  function takePublish(streamName: Value | undefined): void {
    if (typeof streamName !== 'string') throw new Error('a publish that names no stream');
    if (parts.conduct(streamName) === 'refuse') {
      status('error', 'NetStream.Publish.BadName', `${streamName} may not be published.`);
      return;
    }
    if (parts.conduct(streamName) === 'neverAnswer') return;
    publish = parts.publishBegan(application, streamName, user);
    status('status', 'NetStream.Publish.Start', `${streamName} is now published.`);
  }

  return (bytes) => {
    const messages = isOpen ? bytes : takeHandshake(bytes);
    received += messages.length;
    for (const message of read(messages)) takeMessage(message);
    if (received - acknowledged >= window && conduct() !== 'stopAcknowledging') {
      acknowledged = received;
      sayFigure(ACKNOWLEDGEMENT, received % 2 ** 32);
    }
  };
}
