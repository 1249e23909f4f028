/**
 * The finishing process's one client of ve-zevoda: the three requests of tus's resumable uploads,
 * one at a time. It decides nothing: an answer is given back whatever its status, and a failure
 * means that no answer came.
 */
import { open } from 'node:fs/promises';
import type { ClientRequest } from 'node:http';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import {
  beginRequest,
  RequestFailed,
  Stopped,
  type RequestInHand,
  type TusAnswer,
  type WireRequest,
  type WireTimings,
} from './wireRequest.ts';

export type TusWire = {
  create(filesAddress: string, sessionToken: string, file: RecordingFile): Promise<TusAnswer>;
  createLog(filesAddress: string, sessionToken: string, file: UploadedFile): Promise<TusAnswer>;
  /** How much of an upload has arrived. */
  ask(address: string, sessionToken: string): Promise<TusAnswer>;
  send(address: string, sessionToken: string, bytes: BytesToSend): Promise<TusAnswer>;
  /** Ends the request in hand and refuses every later one: a wire once cut stays cut. */
  cutNow(): void;
};

export type UploadedFile = { length: number; council: string; sha256: string };

/** `began` is when the recording's sound begins, by the calendar clock. */
export type RecordingFile = UploadedFile & { meetingId: number; began: number | null };

export type BytesToSend = {
  path: string;
  offset: number;
  count: number;
  /** Asked before each piece. */
  stopping: () => boolean;
  /** Told how many of these bytes have left so far. */
  written?: ((count: number) => void) | undefined;
};

/** A cut or a failure can lose no more than this. */
export const LARGEST_REQUEST_BYTES = 8 * 1024 * 1024;
const WRITTEN_AT_A_TIME_BYTES = 64 * 1024;
const CONNECT_TIMEOUT_MILLISECONDS = 15_000;
/**
 * Longer than the half minute that ve-zevoda can take to refuse, while it reads the rest of a
 * request.
 */
const READ_TIMEOUT_MILLISECONDS = 60_000;

const THE_WIRES_OWN_TIMINGS: WireTimings = {
  connectTimeoutMilliseconds: CONNECT_TIMEOUT_MILLISECONDS,
  readTimeoutMilliseconds: READ_TIMEOUT_MILLISECONDS,
};

const KIND_RECORDING = 'recording';
const KIND_LOG = 'log';

export function createUploadWire(
  timings: WireTimings = THE_WIRES_OWN_TIMINGS,
  timers: Timers = realTimers,
): TusWire {
  let isCut = false;
  let inHand: RequestInHand | null = null;

  async function make(request: WireRequest): Promise<TusAnswer> {
    if (isCut) throw new Stopped();
    inHand = beginRequest(request, timings, timers);
    return inHand.answered;
  }

  function makeACreate(
    address: string,
    sessionToken: string,
    length: number,
    metadata: [key: string, value: string][],
  ): Promise<TusAnswer> {
    const headers = {
      'Upload-Length': length,
      'Upload-Metadata': metadata
        .map(([key, value]) => `${key} ${Buffer.from(value).toString('base64')}`)
        .join(','),
      'Content-Length': 0,
    };
    return make({ method: 'POST', address, sessionToken, headers });
  }

  return {
    create: (filesAddress, sessionToken, { length, council, sha256, meetingId, began }) =>
      makeACreate(filesAddress, sessionToken, length, [
        ['council', council],
        ['meeting', String(meetingId)],
        ['kind', KIND_RECORDING],
        ['sha256', sha256],
        ...(began !== null && began > 0
          ? [['began', String(began)] satisfies [string, string]]
          : []),
      ]),

    createLog: (filesAddress, sessionToken, { length, council, sha256 }) =>
      makeACreate(filesAddress, sessionToken, length, [
        ['council', council],
        ['kind', KIND_LOG],
        ['sha256', sha256],
      ]),

    ask: (address, sessionToken) => make({ method: 'HEAD', address, sessionToken, headers: {} }),

    async send(address, sessionToken, bytes) {
      const { offset, count } = bytes;
      if (!Number.isInteger(count) || count < 1 || count > LARGEST_REQUEST_BYTES) {
        throw new RangeError(`a request carries 1 to ${LARGEST_REQUEST_BYTES} bytes, not ${count}`);
      }
      const headers = {
        'Upload-Offset': offset,
        'Content-Type': 'application/offset+octet-stream',
        'Content-Length': count,
      };
      const writeTheBody = (request: ClientRequest, moreIsWanted: () => boolean) =>
        writeBytes(bytes, request, moreIsWanted);
      return make({ method: 'PATCH', address, sessionToken, headers, writeTheBody });
    },

    cutNow() {
      isCut = true;
      inHand?.cut();
    },
  };
}

async function writeBytes(
  { path, offset, count, stopping, written }: BytesToSend,
  request: ClientRequest,
  moreIsWanted: () => boolean,
): Promise<void> {
  const file = await open(path, 'r');
  try {
    // One buffer serves all pieces: a new one for each takes a fifth of an upload's time, and 30
    // MiB.
    const piece = Buffer.allocUnsafe(Math.min(WRITTEN_AT_A_TIME_BYTES, count));
    let sent = 0;
    while (sent < count && moreIsWanted()) {
      if (stopping()) throw new Stopped();
      const wanted = Math.min(piece.length, count - sent);
      const { bytesRead } = await file.read(piece, 0, wanted, offset + sent);
      if (bytesRead === 0) throw new RequestFailed('the file is shorter than it was');
      if (!moreIsWanted()) return;
      await writeUntilItHasLeft(request, piece.subarray(0, bytesRead));
      sent += bytesRead;
      if (moreIsWanted()) written?.(sent);
    }
  } finally {
    await file.close();
  }
}

/**
 * Settles once the piece has left: until then the connection may still hold it, and it must not be
 * written over.
 */
function writeUntilItHasLeft(request: ClientRequest, piece: Buffer): Promise<void> {
  return new Promise((resolve) => {
    // A write that fails is followed by the close, and the failure has been told by then.
    request.once('close', resolve);
    request.write(piece, (error) => {
      if (error) return;
      request.off('close', resolve);
      resolve();
    });
  });
}
