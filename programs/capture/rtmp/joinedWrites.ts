/**
 * Joins what is written to a connection in one go. Frames come several at a time: one by one, each
 * would cost the system a packet, and both ends a waking.
 */
import type { Socket } from 'node:net';

export type JoinedWrites = {
  write(bytes: Uint8Array): void;
  /** Whether the system has taken all that was written before this. */
  isClear(): boolean;
};

/** Past it the system is given them at once, so that a connection that falls behind soon shows. */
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
