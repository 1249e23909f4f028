/**
 * Puts a server's messages back together from its chunks, in whatever pieces the bytes arrive.
 *
 * Messages of several chunk streams may be interleaved chunk by chunk, and a header may leave out
 * whatever its chunk stream's last one said already, so the reader keeps the last header of every
 * chunk stream. What cannot be read is a fault, after which nothing more is read.
 */
import {
  readUnsigned16LowByteFirst,
  readUnsigned24,
  readUnsigned32,
  wrapTo32Bits,
} from './bytes.ts';
import {
  ABORT,
  CHUNK_SIZE_BITS,
  CHUNK_STREAM_BITS,
  CHUNK_STREAM_OFFSET,
  CONTROL_FIGURE_BYTES,
  EXTENDED_TIMESTAMP_SIGN,
  FIRST_CHUNK_SIZE,
  FORMAT_SHIFT,
  ID_IN_ONE_MORE_BYTE,
  ID_IN_TWO_MORE_BYTES,
  type RtmpMessage,
  SET_CHUNK_SIZE,
} from './rtmpMessage.ts';

export type ChunkReading = {
  /** In the order in which they became whole. */
  messages: RtmpMessage[];
  fault: string | null;
};

export type ChunkReader = { read(bytes: Uint8Array): ChunkReading };

/** Limits the memory that a server's bytes can take. A publisher needs far less from it. */
const LONGEST_MESSAGE_TAKEN_BYTES = 64 * 1024;
const MOST_CHUNK_STREAMS = 64;
/** Room grows with the bytes that come, whatever length a header claims. */
export const FIRST_ROOM_BYTES = 256;

const LONGEST_HEADER_BYTES = 18;
const EXTENDED_TIME_BYTES = 4;
/** For each format of header, without the basic header and the extended time. */
const MESSAGE_HEADER_BYTES = [11, 7, 3, 0] as const;
const TIME_FIELD_BYTES = 3;

type ChunkStreamState = {
  readonly id: number;
  timestamp: number;
  timestampDelta: number;
  messageLength: number;
  typeId: number;
  messageStreamId: number;
  lastHeaderHadExtendedTimestamp: boolean;
  /**
   * Where the message under way is put together, or null between messages. The memory is not
   * cleared, as a message is handed on only once its bytes have filled it.
   */
  room: Uint8Array | null;
  bytesSoFar: number;
};

export function createChunkReader(): ChunkReader {
  const streams = new Map<number, ChunkStreamState>();
  const header = new Uint8Array(LONGEST_HEADER_BYTES);
  let headerBytes = 0;
  let headerBytesNeeded = 1;
  /** The chunk whose data is arriving, or null while a header is. */
  let chunk: { stream: ChunkStreamState; bytesToCome: number } | null = null;
  let chunkSize = FIRST_CHUNK_SIZE;
  let fault: string | null = null;

  function read(bytes: Uint8Array): ChunkReading {
    const messages: RtmpMessage[] = [];
    let at = 0;
    while (at < bytes.length && fault === null) {
      if (chunk === null) {
        while (headerBytes < headerBytesNeeded && at < bytes.length) {
          header[headerBytes] = bytes[at] ?? 0;
          headerBytes += 1;
          at += 1;
        }
        headerBytesNeeded = bytesOfTheHeader();
        if (headerBytes === headerBytesNeeded) {
          headerBytes = 0;
          headerBytesNeeded = 1;
          beginChunk();
        }
      } else {
        const data = bytes.subarray(at, at + chunk.bytesToCome);
        keep(chunk.stream, data);
        chunk.bytesToCome -= data.length;
        at += data.length;
      }
      if (chunk?.bytesToCome === 0) {
        const message = messageNowWhole(chunk.stream);
        chunk = null;
        if (message !== null) {
          messages.push(message);
          applyToTheReading(message);
        }
      }
    }
    return { messages, fault };
  }

  /** How long the header is, as far as the bytes received tell: each part says what follows it. */
  function bytesOfTheHeader(): number {
    const basicBytes = basicHeaderBytes(header);
    if (headerBytes < basicBytes) return basicBytes;
    const format = formatOf(header);
    const withoutExtendedTime = basicBytes + MESSAGE_HEADER_BYTES[format];
    const isExtended =
      format === 3
        ? streams.get(chunkStreamIdIn(header))?.lastHeaderHadExtendedTimestamp === true
        : headerBytes >= basicBytes + TIME_FIELD_BYTES &&
          readUnsigned24(header, basicBytes) === EXTENDED_TIMESTAMP_SIGN;
    return withoutExtendedTime + (isExtended ? EXTENDED_TIME_BYTES : 0);
  }

  function beginChunk(): void {
    const id = chunkStreamIdIn(header);
    const format = formatOf(header);
    let stream = streams.get(id);
    if (stream === undefined) {
      if (format !== 0) {
        fault = `chunk stream ${id} began without a full header`;
        return;
      }
      if (streams.size === MOST_CHUNK_STREAMS) {
        fault = `more than ${MOST_CHUNK_STREAMS} chunk streams were opened`;
        return;
      }
      stream = newChunkStream(id);
      streams.set(id, stream);
    }
    if (stream.room === null) {
      takeHeader(stream, header);
    } else if (format !== 3) {
      fault = `chunk stream ${id} began a message inside another`;
      return;
    }
    if (stream.messageLength > LONGEST_MESSAGE_TAKEN_BYTES) {
      fault = `a message of ${stream.messageLength} bytes is longer than is taken`;
      return;
    }
    stream.room ??= Buffer.allocUnsafe(Math.min(stream.messageLength, FIRST_ROOM_BYTES));
    chunk = { stream, bytesToCome: Math.min(chunkSize, stream.messageLength - stream.bytesSoFar) };
  }

  /** Two kinds of message change how the very next byte is read. */
  function applyToTheReading({ typeId, body }: RtmpMessage): void {
    if (body.length < CONTROL_FIGURE_BYTES) return;
    if (typeId === SET_CHUNK_SIZE) {
      const size = readUnsigned32(body, 0) & CHUNK_SIZE_BITS;
      if (size === 0) fault = 'the chunk size was set to 0';
      else chunkSize = size;
    } else if (typeId === ABORT) {
      const aborted = streams.get(readUnsigned32(body, 0));
      if (aborted !== undefined) letTheRoomGo(aborted);
    }
  }

  return { read };
}

function newChunkStream(id: number): ChunkStreamState {
  return {
    id,
    timestamp: 0,
    timestampDelta: 0,
    messageLength: 0,
    typeId: 0,
    messageStreamId: 0,
    lastHeaderHadExtendedTimestamp: false,
    room: null,
    bytesSoFar: 0,
  };
}

/** A header that begins a message: what it leaves out stays as the last one said it. */
function takeHeader(stream: ChunkStreamState, header: Uint8Array): void {
  const format = formatOf(header);
  if (format !== 3) {
    const at = basicHeaderBytes(header);
    const time = readUnsigned24(header, at);
    const isExtended = time === EXTENDED_TIMESTAMP_SIGN;
    stream.lastHeaderHadExtendedTimestamp = isExtended;
    stream.timestampDelta = isExtended
      ? readUnsigned32(header, at + MESSAGE_HEADER_BYTES[format])
      : time;
    if (format !== 2) {
      stream.messageLength = readUnsigned24(header, at + 3);
      stream.typeId = header[at + 6] ?? 0;
    }
    if (format === 0) {
      stream.messageStreamId =
        readUnsigned16LowByteFirst(header, at + 7) +
        readUnsigned16LowByteFirst(header, at + 9) * 0x10000;
      // A full header holds the time itself, and not the step from the last.
      stream.timestamp = 0;
    }
  }
  stream.timestamp = wrapTo32Bits(stream.timestamp + stream.timestampDelta);
}

function keep(stream: ChunkStreamState, data: Uint8Array): void {
  let room = stream.room ?? new Uint8Array(0);
  const soFar = stream.bytesSoFar + data.length;
  if (soFar > room.length) {
    const larger = Buffer.allocUnsafe(
      Math.min(stream.messageLength, Math.max(room.length * 2, soFar)),
    );
    larger.set(room);
    room = larger;
    stream.room = room;
  }
  room.set(data, stream.bytesSoFar);
  stream.bytesSoFar = soFar;
}

function messageNowWhole(stream: ChunkStreamState): RtmpMessage | null {
  const { id, typeId, messageStreamId, timestamp, room } = stream;
  if (room === null || stream.bytesSoFar < stream.messageLength) return null;
  letTheRoomGo(stream);
  return { chunkStreamId: id, typeId, messageStreamId, timestamp, body: room };
}

function letTheRoomGo(stream: ChunkStreamState): void {
  stream.room = null;
  stream.bytesSoFar = 0;
}

function formatOf(header: Uint8Array): 0 | 1 | 2 | 3 {
  return ((header[0] ?? 0) >> FORMAT_SHIFT) as 0 | 1 | 2 | 3;
}

function basicHeaderBytes(header: Uint8Array): number {
  const first = (header[0] ?? 0) & CHUNK_STREAM_BITS;
  if (first === ID_IN_ONE_MORE_BYTE) return 2;
  return first === ID_IN_TWO_MORE_BYTES ? 3 : 1;
}

function chunkStreamIdIn(header: Uint8Array): number {
  const first = (header[0] ?? 0) & CHUNK_STREAM_BITS;
  if (first === ID_IN_ONE_MORE_BYTE) return CHUNK_STREAM_OFFSET + (header[1] ?? 0);
  if (first === ID_IN_TWO_MORE_BYTES) {
    return CHUNK_STREAM_OFFSET + readUnsigned16LowByteFirst(header, 1);
  }
  return first;
}
