/**
 * An HTTP server on this computer whose every route can be scripted: what it answers, and how badly
 * the answer travels. The other routes answer as the server was made to. Pages of any origin may
 * ask it, as they may ask the real servers.
 */
import {
  type IncomingMessage,
  type RequestListener,
  type Server,
  type ServerResponse,
  createServer,
} from 'node:http';
import { createServer as createTlsServer } from 'node:https';
import { createReadStream } from 'node:fs';
import { createServer as createNetServer, type Server as NetServer, type Socket } from 'node:net';
import { type Duplex, Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { type KeptPort, THIS_COMPUTER, listenOnThisComputer } from './listen.ts';

export type ScriptedServer = {
  readonly port: number;
  /** The address has no "/" at its end. */
  readonly address: string;
  /** The address without TLS, for a server that speaks both; else the same as `address`. */
  readonly plainAddress: string;
  /**
   * Every request so far, the oldest first, without those that browsers send ahead to ask for
   * leave.
   */
  readonly asked: readonly Asked[];
  /**
   * Scripts a route from now on. The latest script that fits a request counts; null takes a route's
   * script away.
   */
  script(route: Route, script: Script | null): void;
  close(): Promise<void>;
};

/** A method and a path. Each piece that begins with ":" fits anything: `GET /info/ctrl/:council`. */
export type Route =
  `${'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE' | 'OPTIONS' | 'HEAD'} /${string}`;

export type Asked = {
  readonly method: string;
  /** The path with its query, as it was asked. */
  readonly path: string;
  readonly headers: Readonly<Record<string, string | string[] | undefined>>;
  /** The session token, or null when none was sent. */
  readonly token: string | null;
  /** A JSON body's value or a form's fields, else null. */
  readonly body: unknown;
  /** When it was asked, by the monotonic clock. */
  readonly atMilliseconds: number;
  /** The connection it came on, counted from 1. */
  readonly connection: number;
};

export type Answer = {
  /** 200 when none is given. */
  status?: number;
  headers?: Record<string, string>;
  /** Text and bytes are sent as they are, anything else as JSON. */
  body?: unknown;
  /** Sent in place of a body: a file's bytes, up to but not including `to`. */
  file?: FilePiece;
};

export type FilePiece = { path: string; from: number; to: number };

/** `named` holds the piece of the path for each ":" of the route. */
export type Answerer = (
  asked: Asked,
  named: Readonly<Record<string, string>>,
) => Answer | Promise<Answer>;

/** What a script leaves out stays as it was: a true answer can travel badly, and a false one well. */
export type Script = { answer?: Answer | Answerer; delivery?: Delivery };

export type Delivery = 'silent' | { head?: Pace; body?: Pace; cutAfterBodyBytes?: number };

/** How the head or the body of an answer is sent: after a wait, and then whole or in pieces. */
export type Pace = { afterMilliseconds?: number; pieceBytes?: number; everyMilliseconds?: number };

export type ScriptedServerOptions = {
  port?: number | KeptPort;
  /** With a certificate, in PEM, the server speaks HTTPS. */
  certificate?: { key: string; certificate: string };
  /** With a certificate: takes plain HTTP at the same port, for browsers that don't believe it. */
  plainToo?: boolean;
  routes?: Partial<Record<Route, Answerer>>;
  /** Takes the connections that ask to be a WebSocket's. */
  upgrade?: (request: IncomingMessage, connection: Duplex, head: Buffer) => void;
};

const NOT_FOUND: Answer = { status: 404, body: 'no such route' };

/** Browsers ask for these headers before they let a page send a token or JSON, or read an answer. */
const MAY_ASK = {
  'access-control-allow-methods': 'GET, POST, PUT, PATCH',
  'access-control-allow-headers': 'Authorization, Content-Type',
  'access-control-max-age': '600',
};
const MAY_READ = { 'access-control-allow-origin': '*' };

export async function startScriptedServer(
  options: ScriptedServerOptions = {},
): Promise<ScriptedServer> {
  const { certificate, routes = {} } = options;
  const asked: Asked[] = [];
  const scripts = new Map<string, Script>();
  const connections = new Map<Socket, number>();
  let connectionsMade = 0;

  async function take(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.headers['access-control-request-method'] !== undefined) {
      response.writeHead(204, { ...MAY_READ, ...MAY_ASK }).end();
      return;
    }
    const now = await readTheRequest(request, connections.get(request.socket) ?? 0);
    asked.push(now);
    const scripted = firstThatFits([...scripts].toReversed(), now);
    const { answer, delivery } = scripted?.found ?? {};
    const own = answer === undefined ? firstThatFits(Object.entries(routes), now) : null;
    const answerer = answer ?? own?.found ?? NOT_FOUND;
    const named = (own ?? scripted)?.named ?? {};
    const given = typeof answerer === 'function' ? await answerer(now, named) : answerer;
    await deliver(given, delivery, response);
  }

  const listener: RequestListener = (request, response) => {
    // This fails only when the connection is gone, and nobody is left to be told.
    take(request, response).catch(() => request.socket.destroy());
  };
  const count = (connection: Socket) => {
    connectionsMade += 1;
    connections.set(connection, connectionsMade);
    connection.on('close', () => connections.delete(connection));
  };
  const plain = createServer(listener).on('connection', count);
  const server = certificate
    ? createTlsServer({ key: certificate.key, cert: certificate.certificate }, listener)
    : plain;
  if (certificate) server.on('secureConnection', count);
  if (options.upgrade)
    for (const one of new Set([plain, server])) one.on('upgrade', options.upgrade);
  const door = certificate && options.plainToo ? createDoor(plain, server) : server;
  /** Holds connections without a request too: a browser opens some in advance. */
  const lines = new Set<Socket>();
  door.on('connection', (line: Socket) => {
    lines.add(line);
    line.on('close', () => lines.delete(line));
  });
  const port = await listenOnThisComputer(door, options.port ?? 0);
  const host = `${THIS_COMPUTER}:${port}`;

  return {
    port,
    address: `${certificate ? 'https' : 'http'}://${host}`,
    plainAddress: `${door === server && certificate ? 'https' : 'http'}://${host}`,
    asked,
    script(route, script) {
      scripts.delete(route);
      if (script) scripts.set(route, script);
    },
    async close() {
      const closed = new Promise((resolve) => door.close(resolve));
      for (const line of lines) line.destroy();
      await closed;
    },
  };
}

/** A TLS connection begins with this byte. */
const TLS_HANDSHAKE = 22;

function createDoor(plain: Server, secure: Server): NetServer {
  return createNetServer((connection) => {
    connection.once('error', () => connection.destroy());
    connection.once('data', (first: Buffer) => {
      connection.pause();
      connection.unshift(first);
      if (first[0] === TLS_HANDSHAKE) {
        secure.emit('connection', connection);
        return;
      }
      plain.emit('connection', connection);
      // The HTTP server reads from the system, past the stream. Resuming hands it what was put
      // back.
      process.nextTick(() => connection.resume());
    });
  });
}

type Named = Record<string, string>;

async function readTheRequest(request: IncomingMessage, connection: number): Promise<Asked> {
  const pieces: Buffer[] = [];
  for await (const piece of request) pieces.push(piece as Buffer);
  const body = Buffer.concat(pieces).toString();
  const { method = '', url: path = '', headers } = request;
  return {
    method,
    path,
    headers,
    token: /^Bearer (.*)$/.exec(headers.authorization ?? '')?.[1] ?? null,
    body: readTheBody(body, headers['content-type']),
    atMilliseconds: performance.now(),
    connection,
  };
}

function readTheBody(body: string, type = ''): unknown {
  if (body === '') return null;
  if (type.startsWith('application/json')) return JSON.parse(body);
  if (!type.startsWith('application/x-www-form-urlencoded')) return null;
  return Object.fromEntries(new URLSearchParams(body));
}

function firstThatFits<What>(
  byRoute: [string, What][],
  asked: Asked,
): { found: What; named: Named } | null {
  for (const [route, found] of byRoute) {
    const named = namedBy(route, asked);
    if (named) return { found, named };
  }
  return null;
}

/**
 * Gives the piece of the path for each ":" of a route, or null when the request is not for that
 * route.
 */
function namedBy(route: string, { method, path }: Asked): Named | null {
  const wanted = route.split(/[ /]/);
  const given = `${method} ${path.split('?')[0]}`.split(/[ /]/);
  if (wanted.length !== given.length) return null;
  const named: Named = {};
  for (const [at, piece] of wanted.entries()) {
    if (piece.startsWith(':')) named[piece.slice(1)] = decodeURIComponent(given[at] ?? '');
    else if (piece !== given[at]) return null;
  }
  return named;
}

async function deliver(
  answer: Answer,
  delivery: Delivery | undefined,
  response: ServerResponse,
): Promise<void> {
  if (delivery === 'silent') return;
  const { status = 200, file } = answer;
  const { type, bytes } = file ? { type: '', bytes: Buffer.alloc(0) } : asBytes(answer.body);
  const headers: Record<string, string> = {
    ...(status !== 204 && {
      ...(type !== '' && { 'content-type': type }),
      'content-length': String(file ? file.to - file.from : bytes.length),
    }),
    ...MAY_READ,
    ...answer.headers,
  };
  if (!delivery) {
    response.writeHead(status, headers);
    if (file) await pipeline(contentOf(file), response);
    else response.end(status === 204 ? undefined : bytes);
    return;
  }

  // Node.js sends a head in one piece, so an answer that is sent slowly is written by hand.
  const { socket } = response;
  if (!socket) return;
  const body = file ? Buffer.concat(await contentOf(file).toArray()) : bytes;
  const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`);
  const head = `HTTP/1.1 ${status} Answer\r\n${lines.join('')}connection: close\r\n\r\n`;
  await sendAtItsPace(socket, Buffer.from(head), delivery.head);
  await sendAtItsPace(socket, body.subarray(0, delivery.cutAfterBodyBytes), delivery.body);
  socket.end();
}

function asBytes(body: unknown): { type: string; bytes: Buffer } {
  if (body instanceof Uint8Array) {
    return { type: 'application/octet-stream', bytes: Buffer.from(body) };
  }
  if (typeof body === 'string') return { type: 'text/plain', bytes: Buffer.from(body) };
  return { type: 'application/json', bytes: Buffer.from(JSON.stringify(body ?? {})) };
}

function contentOf({ path, from, to }: FilePiece): Readable {
  return to > from ? createReadStream(path, { start: from, end: to - 1 }) : Readable.from([]);
}

async function sendAtItsPace(socket: Socket, bytes: Buffer, pace: Pace = {}): Promise<void> {
  const { afterMilliseconds = 0, pieceBytes = bytes.length, everyMilliseconds = 0 } = pace;
  if (afterMilliseconds > 0) await sleep(afterMilliseconds);
  for (let at = 0; at < bytes.length && !socket.destroyed; at += pieceBytes) {
    if (at > 0) await sleep(everyMilliseconds);
    socket.write(bytes.subarray(at, at + pieceBytes));
  }
}
