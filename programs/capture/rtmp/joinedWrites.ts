/**
 * Joins what is written to a connection at one moment. Frames come several at a time: written one
 * by one, each would cost the system a packet, and wake both ends.
 */
import type { Socket } from 'node:net';

export type JoinedWrites = {
  write(bytes: Uint8Array): void;
  /** Whether the system has taken all that was written before this. */
  isClear(): boolean;
};

/** Past this, the bytes are given to the system at once, so that a slow connection soon shows. */
const MOST_BYTES_HELD_BACK = 16 * 1024;

export function joinWritesTo(connection: Socket): JoinedWrites {
  let bytesHeldBack = 0;

  function letGo(): void {
    if (bytesHeldBack === 0) return;
    bytesHeldBack = 0;
    connection.uncork();
  }

  return {
    write(bytes) {
      if (bytesHeldBack === 0) {
        connection.cork();
        queueMicrotask(letGo);
      }
      bytesHeldBack += bytes.length;
      connection.write(bytes);
      if (bytesHeldBack > MOST_BYTES_HELD_BACK) letGo();
    },
    isClear: () => connection.writableLength === bytesHeldBack,
  };
}
