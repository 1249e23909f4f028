/**
 * The agents that every request of the finishing process to vorbels and ve-zevoda goes through. The
 * platform's default ones would take a proxy, and whether to check certificates, from the
 * environment. Each request gets a connection of its own.
 */
import { Agent as HttpAgent } from 'node:http';
import { Agent as HttpsAgent } from 'node:https';
import { connect, type Socket, type TcpNetConnectOpts } from 'node:net';
import { connect as connectTls, type ConnectionOptions } from 'node:tls';
import type { WaysToAHost } from '../../shared/ways/proxyAnswer.ts';
import { alwaysVerified } from '../../shared/ways/trustedAuthorities.ts';
import { throughTheWays, waysTo } from '../../shared/ways/waysHeld.ts';

export type OwnAgents = {
  /** Always straight: only a development run or a test has an http:// address, of its own computer. */
  http: HttpAgent;
  https: HttpsAgent;
};

/** A connection merely closed would go on sending what the system already holds. */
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
  const connectTold = (options: object) => {
    const connection = connect({ ...(options as TcpNetConnectOpts), noDelay: true });
    connectionMade(connection);
    return connection;
  };
  const http = new HttpAgent({ keepAlive: false });
  http.createConnection = connectTold;
  const https = new HttpsAgent({ keepAlive: false });
  https.createConnection = (options) => {
    const socket = connectTold(options);
    const host = options.host ?? options.hostname ?? 'localhost';
    return connectTls({ ...(options as ConnectionOptions), socket, ...alwaysVerified(host) });
  };
  return { http, https: throughTheWays(https, ways, { connectionMade }) };
}
