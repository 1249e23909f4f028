/**
 * Listens on this computer for Microsoft's answer to a sign-in, which the person's browser brings.
 * Any program here can reach the address, so only the answer with the state waited for counts.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { codeOf } from '../../shared/errors.ts';
import { closeAtOnce, listenOn } from './loopbackServer.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import { plainPage } from '../window/plainPage.ts';

export type ReturnListener = {
  /** Where Microsoft is to send the person's browser. */
  readonly address: string;
  /** One at a time: another wait closes the one before it. */
  wait(state: string, withinMilliseconds: number): Promise<ReturnWaited>;
  close(): void;
};
/** `returned` is the query that the browser brought, its "?" included. */
export type ReturnWaited =
  | { readonly kind: 'returned'; readonly returned: string }
  | { readonly kind: 'timedOut' }
  | { readonly kind: 'closed' };

export type ListenForReturnParts = {
  readonly hosts?: readonly string[];
  /** 0 for any that is free. */
  readonly firstPort?: number;
  readonly timers?: Timers;
};

export const MESSAGE_NO_FREE_PORT = "No port on this computer is free for Microsoft's answer";

const RETURN_PATH = '/microsoft';
/** A browser may look "localhost" up as either. */
const LOOPBACK_HOSTS = ['127.0.0.1', '::1'];
const PORT_TRIES = 5;

const PAGE_HEADERS = {
  'Content-Type': 'text/html; charset=utf-8',
  'Cache-Control': 'no-store',
  'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'",
  'Referrer-Policy': 'no-referrer',
  Connection: 'close',
};
const PAGE_RETURNED = plainPage(
  'Go back to Ondraval',
  'Microsoft has answered. You can close this tab.',
);
const PAGE_NOT_EXPECTED = plainPage(
  'Nothing to do here',
  'Ondraval is not waiting for this sign-in. Go back to Ondraval and sign in with Microsoft again.',
);

type Waiting = { readonly state: string; readonly settle: (waited: ReturnWaited) => void };

export async function listenForReturn(parts: ListenForReturnParts = {}): Promise<ReturnListener> {
  const { hosts = LOOPBACK_HOSTS, firstPort = 0, timers = realTimers } = parts;
  let waiting: Waiting | null = null;

  function answer(request: IncomingMessage, response: ServerResponse): void {
    const [path = ''] = (request.url ?? '').split('?', 1);
    const query = (request.url ?? '').slice(path.length);
    if (request.method !== 'GET' || path !== RETURN_PATH) {
      response.writeHead(404, PAGE_HEADERS).end();
    } else if (waiting === null || new URLSearchParams(query).get('state') !== waiting.state) {
      response.writeHead(400, PAGE_HEADERS).end(PAGE_NOT_EXPECTED);
    } else {
      const { settle } = waiting;
      waiting = null;
      // Whoever waits closes the listener next, and with it this connection: the page goes first.
      response.once('close', () => settle({ kind: 'returned', returned: query }));
      response.writeHead(200, PAGE_HEADERS).end(PAGE_RETURNED);
    }
  }

  function stopWaiting(waited: ReturnWaited): void {
    waiting?.settle(waited);
    waiting = null;
  }

  const { port, servers } = await listenOnOnePort(hosts, firstPort, answer);
  return {
    address: `http://localhost:${port}${RETURN_PATH}`,
    wait(state, withinMilliseconds) {
      stopWaiting({ kind: 'closed' });
      return new Promise((resolve) => {
        const forgetTheLimit = timers.after(withinMilliseconds, () =>
          stopWaiting({ kind: 'timedOut' }),
        );
        waiting = {
          state,
          settle(waited) {
            forgetTheLimit();
            resolve(waited);
          },
        };
      });
    },
    close() {
      stopWaiting({ kind: 'closed' });
      for (const server of servers) closeAtOnce(server);
    },
  };
}

/**
 * Takes the same port at every host. Another program that had it at one of them would be given
 * Microsoft's answer by a browser that looks there first.
 */
async function listenOnOnePort(
  hosts: readonly string[],
  firstPort: number,
  answer: (request: IncomingMessage, response: ServerResponse) => void,
): Promise<{ port: number; servers: readonly Server[] }> {
  for (let tries = 0; tries < PORT_TRIES; tries += 1) {
    const servers: Server[] = [];
    let port = tries === 0 ? firstPort : 0;
    let isTaken = false;
    for (const host of hosts) {
      const server = createServer(answer);
      try {
        port = await listenOn(server, host, port);
        servers.push(server);
      } catch (error) {
        if (servers.length === 0) throw error;
        // A computer may well lack the other hosts: IPv6 can be switched off.
        isTaken ||= codeOf(error) === 'EADDRINUSE';
      }
    }
    if (!isTaken) return { port, servers };
    for (const server of servers) closeAtOnce(server);
  }
  throw new Error(MESSAGE_NO_FREE_PORT);
}
