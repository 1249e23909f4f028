/**
 * One request to ve-zevoda, on a connection of its own, with two time limits and a cut. Once an
 * answer has arrived, the request settles with it, however the connection ends after that.
 * Otherwise it fails, and its connection is reset: if it were merely closed, the system would go on
 * sending what it already holds, over the line that a broadcast needs.
 */
import {
  request as requestByHttp,
  validateHeaderValue,
  type ClientRequest,
  type IncomingMessage,
  type OutgoingHttpHeaders,
} from 'node:http';
import { request as requestByHttps } from 'node:https';
import type { Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { messageOf } from '../../shared/errors.ts';
import type { Timers } from '../../../tools/timers.ts';
import { TUS_RESUMABLE, TUS_VERSION } from '../../shared/servers/finishingAddresses.ts';
import { agentsOfTheirOwn, resetNow } from '../vorbels/ownAgents.ts';

export type WireRequest = {
  method: string;
  address: string;
  sessionToken: string;
  headers: OutgoingHttpHeaders;
  /**
   * Writes the request's body, if it has one. It ends early, without failing, once no more is
   * wanted.
   */
  writeTheBody?: (request: ClientRequest, moreIsWanted: () => boolean) => Promise<void>;
};

export type RequestInHand = {
  answered: Promise<TusAnswer>;
  /** Ends the request at once. */
  cut(): void;
};

export type TusAnswer = {
  /** 0 when the answer had none. */
  status: number;
  /** How many bytes ve-zevoda says it holds, or NOT_SAID. */
  offset: number;
  /** The header as it came, which may be no address at all. */
  location: string | null;
};

export type WireTimings = { connectTimeoutMilliseconds: number; readTimeoutMilliseconds: number };

/**
 * The request was told to stop part way. How much had arrived by then is found out later, by
 * asking.
 */
export class Stopped extends Error {
  constructor() {
    super('stopped part way through a request');
  }
}

/** No answer came. The message never holds the session token. */
export class RequestFailed extends Error {}

/** ve-zevoda was not reached, or said nothing for too long: another request would fare no better. */
export class FellSilent extends RequestFailed {}

const NOT_SAID = -1;

const AN_OFFSET = /^\d{1,18}$/;

export function beginRequest(
  { method, address, sessionToken, headers, writeTheBody }: WireRequest,
  { connectTimeoutMilliseconds, readTimeoutMilliseconds }: WireTimings,
  timers: Timers,
): RequestInHand {
  const { promise: answered, resolve, reject } = Promise.withResolvers<TusAnswer>();
  let settled = false;
  let answer: TusAnswer | null = null;
  let request: ClientRequest | null = null;
  let connection: Socket | null = null;
  let wasReached = false;
  let stopTheConnectLimit: (() => void) | null = null;

  function settle(failure: Error | null): void {
    if (settled) return;
    settled = true;
    stopTheConnectLimit?.();
    if (answer !== null) resolve(answer);
    else reject(failure);
  }

  function endNow(failure: Error | null): void {
    settle(failure);
    if (connection !== null) resetNow(connection);
    request?.destroy();
  }

  function startTheConnectLimit(): void {
    stopTheConnectLimit?.();
    stopTheConnectLimit = timers.after(connectTimeoutMilliseconds, () => {
      const limit = `${connectTimeoutMilliseconds} ms`;
      endNow(new FellSilent(`ve-zevoda was not connected to within ${limit}`));
    });
  }

  /** Called for one connection after the other when the first way to the host does not open. */
  function connectionMade(made: Socket): void {
    connection = made;
    if (settled) {
      made.destroy();
      return;
    }
    startTheConnectLimit();
    made.once('connect', () => {
      stopTheConnectLimit?.();
      wasReached = true;
      made.setTimeout(readTimeoutMilliseconds, () => {
        const limit = `${readTimeoutMilliseconds} ms`;
        endNow(new FellSilent(`no byte came from ve-zevoda for ${limit}`));
      });
    });
  }

  const failed = (error: unknown, Failure = RequestFailed) => {
    const message = messageOf(error);
    const tellsTheToken = sessionToken !== '' && message.includes(sessionToken);
    endNow(new Failure(tellsTheToken ? 'a request to ve-zevoda failed' : message));
  };

  try {
    const { http, https } = agentsOfTheirOwn(connectionMade);
    const url = addressOf(address);
    const options = {
      method,
      headers: {
        [TUS_RESUMABLE]: TUS_VERSION,
        Authorization: bearer(sessionToken),
        ...headers,
      },
    };
    startTheConnectLimit();
    request =
      url.protocol === 'https:'
        ? requestByHttps(url, { ...options, agent: https })
        : requestByHttp(url, { ...options, agent: http });
  } catch (error) {
    failed(error);
    return { answered, cut() {} };
  }

  let bodyIsWhole = false;
  async function writeToTheEnd(begun: ClientRequest): Promise<void> {
    try {
      await writeTheBody?.(begun, () => !settled);
      bodyIsWhole = true;
      if (!settled) begun.end();
    } catch (error) {
      endNow(error as Error);
    }
  }
  request.on('socket', readBeforeAFailedWriteIsTold);
  request.on('error', (error) => failed(error, wasReached ? RequestFailed : FellSilent));
  request.on('close', () => {
    settle(new RequestFailed('the connection to ve-zevoda closed with no answer'));
  });
  request.on('response', (response) => {
    answer = answerIn(response);
    if (!bodyIsWhole) {
      endNow(null);
      return;
    }
    response.on('end', () => settle(null)).on('error', () => settle(null));
    response.resume();
    // Nobody needs the answer's body, and it may never end.
    response.on(
      'close',
      timers.after(readTimeoutMilliseconds, () => endNow(null)),
    );
  });
  void writeToTheEnd(request);
  return { answered, cut: () => endNow(new Stopped()) };
}

function addressOf(address: string): URL {
  const url = URL.parse(address);
  if (url?.protocol === 'https:' || url?.protocol === 'http:') return url;
  throw new Error('not an address a request can be made to');
}

function bearer(sessionToken: string): string {
  const value = `Bearer ${sessionToken}`;
  try {
    validateHeaderValue('Authorization', value);
  } catch {
    throw new Error('the session token cannot be sent as a header');
  }
  return value;
}

function answerIn(response: IncomingMessage): TusAnswer {
  const offset = response.headers['upload-offset'];
  return {
    status: response.statusCode ?? 0,
    offset: typeof offset === 'string' && AN_OFFSET.test(offset) ? Number(offset) : NOT_SAID,
    location: response.headers.location ?? null,
  };
}

/**
 * ve-zevoda may refuse an upload part way and close. Our next write then fails, and the platform
 * drops the connection for it with the refusal arrived and unread. So a connection is told of a
 * failed write only after the next look at what has come in.
 */
function readBeforeAFailedWriteIsTold(connection: Duplex): void {
  type Told = (error?: Error | null) => void;
  const late = (told: Told) => (error?: Error | null) => {
    if (error) setImmediate(() => setImmediate(told, error));
    else told();
  };
  /* oxlint-disable no-underscore-dangle -- the platform names so what may be replaced in a stream */
  const write = connection._write.bind(connection);
  const writeSeveral = connection._writev?.bind(connection);
  connection._write = (chunk, encoding, told) => write(chunk, encoding, late(told));
  if (writeSeveral) connection._writev = (chunks, told) => writeSeveral(chunks, late(told));
}
