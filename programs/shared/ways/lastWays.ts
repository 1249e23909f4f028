/**
 * The way that last led to each host, as this process or thread found it. A proxy can take every
 * connection and answer none: without this, each connection would wait for it again before the next
 * way was tried.
 */
import type { TLSSocket } from 'node:tls';
import { keyOf, wayInWords, type Way, type WaysToAHost } from './proxyAnswer.ts';

const lastWays = new Map<string, Way>();

/** Puts the way that last worked first. The others keep their order. */
export function lastWayFirst({ ways, leftOut }: WaysToAHost, host: string, port: number) {
  const last = lastWays.get(keyOf(host, port));
  const isLast = (way: Way) => last !== undefined && wayInWords(way) === wayInWords(last);
  return { ways: [...ways.filter(isLast), ...ways.filter((way) => !isLast(way))], leftOut };
}

/**
 * Remembers a way once TLS has begun with the host over it, and forgets it when that fails. An open
 * connection is not enough, as a firewall can take it and drop whatever goes over it.
 */
export function learnTheWay(connection: TLSSocket, host: string, port: number, way: Way): void {
  const key = keyOf(host, port);
  let hasBegun = false;
  const forget = () => {
    if (!hasBegun) lastWays.delete(key);
  };
  // Both are heard, as the error comes first but some connections only close.
  connection.once('error', forget).once('close', forget);
  connection.once('secureConnect', () => {
    hasBegun = true;
    lastWays.set(key, way);
  });
}
