/** Small servers for other programs on this computer. */
import type { Server } from 'node:http';

/** 0 is any port that is free. Gives the one that it has. */
export function listenOn(server: Server, host: string, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    server.on('error', reject);
    server.listen(port, host, () => {
      const address = server.address();
      resolve(typeof address === 'object' && address ? address.port : port);
    });
  });
}

/** With whatever is still connected. */
export function closeAtOnce(server: Server): void {
  server.close();
  server.closeAllConnections();
}
