/*
 * Runs the upload wire against servers on this machine: a practice upload service that keeps what
 * it is sent, and bare TCP, TLS and HTTP servers that refuse, stall, read late or never finish an
 * answer. The tests look at what a caller of the wire sees, an answer or a kind of failure, and in
 * places at what the server saw of the connection's end. Tests over TLS make their own certificate
 * a trusted one before the wire connects, and that setting belongs to the whole process. Limits
 * are measured in real time except where a test hands in timers that it moves by hand.
 */
import { once } from 'node:events';
import { readFileSync, truncateSync, writeFileSync } from 'node:fs';
import {
  createServer as createHttpServer,
  type IncomingMessage,
  type ServerResponse,
} from 'node:http';
import { createServer as createHttpsServer } from 'node:https';
import { createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { createServer as createTlsServer, setDefaultCACertificates } from 'node:tls';
import { expect, onTestFinished, test } from 'vitest';
import { startUploadService } from '../../../practice/uploads/uploadService.ts';
import { holdTheWays } from '../../shared/ways/waysHeld.ts';
import { certificateFor } from '../../../testing/servers/certificate.ts';
import { startConnectProxy } from '../../../testing/servers/connectProxy.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { portOf } from '../../../testing/servers/listening.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { until } from '../../../testing/until.ts';
import { createUploadWire, LARGEST_REQUEST_BYTES } from './uploadWire.ts';
import { FellSilent, RequestFailed, Stopped } from './wireRequest.ts';

/** Silence is measured by the platform; the test passes the other limit by hand. */
const SOON_SILENT = { connectTimeoutMilliseconds: 15_000, readTimeoutMilliseconds: 100 };
const SHA256 = '0'.repeat(64);
/**
 * Written by hand so that a bare socket can send it. The offset has ten digits, which the wire's
 * pattern of 1 to 18 digits takes, and it is read as the number 12.
 */
const ANSWER = 'HTTP/1.1 460 No\r\nUpload-Offset: 0000000012\r\nContent-Length: 0\r\n\r\n';

async function practiceUploads() {
  const service = await startUploadService({ folder: temporaryFolder() });
  onTestFinished(() => service.stop());
  return { service, files: `${service.address}/files/` };
}

/** The largest that one request carries, unless another size is given. */
function bytesToSend(count = LARGEST_REQUEST_BYTES) {
  const path = join(temporaryFolder(), 'file');
  // The five letters repeat through the file. As 65,536 leaves 1 when divided by 5, each full
  // piece begins one letter further on than the piece before it, so a piece that is overwritten by
  // the next shows when contents are compared.
  writeFileSync(path, Buffer.alloc(count, 'bytes'));
  return { path, offset: 0, count, stopping: () => false };
}

test('says what it sends as tus wants it, and gives back each answer', async () => {
  const { service, files } = await practiceUploads();
  const wire = createUploadWire();
  const file = { length: 100_000, council: 'northby', sha256: SHA256 };
  const log = await wire.createLog(files, 'token', file);
  const { status, location } = await wire.create(files, 'token', {
    ...file,
    meetingId: 7,
    began: 1_600_000_000_000,
  });
  expect(status).toBe(201);
  // The wire sends no person: the service adds that to what it keeps.
  const about = { council: 'northby', sha256: SHA256, person: '1' };
  expect((await service.uploads()).map(({ metadata }) => metadata)).toEqual(
    expect.arrayContaining([
      { ...about, kind: 'log' },
      { ...about, kind: 'recording', meeting: '7', began: '1600000000000' },
    ]),
  );
  const told: number[] = [];
  const bytes = { ...bytesToSend(70_000), written: (count: number) => void told.push(count) };
  expect(await wire.send(location ?? '', 'token', bytes)).toMatchObject({
    status: 204,
    offset: 70_000,
  });
  // The count is a running total, not the size of a piece: 65,536 bytes leave first, then the
  // other 4,464.
  expect(told).toEqual([65_536, 70_000]);
  expect(await wire.ask(location ?? '', 'token')).toMatchObject({ status: 200, offset: 70_000 });
  expect(await wire.ask(log.location ?? '', 'token')).toMatchObject({ status: 200, offset: 0 });
});

function refuse(connection: Socket): void {
  // A reset raises an error here, and an error that nobody listens for would end the test process.
  connection.on('error', () => {});
  // The connection is destroyed only after the answer is handed over, while the client is still
  // sending, so the client's next writes fail with the refusal perhaps not yet read.
  connection.once('data', () => connection.write(ANSWER, () => connection.destroy()));
}

test('a refusal part way wins over the reset that follows it, inside TLS too', async () => {
  const { certificate, key } = certificateFor();
  setDefaultCACertificates([certificate]);
  const plain = await portOf(createServer(refuse));
  const tls = await portOf(createTlsServer({ cert: certificate, key }, refuse));
  const wire = createUploadWire();
  const bytes = bytesToSend();
  for (const address of [`http://127.0.0.1:${plain}`, `https://127.0.0.1:${tls}`]) {
    // Whether the failed write or the refusal is noticed first varies from run to run, so one
    // success would prove little. The wire holds back the news of a failed write for two turns of
    // the event loop, and the answer is read meanwhile.
    for (let time = 0; time < 50; time += 1) {
      expect(await wire.send(address, 'token', bytes)).toMatchObject({ status: 460, offset: 12 });
    }
  }
});

test('a cut resets the connection at once, and the wire stays cut', async () => {
  const taken = Promise.withResolvers<Socket>();
  // The server reads nothing at first, so that bytes wait on both sides, which it must not get
  // after the cut.
  const port = await portOf(createServer({ pauseOnConnect: true }, taken.resolve));
  const wire = createUploadWire();
  let written = 0;
  const bytes = { ...bytesToSend(), written: (count: number) => void (written = count) };
  const sent = wire.send(`http://127.0.0.1:${port}`, 'token', bytes);
  // The count is told after a piece has left, so the cut falls part way through the body and not
  // before the connection is made.
  await until('bytes on their way', () => written > 0);
  wire.cutNow();
  await expect(sent).rejects.toThrow(Stopped);
  expect(written).toBeLessThan(LARGEST_REQUEST_BYTES);
  // Only now does the server read. A connection that was merely closed would deliver the waiting
  // bytes and then end; the error shows that it was reset.
  const [error] = await once((await taken.promise).resume(), 'error');
  expect(error).toMatchObject({ code: 'ECONNRESET' });
  await expect(wire.ask(`http://127.0.0.1:${port}`, 'token')).rejects.toThrow(Stopped);
});

test('the limits go with the connection of the way that opened', async () => {
  const { certificate } = certificateFor();
  setDefaultCACertificates([certificate]);
  const silent = await portOf(createServer());
  const stopped = await startConnectProxy();
  stopped.stop();
  // The first way leads to a proxy that has already stopped, so the request must go on to the
  // direct one. The read limit has to be set on that second connection.
  holdTheWays({ [`127.0.0.1:${silent}`]: `${stopped.answer}; DIRECT` });
  onTestFinished(() => holdTheWays(null));
  const address = `https://127.0.0.1:${silent}`;
  // The server accepts the connection but never answers the TLS greeting. The connect limit cannot
  // run out, as nobody moves the hand timers, so the failure must come from the socket's own 100
  // ms of silence.
  const asked = createUploadWire(SOON_SILENT, createHandTimers()).ask(address, 'token');
  await expect(asked).rejects.toThrow(new FellSilent('no byte came from ve-zevoda for 100 ms'));
});

test('an answer whose body never ends is taken all the same, and let go', async () => {
  const closed = Promise.withResolvers<void>();
  const endless = createHttpServer((request, response) => {
    response.writeHead(200, { 'Upload-Offset': '12' });
    // A piece every 5 ms keeps the connection from ever being silent for 100 ms, so the silence
    // limit cannot end this. The wire's separate limit on waiting for the end of an answer does.
    const timer = setInterval(() => void response.write('more'), 5);
    request.on('close', () => {
      clearInterval(timer);
      closed.resolve();
    });
  });
  const wire = createUploadWire(SOON_SILENT);
  const address = `http://127.0.0.1:${await portOf(endless)}`;
  const answer = await wire.send(address, 'token', bytesToSend(1));
  expect(answer).toMatchObject({ status: 200, offset: 12 });
  // Having the answer is not enough: the test also waits until the server sees the request close.
  await closed.promise;
});

test('bytes that leave slowly are no silence', async () => {
  const limits = { ...SOON_SILENT, readTimeoutMilliseconds: 1000 };
  const port = await portOf(
    createServer((connection) => {
      let bytes = 0;
      connection.on('data', (piece) => {
        bytes += piece.length;
        // A piece holds at most 65,536 bytes, so 61 pieces make 3,997,696 and a 62nd is needed.
        // The 61 pauses of 20 ms before it take at least 1,220 ms, longer than the read limit of
        // 1,000.
        if (bytes > 4_000_000) connection.end(ANSWER);
        connection.pause();
        setTimeout(() => connection.resume(), 20);
      });
    }),
  );
  const began = performance.now();
  const answer = await createUploadWire(limits).send(
    `http://127.0.0.1:${port}`,
    'token',
    bytesToSend(),
  );
  expect(answer.status).toBe(460);
  // Without this the test could pass on a transfer too quick to reach the limit.
  expect(performance.now() - began).toBeGreaterThan(limits.readTimeoutMilliseconds);
});

test('what is taken late is still what the file holds, inside TLS too', async () => {
  const { certificate, key } = certificateFor();
  setDefaultCACertificates([certificate]);
  const bytes = bytesToSend();
  const file = readFileSync(bytes.path);
  const takeLate = (request: IncomingMessage, answer: ServerResponse) => {
    const pieces: Buffer[] = [];
    request.on('end', () => {
      answer.writeHead(file.equals(Buffer.concat(pieces)) ? 204 : 460).end();
    });
    // While nothing is read, pieces wait on the client's side. The wire uses one buffer for all of
    // them, so refilling it before a piece has left would change the bytes that arrive here.
    setTimeout(() => request.on('data', (piece: Buffer) => pieces.push(piece)), 50);
  };
  const plain = await portOf(createHttpServer(takeLate));
  const tls = await portOf(createHttpsServer({ cert: certificate, key }, takeLate));
  for (const address of [`http://127.0.0.1:${plain}`, `https://127.0.0.1:${tls}`]) {
    expect(await createUploadWire().send(address, 'token', bytes)).toMatchObject({ status: 204 });
  }
});

function fails(asked: Promise<unknown>, message: string): Promise<void> {
  return expect(asked).rejects.toThrow(new RequestFailed(message));
}

test('what cannot be asked fails with a reason, and never with the token', async () => {
  const { service, files } = await practiceUploads();
  const wire = createUploadWire();
  await fails(wire.ask('/files/1', 'token'), 'not an address a request can be made to');
  await fails(wire.ask('ftp://127.0.0.1/', 'token'), 'not an address a request can be made to');
  await fails(wire.ask(files, 'a\nb'), 'the session token cannot be sent as a header');
  // The token is chosen to equal the host, which the platform's message about the refused
  // connection contains. The whole message is then replaced.
  await fails(wire.ask('http://127.0.0.1:1/', '127.0.0.1'), 'a request to ve-zevoda failed');
  for (const count of [0, 1.5, LARGEST_REQUEST_BYTES + 1]) {
    const sent = wire.send(files, 'token', { ...bytesToSend(1), count });
    await expect(sent).rejects.toThrow(`a request carries 1 to 8388608 bytes, not ${count}`);
  }
  // The bad token and the bad counts were aimed at this service, and must fail before anything is
  // sent.
  expect(service.requests).toEqual([]);

  const short = bytesToSend();
  // The count still promises 8 MiB. Reads give 65,536 bytes, then 34,464, then none, and the empty
  // read is the failure.
  truncateSync(short.path, 100_000);
  service.doNext('send', { answer: 204 });
  await fails(wire.send(`${files}1`, 'token', short), 'the file is shorter than it was');
  const missing = wire.send(`${files}1`, 'token', { ...short, path: '/nowhere' });
  // An error from opening the file comes through as it is, with its code, not as a failed request.
  await expect(missing).rejects.toMatchObject({ code: 'ENOENT' });
  service.doNext('send', 'stall');
  let pieces = 0;
  // Asked before each piece, this says no three times and yes the fourth, so the upload stops
  // after three pieces. The service stalls, as an answer would win over the stop.
  const stopping = () => (pieces += 1) > 3;
  const stopped = wire.send(`${files}1`, 'token', { ...bytesToSend(), stopping });
  await expect(stopped).rejects.toThrow(Stopped);
});
