/** RTMP's message, of which everything after the handshake consists, and the protocol's numbers. */

export type RtmpMessage = {
  /** Tells the chunks of different messages apart on the wire. From 2 to 65599. */
  chunkStreamId: number;
  typeId: number;
  /** 0 for a message about the connection, else the stream that createStream gave. */
  messageStreamId: number;
  /** Milliseconds, modulo 2^32. */
  timestamp: number;
  body: Uint8Array;
};

export const SET_CHUNK_SIZE = 1;
export const ABORT = 2;
export const ACKNOWLEDGEMENT = 3;
export const USER_CONTROL = 4;
export const WINDOW_ACKNOWLEDGEMENT_SIZE = 5;
export const SET_PEER_BANDWIDTH = 6;
export const AUDIO = 8;
export const VIDEO = 9;
export const DATA_IN_AMF0 = 18;
export const COMMAND_IN_AMF0 = 20;

export const CONTROL_CHUNK_STREAM = 2;
export const CONTROL_MESSAGE_STREAM = 0;

/** The most data bytes in a chunk until either side sets another size for what it sends. */
export const FIRST_CHUNK_SIZE = 128;
/** The size's top bit is always zero. */
export const CHUNK_SIZE_BITS = 0x7fffffff;
export const CONTROL_FIGURE_BYTES = 4;

/** Stands in a header's 3-byte time field when the time follows in 4 bytes. */
export const EXTENDED_TIMESTAMP_SIGN = 0xffffff;
export const LONGEST_MESSAGE_BYTES = 0xffffff;

export const LOWEST_CHUNK_STREAM = 2;
export const HIGHEST_CHUNK_STREAM_IN_ONE_BYTE = 63;
export const HIGHEST_CHUNK_STREAM_IN_TWO_BYTES = 319;
export const HIGHEST_CHUNK_STREAM = 65599;
/** The two longer basic headers hold the chunk stream's id less this. */
export const CHUNK_STREAM_OFFSET = 64;

/** A chunk's first byte: the header's format, then the chunk stream or one of these two signs. */
export const FORMAT_SHIFT = 6;
export const CHUNK_STREAM_BITS = 0x3f;
export const ID_IN_ONE_MORE_BYTE = 0;
export const ID_IN_TWO_MORE_BYTES = 1;
