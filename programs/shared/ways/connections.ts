/** Opens a TCP connection to a host: straight, or through a tunnel that an HTTP proxy makes. */
import { connect, type LookupFunction, type Socket } from 'node:net';
import { messageOf } from '../errors.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import { hostAndPortInWords } from './proxyAnswer.ts';

export type HostAndPort = { host: string; port: number };

export type ConnectionParts = {
  /** Looks up every name, the proxy's own included. */
  lookup?: LookupFunction | undefined;
  /** Told each connection the moment it is begun, so that the caller can tear it down. */
  connectionMade?: ((connection: Socket) => void) | undefined;
  timers?: Timers;
};

/** A council's proxy that wants a name and password, which nobody has given this application. */
export class ProxyAsksForASignIn extends Error {
  constructor() {
    super('the proxy asks for a sign-in (407), which this app cannot give');
  }
}

const ANSWER_HEAD_LARGEST_BYTES = 16 * 1024;
const REASON_SHOWN_CHARACTERS = 80;
const END_OF_THE_HEAD = '\r\n\r\n';
const STATUS_LINE = /^HTTP\/1\.[01] (\d{3})(?: (.*))?$/;

export function openStraight(
  to: HostAndPort,
  withinMilliseconds: number,
  parts: ConnectionParts,
): Promise<Socket> {
  return open(to, withinMilliseconds, parts, {
    late: `no connection within ${withinMilliseconds} ms`,
    failed: (message) => message,
    closed: 'the connection closed before it opened',
    onceConnected: (_connection, opened) => opened(),
  });
}

/**
 * Asks the proxy to CONNECT, and tells it nothing else: whatever is secret travels later, inside
 * TLS, end to end with the host.
 */
export function openATunnel(
  proxy: HostAndPort,
  to: HostAndPort,
  withinMilliseconds: number,
  parts: ConnectionParts,
): Promise<Socket> {
  return open(proxy, withinMilliseconds, parts, {
    late: `the proxy did not open the tunnel within ${withinMilliseconds} ms`,
    failed: (message) => `the proxy could not be reached: ${message}`,
    closed: 'the proxy closed the connection before it answered',
    onceConnected(connection, opened, failed) {
      const target = hostAndPortInWords(to.host, to.port);
      connection.write(`CONNECT ${target} HTTP/1.1\r\nHost: ${target}${END_OF_THE_HEAD}`);
      let answer = Buffer.alloc(0);
      connection.on('readable', function readTheAnswer() {
        const bytes: Buffer | null = connection.read();
        if (bytes === null) return;
        answer = Buffer.concat([answer, bytes]);
        const headEnds = answer.indexOf(END_OF_THE_HEAD);
        if (headEnds === -1) {
          if (answer.length > ANSWER_HEAD_LARGEST_BYTES) {
            failed(new Error("the proxy's answer to CONNECT had no end"));
          }
          return;
        }
        connection.off('readable', readTheAnswer);
        const refusal = refusalIn(answer.toString('latin1', 0, answer.indexOf('\r\n')));
        if (refusal) {
          failed(refusal);
          return;
        }
        // Bytes after the proxy's answer are the host's, and go back for TLS to read.
        const beyond = answer.subarray(headEnds + END_OF_THE_HEAD.length);
        if (beyond.length > 0) connection.unshift(beyond);
        opened();
      });
    },
  });
}

function refusalIn(statusLine: string): Error | null {
  const [, code, reason] = STATUS_LINE.exec(statusLine) ?? [];
  if (code === undefined) return new Error("the proxy's answer to CONNECT was not HTTP");
  if (code === '407') return new ProxyAsksForASignIn();
  if (code.startsWith('2')) return null;
  const why = reason ? `${code} ${reason.slice(0, REASON_SHOWN_CHARACTERS)}` : code;
  return new Error(`the proxy refused the tunnel: ${why}`);
}

type Opening = {
  late: string;
  failed(message: string): string;
  closed: string;
  onceConnected(connection: Socket, opened: () => void, failed: (why: Error) => void): void;
};

/** Gives the open connection with no listener of ours left on it. The first failure destroys it. */
function open(
  to: HostAndPort,
  withinMilliseconds: number,
  { lookup, connectionMade, timers = realTimers }: ConnectionParts,
  opening: Opening,
): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const connection = connect({ ...to, noDelay: true, ...(lookup && { lookup }) });
    const stopWaiting = timers.after(withinMilliseconds, () => failed(new Error(opening.late)));
    const letGo = () => {
      stopWaiting();
      connection.off('error', onError).off('close', onClose);
    };
    const failed = (why: Error) => {
      letGo();
      connection.destroy();
      reject(why);
    };
    const onError = (error: Error) => failed(new Error(opening.failed(messageOf(error))));
    const onClose = () => failed(new Error(opening.closed));
    connection.on('error', onError).on('close', onClose);
    connection.once('connect', () => {
      opening.onceConnected(
        connection,
        () => {
          letGo();
          resolve(connection);
        },
        failed,
      );
    });
    connectionMade?.(connection);
  });
}
