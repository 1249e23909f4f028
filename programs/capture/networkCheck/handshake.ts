/**
 * A step that makes a TLS connection to Wowza exactly as a broadcast does, which shows whether that
 * will connect. Nothing is sent inside it.
 */
import type { Socket } from 'node:net';
import { connect, type TLSSocket } from 'node:tls';
import type { NetworkCheckOutcome } from '../../../protocol/captureProtocol.ts';
import { holdConnections } from '../onAir/connectionsHeld.ts';
import { learnTheWay } from '../../shared/ways/lastWays.ts';
import { goesStraight } from '../../shared/ways/proxyAnswer.ts';
import { openByTheWays } from '../../shared/ways/proxyWays.ts';
import { alwaysVerified } from '../../shared/ways/trustedAuthorities.ts';
import { becauseOf, type Found, type Reaching, type Trying } from './step.ts';

export function shakeHands(
  host: string,
  port: number,
  { lookup, ways, waysOpenWithinMilliseconds, timers, authorities }: Reaching,
  found: Found,
): Trying {
  const { promise: outcome, resolve } = Promise.withResolvers<NetworkCheckOutcome>();
  const connections = holdConnections();

  function failed(error: unknown): void {
    found.because ??= becauseOf(error);
    resolve('failed');
  }

  function startTls(over: { port: number } | { socket: Socket }): TLSSocket {
    const connection = connect({
      ...over,
      ...alwaysVerified(host),
      lookup,
      ...(authorities && { ca: authorities }),
    });
    connections.add(connection);
    connection.on('secureConnect', () => resolve('passed'));
    connection.on('error', failed);
    connection.on('close', () => resolve('failed'));
    return connection;
  }

  async function startTlsByTheWays(): Promise<void> {
    const opened = await openByTheWays(waysToWowza, host, port, {
      lookup,
      connectionMade: connections.add,
      waysOpenWithinMilliseconds,
      timers,
    });
    found.way = opened.way;
    learnTheWay(startTls({ socket: opened.connection }), host, port, opened.way);
  }

  const waysToWowza = ways(host, port);
  if (goesStraight(waysToWowza)) {
    startTls({ port }).on('connect', () => (found.way = { kind: 'direct' }));
  } else {
    startTlsByTheWays().catch(failed);
  }
  return { outcome, letGo: () => connections.closeAll() };
}
