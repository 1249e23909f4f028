/** Practice servers listen on this computer's own address alone. */
import { type AddressInfo, type Server, type Socket, createServer } from 'node:net';

export const THIS_COMPUTER = '127.0.0.1';

/**
 * A port that stays taken while the servers behind it come and go, so that its address stays true.
 */
export type KeptPort = {
  readonly port: number;
  /** Leads new connections to this server, and cuts those to the one before. */
  leadTo(server: Server): void;
  close(): Promise<void>;
};

export async function keepAPort(): Promise<KeptPort> {
  let behind: Server | null = null;
  const lines = new Set<Socket>();
  const door = createServer((line) => {
    lines.add(line);
    line.on('close', () => lines.delete(line));
    if (behind) behind.emit('connection', line);
    else line.destroy();
  });
  const cut = () => lines.forEach((line) => line.destroy());
  return {
    port: await listenOnThisComputer(door, 0),
    leadTo(server) {
      cut();
      behind = server;
    },
    async close() {
      const closed = new Promise((resolve) => door.close(resolve));
      cut();
      await closed;
    },
  };
}

/** Gives the port, which the system chooses when 0 is asked for. */
export async function listenOnThisComputer(
  server: Server,
  port: number | KeptPort,
): Promise<number> {
  if (typeof port !== 'number') {
    port.leadTo(server);
    return port.port;
  }
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, THIS_COMPUTER, resolve);
  });
  return (server.address() as AddressInfo).port;
}
