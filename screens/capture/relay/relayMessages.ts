/**
 * The messages between a page and the relay. Each is a text with one JSON object, or a chunk of
 * sound.
 */
import type { LinkAsTold } from '../../../protocol/captureProtocol.ts';
import { isOneOf, recordFromJson, textIn } from '../../../tools/records.ts';
import { numberOrNull, recordsIn } from '../../vorbels/client/values.ts';

/** Says who broadcasts what. A page that was loaded again has the next number as `recorder`. */
export type RelayHello = {
  broadcast: string;
  council: string;
  meetingId: number;
  token: string;
  recorder: number;
};

export type RelayStatus = {
  /** The relay's own link to the streaming server. */
  link: LinkAsTold | null;
  onAir: string | null;
  copyKept: boolean;
  soundTaken: boolean;
};

export type MessageFromTheRelay =
  /** `next` is the chunk that the relay wants. It has all those before. */
  | { type: 'welcome'; next: number; takesPause: boolean }
  | { type: 'ack'; recorder: number; next: number }
  | ({ type: 'status' } & RelayStatus)
  | { type: 'link'; state: LinkAsTold }
  | { type: 'refused'; why: string }
  /** How many chunks the relay kept from each recorder. */
  | { type: 'stopped'; kept: Map<number, number> };

const LINK_STATES = ['connecting', 'connected', 'retrying'] as const;
const CHUNK_HEADER_BYTES = 8;

/** Null for anything that this page can't read as a message. */
export function readRelayMessage(text: string): MessageFromTheRelay | null {
  const message = recordFromJson(text) ?? {};
  const { type, next, kept } = message;
  switch (type) {
    case 'welcome':
      return { type, next: numberOrNull(next) ?? 0, takesPause: message['takesPause'] === true };
    case 'ack': {
      const recorder = numberOrNull(message['recorder']);
      return recorder === null ? null : { type, recorder, next: numberOrNull(next) ?? 0 };
    }
    case 'status':
      return {
        type,
        link: linkIn(message['link']),
        onAir: textIn(message, 'onAir'),
        copyKept: message['copyKept'] !== false,
        soundTaken: message['soundTaken'] !== false,
      };
    case 'link': {
      const state = linkIn(message['state']);
      return state && { type, state };
    }
    case 'refused':
      return { type, why: textIn(message, 'why') ?? '' };
    case 'stopped':
      return Array.isArray(kept) ? { type, kept: chunksKept(kept) } : null;
    default:
      return null;
  }
}

/** A chunk as it is sent: two big-endian numbers, and then the recorded sound. */
export function relayChunkFrame(
  number: number,
  recorder: number,
  sound: Uint8Array,
): Uint8Array<ArrayBuffer> {
  const frame = new Uint8Array(CHUNK_HEADER_BYTES + sound.length);
  const header = new DataView(frame.buffer);
  header.setUint32(0, number);
  header.setUint32(4, recorder);
  frame.set(sound, CHUNK_HEADER_BYTES);
  return frame;
}

function linkIn(value: unknown): LinkAsTold | null {
  return isOneOf(LINK_STATES, value) ? value : null;
}

function chunksKept(kept: unknown[]): Map<number, number> {
  return new Map(
    recordsIn(kept).map(({ recorder, chunks }) => [Number(recorder), numberOrNull(chunks) ?? 0]),
  );
}
