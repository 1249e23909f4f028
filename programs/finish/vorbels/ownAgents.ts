/**
 * The agents that every request of the finishing process to vorbels and ve-zevoda goes through. The
 * platform's default ones would take a proxy, and whether to check certificates, from the
 * environment. Each request gets a connection of its own.
 */
import { Agent as HttpAgent } from 'node:http';
import { Agent as HttpsAgent } from 'node:https';
import { connect, type Socket, type TcpNetConnectOpts } from 'node:net';
import { openStraight } from '../../shared/ways/connections.ts';
import type { WaysToAHost } from '../../shared/ways/proxyAnswer.ts';
import { connectOver, hostAndPortIn, throughTheWays, waysTo } from '../../shared/ways/waysHeld.ts';

export type OwnAgents = {
  /**
   * Never uses a proxy: only a development run or a test has an http:// address, on its own
   * computer.
   */
  http: HttpAgent;
  https: HttpsAgent;
};

/** Nobody who asks waits longer than this. */
const OPENS_WITHIN_MILLISECONDS = 20_000;

/**
 * Resets the connection: if it were merely closed, the system would go on sending what it already
 * holds.
 */
export function resetNow(connection: Socket): void {
  if (!connection.connecting && !connection.destroyed) connection.resetAndDestroy();
  connection.destroy();
}

/**
 * `connectionMade` is told each TCP connection as it is begun, for whoever cuts a request to
 * reset.
 */
export function agentsOfTheirOwn(
  connectionMade: (connection: Socket) => void = () => {},
  ways: (host: string, port: number) => WaysToAHost = waysTo,
): OwnAgents {
  const http = new HttpAgent({ keepAlive: false });
  http.createConnection = (options) => {
    const connection = connect({ ...(options as TcpNetConnectOpts), noDelay: true });
    connectionMade(connection);
    return connection;
  };
  const https = new HttpsAgent({ keepAlive: false });
  // TLS begun before a connection has settled on one of the host's addresses crashes Node.js 24.
  https.createConnection = (options, connected) =>
    connectOver(options, connected, async () => ({
      connection: await openStraight(hostAndPortIn(options), OPENS_WITHIN_MILLISECONDS, {
        lookup: options.lookup,
        connectionMade,
      }),
    }));
  return { http, https: throughTheWays(https, ways, { connectionMade }) };
}
