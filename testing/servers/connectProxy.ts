/** A council's proxy: an HTTP server on loopback that only makes tunnels. */
import { createServer } from 'node:http';
import { connect, type AddressInfo, type Socket } from 'node:net';
import { onTestFinished } from 'vitest';

export type ConnectProxy = {
  port: number;
  /** Every address that a tunnel was asked for, as it was written. */
  asked: string[];
  /** The system's answer to which proxy to use, naming this one. */
  answer: string;
  /** Ends every tunnel and answers no more. */
  stop(): void;
};

export async function startConnectProxy(): Promise<ConnectProxy> {
  const asked: string[] = [];
  const connections = new Set<Socket>();
  const server = createServer((_request, answer) => answer.writeHead(405).end());
  server.on('connection', (connection) => connections.add(connection));
  server.on('connect', (request, client: Socket, firstBytes) => {
    const target = request.url ?? '';
    asked.push(target);
    const { hostname, port } = new URL(`http://${target}`);
    const host = connect({ host: hostname, port: Number(port || 80), noDelay: true }, () => {
      client.write('HTTP/1.1 200 Connection established\r\n\r\n');
      host.write(firstBytes);
      host.pipe(client).pipe(host);
    });
    connections.add(host);
    const endBoth = () => [client, host].forEach((connection) => connection.destroy());
    for (const end of [client, host]) end.on('error', endBoth).on('close', endBoth);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const stop = () => {
    server.close();
    for (const connection of connections) connection.destroy();
  };
  onTestFinished(stop);
  return { port, asked, answer: `PROXY 127.0.0.1:${port}`, stop };
}
