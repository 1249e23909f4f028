/** The messages about the connection itself: chunk sizes, acknowledgements and pings. */
import {
  joinBytes,
  readUnsigned16,
  readUnsigned32,
  unsigned16,
  unsigned32,
  wrapTo32Bits,
} from './bytes.ts';
import {
  ABORT,
  ACKNOWLEDGEMENT,
  CHUNK_SIZE_BITS,
  CONTROL_CHUNK_STREAM,
  CONTROL_FIGURE_BYTES,
  CONTROL_MESSAGE_STREAM,
  type RtmpMessage,
  SET_CHUNK_SIZE,
  SET_PEER_BANDWIDTH,
  USER_CONTROL,
  WINDOW_ACKNOWLEDGEMENT_SIZE,
} from './rtmpMessage.ts';

/**
 * A body too short for its type becomes cutShort instead of an error, so the caller decides what
 * to do about it.
 */
export type ProtocolControlReading =
  | { kind: 'setChunkSize'; chunkSize: number }
  | { kind: 'abort'; chunkStreamId: number }
  | { kind: 'acknowledgement'; bytesReceived: number }
  | { kind: 'userControl'; event: number; data: Uint8Array }
  | { kind: 'windowAcknowledgementSize'; windowBytes: number }
  | { kind: 'setPeerBandwidth'; windowBytes: number; limitType: number | null }
  | { kind: 'cutShort'; typeId: number; length: number };

/** The two user control events that a publisher acts on. */
export const PING_REQUEST_EVENT = 6;
const PING_RESPONSE_EVENT = 7;
const EVENT_BYTES = 2;

/**
 * Works as a range because the six control types are numbered 1 to 6 without a gap.
 */
export function isProtocolControl(typeId: number): boolean {
  return typeId >= SET_CHUNK_SIZE && typeId <= SET_PEER_BANDWIDTH;
}

/**
 * Expects a type that isProtocolControl accepts: whatever the switch does not name is read as
 * setPeerBandwidth.
 */
export function readProtocolControl({ typeId, body }: RtmpMessage): ProtocolControlReading {
  // Must come before the reads below. A user control message needs 2 bytes and the others 4, so a
  // chunk size of 3 bytes is cut short.
  if (body.length < (typeId === USER_CONTROL ? EVENT_BYTES : CONTROL_FIGURE_BYTES)) {
    return { kind: 'cutShort', typeId, length: body.length };
  }
  if (typeId === USER_CONTROL) {
    return { kind: 'userControl', event: readUnsigned16(body, 0), data: body.slice(EVENT_BYTES) };
  }
  const figure = readUnsigned32(body, 0);
  switch (typeId) {
    case SET_CHUNK_SIZE:
      // The top bit is masked off: 80000002 gives 2. The result can be 0, which is passed on as it
      // is.
      return { kind: 'setChunkSize', chunkSize: figure & CHUNK_SIZE_BITS };
    case ABORT:
      return { kind: 'abort', chunkStreamId: figure };
    case ACKNOWLEDGEMENT:
      return { kind: 'acknowledgement', bytesReceived: figure };
    case WINDOW_ACKNOWLEDGEMENT_SIZE:
      return { kind: 'windowAcknowledgementSize', windowBytes: figure };
    default:
      // The limit type is a fifth byte, which the length check above does not ask for; without it
      // limitType is null.
      return {
        kind: 'setPeerBandwidth',
        windowBytes: figure,
        limitType: body[CONTROL_FIGURE_BYTES] ?? null,
      };
  }
}

/**
 * Only builds the message; a chunk writer's own size is set separately.
 */
export function setChunkSizeMessage(chunkSize: number): RtmpMessage {
  return controlMessage(SET_CHUNK_SIZE, unsigned32(chunkSize));
}

/**
 * A running count can outgrow four bytes, so it is wrapped before it is written.
 */
export function acknowledgementMessage(bytesReceived: number): RtmpMessage {
  return controlMessage(ACKNOWLEDGEMENT, unsigned32(wrapTo32Bits(bytesReceived)));
}

export function windowAcknowledgementSizeMessage(windowBytes: number): RtmpMessage {
  return controlMessage(WINDOW_ACKNOWLEDGEMENT_SIZE, unsigned32(windowBytes));
}

/**
 * The request's data goes back unchanged behind the two bytes of the event: 4 bytes of data make a
 * body of 6.
 */
export function pingResponseMessage(dataOfTheRequest: Uint8Array): RtmpMessage {
  return controlMessage(
    USER_CONTROL,
    joinBytes([unsigned16(PING_RESPONSE_EVENT), dataOfTheRequest]),
  );
}

function controlMessage(typeId: number, body: Uint8Array): RtmpMessage {
  return {
    chunkStreamId: CONTROL_CHUNK_STREAM,
    typeId,
    messageStreamId: CONTROL_MESSAGE_STREAM,
    timestamp: 0,
    body,
  };
}
