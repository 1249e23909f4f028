/** Practice servers are for this computer alone. */
import type { AddressInfo, Server } from 'node:net';

export const THIS_COMPUTER = '127.0.0.1';

/** Gives the port, which the system chooses when 0 is asked for. */
export async function listenOnThisComputer(server: Server, port: number): Promise<number> {
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, THIS_COMPUTER, resolve);
  });
  return (server.address() as AddressInfo).port;
}
