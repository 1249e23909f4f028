/** Opens a connection to a host by the ways that the system names, trying one after the other. */
import type { Socket } from 'node:net';
import { messageOf } from '../errors.ts';
import {
  openATunnel,
  openStraight,
  ProxyAsksForASignIn,
  type ConnectionParts,
} from './connections.ts';
import { lastWayFirst } from './lastWays.ts';
import { wayInWords, type Way, type WaysToAHost } from './proxyAnswer.ts';

export type OpeningParts = ConnectionParts & {
  /** Asked before each way and once one has opened. */
  cancelled?: () => boolean;
  oneWayOpensWithinMilliseconds?: number;
  /** Shared out among the ways, so that a proxy that never answers leaves the next one its time. */
  waysOpenWithinMilliseconds?: number;
};

export const ONE_WAY_OPENS_WITHIN_MILLISECONDS = 10_000;

/** The message gives the reason of every way, and never a secret: none has been sent by then. */
export class WayNotOpened extends Error {
  /** True also for a proxy of a kind that cannot be used: the system did name one. */
  readonly aProxyWasTried: boolean;
  readonly aProxyAskedForASignIn: boolean;

  constructor(message: string, aProxyWasTried: boolean, aProxyAskedForASignIn: boolean) {
    super(message);
    this.aProxyWasTried = aProxyWasTried;
    this.aProxyAskedForASignIn = aProxyAskedForASignIn;
  }
}

/** The connection is the caller's to close. Every failure is a WayNotOpened. */
export async function openByTheWays(
  waysToTheHost: WaysToAHost,
  host: string,
  port: number,
  parts: OpeningParts = {},
): Promise<{ connection: Socket; way: Way }> {
  const { cancelled = () => false } = parts;
  const { ways, leftOut } = lastWayFirst(waysToTheHost, host, port);
  const within = Math.min(
    parts.oneWayOpensWithinMilliseconds ?? ONE_WAY_OPENS_WITHIN_MILLISECONDS,
    (parts.waysOpenWithinMilliseconds ?? Infinity) / ways.length,
  );
  const reasons = leftOut.map(
    (piece) => `the system's proxy "${piece}" is of a kind this app cannot use`,
  );
  let aProxyWasTried = leftOut.length > 0;
  let aProxyAskedForASignIn = false;
  for (const way of ways) {
    if (cancelled()) break;
    try {
      const connection =
        way.kind === 'direct'
          ? await openStraight({ host, port }, within, parts)
          : await openATunnel(way, { host, port }, within, parts);
      if (!cancelled()) return { connection, way };
      connection.destroy();
    } catch (error) {
      aProxyWasTried ||= way.kind === 'proxy';
      aProxyAskedForASignIn ||= error instanceof ProxyAsksForASignIn;
      reasons.push(`${wayInWords(way)}: ${messageOf(error)}`);
    }
  }
  if (cancelled()) throw new WayNotOpened('given up before it opened', false, false);
  throw new WayNotOpened(
    reasons.join('; ') || "the system's proxy settings give no way",
    aProxyWasTried,
    aProxyAskedForASignIn,
  );
}
