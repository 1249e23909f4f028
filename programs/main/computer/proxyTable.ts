/**
 * Keeps, in the main process, the system's proxy answer for every host that the application
 * connects to, and tells the whole table each time that it changes: the child processes connect,
 * and cannot ask the system themselves.
 */
import { messageOf } from '../../shared/errors.ts';
import { isARecord } from '../../../tools/records.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import type { HostAndPort } from '../../shared/ways/connections.ts';
import type { WaysTable } from '../../../protocol/waysTable.ts';
import { hostAndPortInWords, keyOf } from '../../shared/ways/proxyAnswer.ts';

export type ProxyTableParts = {
  /** The system's answer for an https: address. */
  resolveProxy: (address: string) => Promise<string>;
  changed: (table: WaysTable) => void;
  log: (line: string) => void;
  timers?: Timers;
};

export type ProxyTable = {
  table(): WaysTable;
  /** Asks about the hosts not yet known, and waits a moment for their answers. */
  know(addresses: readonly unknown[]): Promise<void>;
  /** True also of a host whose answer has not come yet. */
  knows(addresses: readonly unknown[]): boolean;
  askAgain(): Promise<void>;
};

export const ASKED_AGAIN_EVERY_MILLISECONDS = 60_000;
const AN_ANSWER_IS_WAITED_FOR_AT_MOST_MILLISECONDS = 3000;

const TLS_PORT = 443;

export function createProxyTable(parts: ProxyTableParts): ProxyTable {
  const { resolveProxy, changed, log, timers = realTimers } = parts;
  const known = new Map<string, HostAndPort>();
  const answers = new Map<string, string>();
  const table = () => Object.fromEntries(answers);

  async function answerChanged([key, { host, port }]: [string, HostAndPort]): Promise<boolean> {
    try {
      const answer = await resolveProxy(`https://${hostAndPortInWords(host, port)}/`);
      if (answer.trim() === answers.get(key)) return false;
      answers.set(key, answer.trim());
      log(`the way to ${key}: ${answer.trim() || 'DIRECT'}`);
      return true;
    } catch (error) {
      log(`the system's proxy for ${key} could not be read: ${messageOf(error)}`);
      return false;
    }
  }

  async function ask(hosts: Iterable<[string, HostAndPort]>): Promise<void> {
    const changes = await Promise.all([...hosts].map(answerChanged));
    if (changes.includes(true)) changed(table());
  }

  return {
    table,
    async know(addresses) {
      const newHosts = new Map<string, HostAndPort>();
      for (const host of hostsOf(addresses)) {
        const key = keyOf(host.host, host.port);
        if (!known.has(key)) newHosts.set(key, host);
      }
      if (newHosts.size === 0) return;
      for (const [key, host] of newHosts) known.set(key, host);
      await new Promise<void>((resolve, reject) => {
        const within = AN_ANSWER_IS_WAITED_FOR_AT_MOST_MILLISECONDS;
        const stopWaiting = timers.after(within, () => {
          log(
            `the system's proxy did not answer within ${within} ms: going on, and the ways follow when it does`,
          );
          resolve();
        });
        ask(newHosts).finally(stopWaiting).then(resolve, reject);
      });
    },
    knows: (addresses) =>
      hostsOf(addresses).every(({ host, port }) => known.has(keyOf(host, port))),
    askAgain: () => ask(known),
  };
}

function hostsOf(addresses: readonly unknown[]): HostAndPort[] {
  return addresses.flatMap((address) => {
    const host = typeof address === 'string' ? hostOf(address.trim()) : null;
    return host ? [host] : [];
  });
}

/** The host of an address that is reached inside TLS; every other connection goes straight. */
export function hostOf(address: string): HostAndPort | null {
  // rtmps: is read as https:, as the platform would not tidy the host of a scheme that it doesn't
  // know.
  const url = URL.parse(address.replace(/^rtmps:/i, 'https:'));
  if (!url || url.protocol !== 'https:' || url.hostname === '') return null;
  const host = url.hostname.replace(/^\[(.*)\]$/, '$1');
  return { host, port: url.port === '' ? TLS_PORT : Number(url.port) };
}

/** The addresses that a call to the capture process names, as they came from outside. */
export function addressesTheCallNames(call: unknown): string[] {
  const fields = recordOf(call);
  switch (fields.call) {
    case 'prepare':
      return textsIn(fields.broadcast, ['vorbelsAddress', 'publishAddress']);
    case 'connect':
    case 'carryOnAfterTheQuestion':
      return textsIn(fields.to, ['publishAddress']);
    case 'checkTheNetwork':
      return textsIn(fields.what, ['vorbelsAddress', 'uploadAddress', 'publishAddress']);
    case 'resume':
      return textsIn(fields, ['vorbelsAddress']);
    default:
      return [];
  }
}

function textsIn(value: unknown, names: string[]): string[] {
  const fields = recordOf(value);
  return names.map((name) => fields[name]).filter((text) => typeof text === 'string');
}

function recordOf(value: unknown): Record<string, unknown> {
  return isARecord(value) ? value : {};
}
