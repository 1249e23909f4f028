/** What vorbels sees of the sound that arrives at the streaming server: it looks now and then. */
import type { StreamingServer } from '../streaming/streaming.ts';

export type StreamsOptions = {
  /**
   * How many bytes of a council's stream the streaming server has had. By default sound flows while
   * the council is on air.
   */
  bytesReceived?: (council: string) => number;
  checksTheStreamEveryMilliseconds?: number;
};

export type Look = {
  checkedAt: string;
  /** Null after the first look, as a rate takes two. */
  bytesInRate: number | null;
};

/** vorbels looks this often, and its answers hold what it saw last. */
const CHECKS_THE_STREAM_EVERY_MILLISECONDS = 5000;
const BYTES_A_SECOND_OF_SOUND = 8000;

/** Counts the bytes of sound that a streaming server has had of each council's own stream. */
export function bytesArrivedAt({ published }: StreamingServer): (council: string) => number {
  return (council) =>
    published
      .filter(({ streamName }) => streamName === council)
      .flatMap(({ frames }) => frames)
      .reduce((bytes, { body }) => bytes + body.length, 0);
}

/** Gives the last look at a council's stream, or looks again when that is too long ago. */
export function lookAtTheStreams(
  options: StreamsOptions,
  isOnAir: (council: string) => boolean,
): (council: string) => Look {
  const every = options.checksTheStreamEveryMilliseconds ?? CHECKS_THE_STREAM_EVERY_MILLISECONDS;
  const looks = new Map<string, Look & { at: number; bytes: number }>();
  return (council) => {
    const before = looks.get(council);
    const at = performance.now();
    if (before && at - before.at < every) return before;
    const bytes = options.bytesReceived?.(council) ?? 0;
    const rate = before ? Math.round(((bytes - before.bytes) * 1000) / (at - before.at)) : null;
    const taken = isOnAir(council) ? BYTES_A_SECOND_OF_SOUND : 0;
    const bytesInRate = options.bytesReceived ? rate : taken;
    const look = { checkedAt: new Date().toISOString(), bytesInRate, at, bytes };
    looks.set(council, look);
    return look;
  };
}
