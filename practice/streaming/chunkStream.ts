/** RTMP's chunk stream: messages cut into chunks, several streams of them side by side. */

export type Message = {
  chunkStream: number;
  type: number;
  messageStream: number;
  /** In milliseconds, counted in 32 bits. */
  timestamp: number;
  body: Buffer;
};

export const SET_CHUNK_SIZE = 1;
const ABORT = 2;
const FIRST_CHUNK_SIZE = 128;
/** Stands in the 3-byte time field when the time follows the header in 4 bytes. */
const TIME_FOLLOWS = 0xffffff;
/** The message header's length in each of the four formats. */
const HEADER_BYTES = [11, 7, 3, 0] as const;

type ChunkStream = {
  timestamp: number;
  step: number;
  length: number;
  type: number;
  messageStream: number;
  hasLongTime: boolean;
  /** The pieces so far of a message that is not whole yet. */
  pieces: Buffer[];
  bytesSoFar: number;
};

/** Gives the messages that became whole. Throws when the bytes are not what RTMP allows. */
export function createChunkReader(): (bytes: Buffer) => Message[] {
  const streams = new Map<number, ChunkStream>();
  let chunkSize = FIRST_CHUNK_SIZE;
  let waiting: Buffer = Buffer.alloc(0);

  /** Takes one whole chunk off the bytes waiting, or leaves them alone and gives null. */
  function takeChunk(): { id: number; stream: ChunkStream } | null {
    const first = waiting[0];
    if (first === undefined) return null;
    const format = first >> 6;
    // Here 0 and 1 mean that the id, less 64, follows in one byte or in two.
    const shortId = first & 0x3f;
    const at = shortId > 1 ? 1 : 2 + shortId;
    if (waiting.length < at) return null;
    const id = shortId > 1 ? shortId : 64 + waiting.readUIntLE(1, 1 + shortId);
    const headerEnd = at + (HEADER_BYTES[format] ?? 0);
    if (waiting.length < headerEnd) return null;

    const known = streams.get(id);
    if (!known && format !== 0) throw new Error(`chunk stream ${id} began with format ${format}`);
    const stream: ChunkStream = known ?? {
      timestamp: 0,
      step: 0,
      length: 0,
      type: 0,
      messageStream: 0,
      hasLongTime: false,
      pieces: [],
      bytesSoFar: 0,
    };
    const isInsideAMessage = stream.bytesSoFar > 0;
    if (isInsideAMessage && format !== 3) {
      throw new Error(`chunk stream ${id} began a message inside another`);
    }

    const shortTime = format < 3 ? waiting.readUIntBE(at, 3) : 0;
    const hasLongTime = format < 3 ? shortTime === TIME_FOLLOWS : stream.hasLongTime;
    const dataAt = headerEnd + (hasLongTime ? 4 : 0);
    if (waiting.length < dataAt) return null;
    const length = format < 2 ? waiting.readUIntBE(at + 3, 3) : stream.length;
    const dataEnd = dataAt + Math.min(chunkSize, length - stream.bytesSoFar);
    if (waiting.length < dataEnd) return null;

    if (!isInsideAMessage) {
      if (format < 3) stream.step = hasLongTime ? waiting.readUInt32BE(headerEnd) : shortTime;
      stream.timestamp = format === 0 ? stream.step : (stream.timestamp + stream.step) >>> 0;
      stream.hasLongTime = hasLongTime;
      stream.length = length;
      if (format < 2) stream.type = waiting.readUInt8(at + 6);
      if (format === 0) stream.messageStream = waiting.readUInt32LE(at + 7);
    }
    streams.set(id, stream);
    stream.pieces.push(waiting.subarray(dataAt, dataEnd));
    stream.bytesSoFar += dataEnd - dataAt;
    waiting = waiting.subarray(dataEnd);
    return { id, stream };
  }

  return (bytes) => {
    waiting = Buffer.concat([waiting, bytes]);
    const messages: Message[] = [];
    for (let chunk = takeChunk(); chunk; chunk = takeChunk()) {
      const { id, stream } = chunk;
      if (stream.bytesSoFar < stream.length) continue;
      const { type, messageStream, timestamp } = stream;
      const body = Buffer.concat(stream.pieces);
      stream.pieces = [];
      stream.bytesSoFar = 0;
      messages.push({ chunkStream: id, type, messageStream, timestamp, body });
      // Both take effect with the very next chunk.
      if (type === SET_CHUNK_SIZE) chunkSize = body.readUInt32BE(0) & 0x7fffffff;
      if (type === ABORT) {
        const aborted = streams.get(body.readUInt32BE(0));
        if (aborted) Object.assign(aborted, { pieces: [], bytesSoFar: 0 });
      }
      if (chunkSize === 0) throw new Error('the chunk size was set to 0');
    }
    return messages;
  };
}

/**
 * Gives the bytes of each message. The second message of a chunk stream and those after it leave
 * out what they have in common with the one before, as streaming servers do.
 */
export function createChunkWriter(): (message: Message) => Buffer {
  const messageStreams = new Map<number, number>();
  let chunkSize = FIRST_CHUNK_SIZE;
  return ({ chunkStream, type, messageStream, timestamp, body }) => {
    // Everything the server says is said at time 0, so that a step is always 0 too.
    if (timestamp !== 0) throw new Error('this server writes no times');
    const isLikeTheLast = messageStreams.get(chunkStream) === messageStream;
    messageStreams.set(chunkStream, messageStream);
    const header = Buffer.alloc(1 + (isLikeTheLast ? HEADER_BYTES[1] : HEADER_BYTES[0]));
    header.writeUInt8(((isLikeTheLast ? 1 : 0) << 6) | chunkStream, 0);
    header.writeUIntBE(body.length, 4, 3);
    header.writeUInt8(type, 7);
    if (!isLikeTheLast) header.writeUInt32LE(messageStream, 8);

    const pieces = [header, body.subarray(0, chunkSize)];
    for (let at = chunkSize; at < body.length; at += chunkSize) {
      pieces.push(Buffer.of((3 << 6) | chunkStream), body.subarray(at, at + chunkSize));
    }
    if (type === SET_CHUNK_SIZE) chunkSize = body.readUInt32BE(0);
    return Buffer.concat(pieces);
  };
}
