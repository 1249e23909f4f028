/**
 * The way that last led to each host, as this process or thread found it. A proxy can take every
 * connection and answer none: without this, each connection would wait for it again before the next
 * way was tried.
 */
import type { TLSSocket } from 'node:tls';
import { keyOf, wayInWords, type Way, type WaysToAHost } from './proxyAnswer.ts';

const lastWays = new Map<string, Way>();

/** The rest keep their order. */
export function lastWayFirst({ ways, leftOut }: WaysToAHost, host: string, port: number) {
  const last = lastWays.get(keyOf(host, port));
  const isLast = (way: Way) => last !== undefined && wayInWords(way) === wayInWords(last);
  return { ways: [...ways.filter(isLast), ...ways.filter((way) => !isLast(way))], leftOut };
}

/**
 * That a way opened is not enough: a firewall can take the connection and drop what goes over it. So
 * the way counts once TLS is begun with the host, and no longer when that fails.
 */
export function learnTheWay(connection: TLSSocket, host: string, port: number, way: Way): void {
  const key = keyOf(host, port);
  let hasBegun = false;
  const forget = () => {
    if (!hasBegun) lastWays.delete(key);
  };
  // The error is told before the close, which may be all there is.
  connection.once('error', forget).once('close', forget);
  connection.once('secureConnect', () => {
    hasBegun = true;
    lastWays.set(key, way);
  });
}
