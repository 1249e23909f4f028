/** Small servers for other programs on this computer. */
import type { Server } from 'node:http';

/** Gives the port that the server listens on. The port 0 asks for any that is free. */
export function listenOn(server: Server, host: string, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    server.on('error', reject);
    server.listen(port, host, () => {
      const address = server.address();
      resolve(typeof address === 'object' && address ? address.port : port);
    });
  });
}

/** Closes the server, and every connection to it. */
export function closeAtOnce(server: Server): void {
  server.close();
  server.closeAllConnections();
}
