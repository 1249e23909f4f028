/**
 * Connections that end together. Whoever opens one by the ways learns of it only once it has opened,
 * and a way that is closed makes the next one be tried: so what begins after the end ends at once.
 */
import type { Socket } from 'node:net';

export type ConnectionsHeld = {
  add: (connection: Socket) => void;
  /** Final. */
  closeAll: () => void;
};

export function holdConnections(): ConnectionsHeld {
  const held = new Set<Socket>();
  let isOver = false;
  return {
    add(connection) {
      if (isOver) connection.destroy();
      held.add(connection);
      connection.on('close', () => held.delete(connection));
    },
    closeAll() {
      isOver = true;
      // The newest first, so that TLS ends before the connection under it: the other way round, just
      // after a handshake, Node.js 24 crashes.
      for (const connection of [...held].toReversed()) connection.destroy();
    },
  };
}
