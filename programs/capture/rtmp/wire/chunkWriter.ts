/** Turns messages into chunks, the form in which RTMP interleaves them on one connection. */
import {
  joinBytes,
  unsigned16LowByteFirst,
  unsigned24,
  unsigned32,
  wrapTo32Bits,
} from './bytes.ts';
import {
  CHUNK_SIZE_BITS,
  CHUNK_STREAM_OFFSET,
  EXTENDED_TIMESTAMP_SIGN,
  FIRST_CHUNK_SIZE,
  FORMAT_SHIFT,
  HIGHEST_CHUNK_STREAM,
  HIGHEST_CHUNK_STREAM_IN_ONE_BYTE,
  HIGHEST_CHUNK_STREAM_IN_TWO_BYTES,
  ID_IN_ONE_MORE_BYTE,
  ID_IN_TWO_MORE_BYTES,
  LONGEST_MESSAGE_BYTES,
  LOWEST_CHUNK_STREAM,
  type RtmpMessage,
} from './rtmpMessage.ts';

export type ChunkWriter = {
  /** Applies from the next message on. */
  setChunkSize(bytes: number): void;
  /** Every chunk of the message, to be written in one piece. */
  chunksOf(message: RtmpMessage): Uint8Array;
};

/**
 * The two formats of header that are written: for a message's first chunk, and for those after it.
 */
const FULL_HEADER = 0;
const NO_HEADER = 3;

const NO_BYTES = new Uint8Array(0);

export function createChunkWriter(): ChunkWriter {
  let chunkSize = FIRST_CHUNK_SIZE;
  return {
    setChunkSize(bytes) {
      if (!Number.isInteger(bytes) || bytes < 1 || bytes > CHUNK_SIZE_BITS) {
        throw new Error(`${bytes} is not a chunk size RTMP allows`);
      }
      chunkSize = bytes;
    },

    chunksOf({ chunkStreamId, typeId, messageStreamId, timestamp, body }) {
      if (body.length > LONGEST_MESSAGE_BYTES) {
        throw new Error(`a message of ${body.length} bytes is too long for RTMP`);
      }
      const time = wrapTo32Bits(timestamp);
      const isExtended = time >= EXTENDED_TIMESTAMP_SIGN;
      const extendedTime = isExtended ? unsigned32(time) : NO_BYTES;
      const pieces = [
        basicHeader(FULL_HEADER, chunkStreamId),
        unsigned24(isExtended ? EXTENDED_TIMESTAMP_SIGN : time),
        unsigned24(body.length),
        Uint8Array.of(typeId),
        // The one field of RTMP with its low byte first.
        unsigned32(messageStreamId).toReversed(),
        extendedTime,
        body.subarray(0, chunkSize),
      ];
      for (let at = chunkSize; at < body.length; at += chunkSize) {
        pieces.push(
          basicHeader(NO_HEADER, chunkStreamId),
          extendedTime,
          body.subarray(at, at + chunkSize),
        );
      }
      return joinBytes(pieces);
    },
  };
}

function basicHeader(format: number, chunkStreamId: number): Uint8Array {
  if (
    !Number.isInteger(chunkStreamId) ||
    chunkStreamId < LOWEST_CHUNK_STREAM ||
    chunkStreamId > HIGHEST_CHUNK_STREAM
  ) {
    throw new Error(`${chunkStreamId} is not a chunk stream RTMP allows`);
  }
  const formatBits = format << FORMAT_SHIFT;
  if (chunkStreamId <= HIGHEST_CHUNK_STREAM_IN_ONE_BYTE) {
    return Uint8Array.of(formatBits | chunkStreamId);
  }
  const rest = chunkStreamId - CHUNK_STREAM_OFFSET;
  return chunkStreamId <= HIGHEST_CHUNK_STREAM_IN_TWO_BYTES
    ? Uint8Array.of(formatBits | ID_IN_ONE_MORE_BYTE, rest)
    : joinBytes([Uint8Array.of(formatBits | ID_IN_TWO_MORE_BYTES), unsigned16LowByteFirst(rest)]);
}
