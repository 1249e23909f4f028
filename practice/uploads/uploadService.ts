/**
 * A small ve-zevoda on this computer: resumable uploads kept in a folder, each for the person who
 * began it and each held to the SHA-256 that it was announced with. For the answers that it would
 * not give by itself, and for letting a sender down, it can be told what to do with the next request.
 */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createTlsServer } from 'node:https';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { FileStore } from '@tus/file-store';
import { Server, type Upload } from '@tus/server';
import type { OwnCertificate } from '../http/certificate.ts';
import { type KeptPort, THIS_COMPUTER, listenOnThisComputer } from '../http/listen.ts';

export type UploadServiceOptions = {
  /** Keeps the uploads, also when the service is started again. */
  folder: string;
  port?: number | KeptPort;
  /** With a certificate the service speaks HTTPS. */
  certificate?: OwnCertificate;
  /** Who is signed in with a session token, or null. By default any token is person 1's. */
  personOf?: (sessionToken: string) => number | null;
  /** Called with each upload that has come whole. */
  arrived?: (upload: KeptUpload) => void;
};

export type UploadService = {
  /** The address that the application is given. */
  address: string;
  /** Every request so far, the first first. */
  requests: RequestSeen[];
  /**
   * Says what to do with the next request of this kind. Told several times, it is for as many
   * requests.
   */
  doNext(request: RequestKind, conduct: Conduct): void;
  /** While true, an upload that is whole is answered as one being passed on. */
  passingOn: boolean;
  uploads(): Promise<KeptUpload[]>;
  /** Cuts what is under way. */
  stop(): Promise<void>;
};

export type RequestKind = 'create' | 'ask' | 'send' | 'other';

export type RequestSeen = {
  kind: RequestKind;
  path: string;
  /** Where a send's bytes begin. */
  offset: number | null;
  /** Null until it is answered, and for one that never is. */
  status: number | null;
};

export type Conduct =
  | AnswerAsTold
  /** Behaves as always, when only a later request is to fare badly. */
  | 'asEver'
  /** Keeps the bytes that come, and resets the connection after so many. */
  | { dropAfterBytes: number }
  /** Takes nothing and answers nothing. */
  | 'stall';

/**
 * Answered once `afterBytes` of the body have come, and the connection is then reset; or after the
 * whole body.
 */
export type AnswerAsTold = {
  answer: number;
  headers?: Record<string, string>;
  afterBytes?: number;
};

export type KeptUpload = {
  path: string;
  bytes: number;
  /** The metadata as the sender announced it, and the `person` who sent it. */
  metadata: Record<string, string | null>;
};

const FILES = '/files';
const KINDS: Record<string, RequestKind> = { POST: 'create', HEAD: 'ask', PATCH: 'send' };

const SESSION_ENDED = { status_code: 401, body: 'signed out' };
const GONE = { status_code: 404, body: 'no such upload' };
const BEING_PASSED_ON = { status_code: 423, body: 'being passed on' };
const WRONG_SHA256 = { status_code: 460, body: 'not the bytes that were announced' };

export async function startUploadService({
  folder,
  port = 0,
  certificate,
  personOf = () => 1,
  arrived = () => {},
}: UploadServiceOptions): Promise<UploadService> {
  const scheme = certificate ? 'https' : 'http';
  const store = new FileStore({ directory: folder });
  const toDo: { kind: RequestKind; conduct: Conduct }[] = [];
  const requests: RequestSeen[] = [];

  const personAsking = (request: { headers: Headers }): string => {
    const token = request.headers.get('authorization')?.replace(/^Bearer /, '');
    const person = token === undefined ? null : personOf(token);
    if (person === null) throw SESSION_ENDED;
    return String(person);
  };

  const asKept = ({ id, offset, metadata }: Upload): KeptUpload => ({
    path: join(folder, id),
    bytes: offset,
    metadata: metadata ?? {},
  });

  const tus = new Server({
    path: FILES,
    datastore: store,
    // Left to itself, the library gives every upload an address over HTTP.
    generateUrl: (_request, { host, path, id }) => `${scheme}://${host}${path}/${id}`,
    async onUploadCreate(request, { metadata }) {
      return { metadata: { ...metadata, person: personAsking(request) } };
    },
    async onIncomingRequest(request, id) {
      const person = personAsking(request);
      if (request.method === 'POST') return;
      const upload = await store.getUpload(id);
      if (upload.metadata?.['person'] !== person) throw GONE;
      if (service.passingOn && upload.offset === upload.size) throw BEING_PASSED_ON;
    },
    async onUploadFinish(_request, upload) {
      if ((await sha256Of(upload)) !== upload.metadata?.['sha256']) {
        await store.remove(upload.id);
        throw WRONG_SHA256;
      }
      if (service.passingOn) throw BEING_PASSED_ON;
      arrived(asKept(upload));
      return {};
    },
  });

  const take = (request: IncomingMessage, answer: ServerResponse): void => {
    const kind = KINDS[request.method ?? ''] ?? 'other';
    const offset = request.headers['upload-offset'];
    const seen: RequestSeen = {
      kind,
      path: request.url ?? '',
      offset: offset === undefined ? null : Number(offset),
      status: null,
    };
    requests.push(seen);
    answer.on('finish', () => (seen.status = answer.statusCode));
    const next = toDo.findIndex((one) => one.kind === kind);
    const told = next === -1 ? 'asEver' : toDo.splice(next, 1)[0]?.conduct;
    const conduct = told === 'asEver' ? null : told;
    if (conduct === 'stall') return;
    if (conduct && 'answer' in conduct) {
      answerAsTold(request, answer, conduct);
      return;
    }
    if (conduct) dropAfter(request, conduct.dropAfterBytes);
    void tus.handle(request, answer);
  };
  const server = certificate
    ? createTlsServer({ key: certificate.key, cert: certificate.certificate }, take)
    : createServer(take);
  const portTaken = await listenOnThisComputer(server, port);

  const service: UploadService = {
    address: `${scheme}://${THIS_COMPUTER}:${portTaken}`,
    requests,
    passingOn: false,
    doNext: (kind, conduct) => void toDo.push({ kind, conduct }),
    async uploads() {
      const ids = (await store.configstore.list?.()) ?? [];
      const kept = await Promise.all(ids.map((id) => store.getUpload(id)));
      return kept.map(asKept);
    },
    async stop() {
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await closed;
    },
  };
  return service;
}

function answerAsTold(
  request: IncomingMessage,
  answer: ServerResponse,
  { answer: status, headers = {}, afterBytes = Infinity }: AnswerAsTold,
): void {
  const { socket } = request;
  let bytes = 0;
  const giveIt = () => {
    if (answer.headersSent) return;
    answer.writeHead(status, { 'Content-Length': 0, ...headers });
    answer.end(() => {
      if (!request.complete) socket.resetAndDestroy();
    });
  };
  request.on('data', (piece: Buffer) => {
    bytes += piece.length;
    if (bytes >= afterBytes) giveIt();
  });
  request.on('end', giveIt);
}

function dropAfter({ socket }: IncomingMessage, most: number): void {
  if (most === 0) socket.resetAndDestroy();
  let bytes = 0;
  socket.on('data', (piece: Buffer) => {
    bytes += piece.length;
    if (bytes >= most) socket.resetAndDestroy();
  });
}

async function sha256Of(upload: Upload): Promise<string> {
  const hash = createHash('sha256');
  if (upload.storage?.path) await pipeline(createReadStream(upload.storage.path), hash);
  return hash.digest('hex');
}
