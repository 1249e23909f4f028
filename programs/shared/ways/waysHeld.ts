/**
 * How each host is reached, as the main process last said, and an HTTPS agent that keeps to it.
 * Only the main process can ask the system. A host that it has not named is reached without a
 * proxy.
 */
import type { Agent } from 'node:https';
import type { Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { connect, type ConnectionOptions } from 'node:tls';
import { isARecord } from '../../../tools/records.ts';
import type { HostAndPort } from './connections.ts';
import { keyOf, goesStraight, waysFrom, type Way, type WaysToAHost } from './proxyAnswer.ts';
import { lastWayFirst, learnTheWay } from './lastWays.ts';
import { openByTheWays, type OpeningParts } from './proxyWays.ts';
import { alwaysVerified } from './trustedAuthorities.ts';

const HTTPS_PORT = 443;

let held = new Map<string, string>();

export function holdTheWays(table: unknown): void {
  held = new Map(answersIn(table));
}

export function waysInWords(table: unknown): string {
  return (
    answersIn(table)
      .map(([key, answer]) => `${key} ${answer}`)
      .join(', ') || 'none'
  );
}

function answersIn(table: unknown): [string, string][] {
  if (!isARecord(table)) return [];
  return Object.entries(table).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  );
}

export function waysTo(host: string, port: number): WaysToAHost {
  return lastWayFirst(waysFrom(held.get(keyOf(host, port)) ?? 'DIRECT'), host, port);
}

type AgentParts = Omit<OpeningParts, 'cancelled'> & { wayTaken?(way: Way): void };

/** Makes the agent's connections go by the ways, and gives the same agent back. */
export function throughTheWays(
  agent: Agent,
  ways: (host: string, port: number) => WaysToAHost = waysTo,
  parts: AgentParts = {},
): Agent {
  const connectAsBefore = agent.createConnection.bind(agent);
  agent.createConnection = (options, connected) => {
    const { host, port } = hostAndPortIn(options);
    const waysToTheHost = ways(host, port);
    if (goesStraight(waysToTheHost)) {
      const connection = connectAsBefore({ ...options, rejectUnauthorized: true }, connected);
      connection?.once('connect', () => parts.wayTaken?.({ kind: 'direct' }));
      return connection;
    }
    return connectOver(options, connected, async () => {
      const lookup = parts.lookup ?? options.lookup;
      const opened = await openByTheWays(waysToTheHost, host, port, { ...parts, lookup });
      parts.wayTaken?.(opened.way);
      return opened;
    });
  };
  return agent;
}

type ConnectionWanted = Parameters<Agent['createConnection']>;

export function hostAndPortIn(options: ConnectionWanted[0]): HostAndPort {
  const host = options.host ?? options.hostname ?? 'localhost';
  return { host, port: Number(options.port ?? HTTPS_PORT) };
}

/** Gives an agent a connection, on which TLS begins only once the way to the host is open. */
export function connectOver(
  options: ConnectionWanted[0],
  connected: ConnectionWanted[1],
  open: () => Promise<{ connection: Socket; way?: Way }>,
): undefined {
  const openTheConnection = async () => {
    const { connection: socket, way } = await open();
    const { host, port } = hostAndPortIn(options);
    const begun = connect({ ...(options as ConnectionOptions), socket, ...alwaysVerified(host) });
    if (way) learnTheWay(begun, host, port, way);
    return begun;
  };
  // The platform's types ask for a connection beside an error too.
  const answer = connected as (error: Error | null, connection?: Duplex) => void;
  openTheConnection().then((connection) => answer(null, connection), answer);
}
