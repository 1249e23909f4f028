/**
 * A small streaming server that takes live sound over RTMP or RTMPS and keeps it. It checks what
 * publishers send more strictly than real servers do, and can be told to let them down.
 */
import { join } from 'node:path';
import { type Socket, createServer } from 'node:net';
import { createServer as createTlsServer } from 'node:tls';
import { listenOnThisComputer } from '../http/listen.ts';
import { createAacFile } from './aacFile.ts';
import { createCredentialExchange } from './credentialExchange.ts';
import { type PublishInHand, createPublisherConnection } from './publisherConnection.ts';
import type {
  Conduct,
  PublishedStream,
  StreamingServer,
  StreamingServerOptions,
} from './streaming.ts';

/**
 * Resolves once the server listens. `published` and `faults` are given out as the very arrays that
 * the connections go on filling, so a caller sees them grow.
 */
export async function startStreamingServer(
  options: StreamingServerOptions = {},
): Promise<StreamingServer> {
  // One exchange serves all connections: a challenge is given on one that is then closed, and
  // answered on another, so the salts have to outlive both.
  const judgeTheCredential = createCredentialExchange(options.credential ?? null);
  const published: PublishedStream[] = [];
  const faults: string[] = [];
  const conducts = new Map<string, Conduct>();
  let conductOfAll = options.conduct ?? 'serve';
  let connections = 0;
  /** Each open connection, with the function that makes it follow a change of conduct. */
  const open = new Map<Socket, () => void>();

  // A stream's own conduct wins over the general one and stays until it is set again: after
  // `behave('refuse', 'a')`, a plain `behave('serve')` leaves "a" refused.
  const conduct = (streamName: string | null): Conduct =>
    conducts.get(streamName ?? '') ?? conductOfAll;

  function take(socket: Socket): void {
    connections += 1;
    let publish: PublishInHand | null = null;

    // Runs when the connection opens, after each piece of data and at every `behave`. Resuming in
    // the last branch is what undoes an earlier `stopReading`.
    const keepToTheConduct = (): void => {
      const now = conduct(publish?.streamName ?? null);
      if (now === 'drop') socket.destroy();
      else if (now === 'stopReading') socket.pause();
      else socket.resume();
    };
    const takeBytes = createPublisherConnection({
      write: (bytes) => void socket.write(bytes),
      // `end` sends what is already written before it closes, so the refusal of a connect still
      // reaches the publisher.
      close: () => void socket.end(),
      conduct,
      judgeTheCredential,
      publishBegan(application, streamName, user) {
        publish = keepThePublish(application, streamName, user);
        return publish;
      },
    });

    open.set(socket, keepToTheConduct);
    socket.on('data', (bytes) => {
      try {
        takeBytes(bytes);
        // The bytes just taken may have begun a publish, and that stream may have a conduct of its
        // own.
        keepToTheConduct();
      } catch (error) {
        faults.push(error instanceof Error ? error.message : String(error));
        socket.destroy();
      }
    });
    // A publisher that breaks off is everyday life here, and "close" follows.
    socket.on('error', () => {});
    socket.on('close', () => {
      open.delete(socket);
      publish?.ended('cut');
    });
    keepToTheConduct();
  }

  function keepThePublish(
    application: string,
    streamName: string,
    user: string | null,
  ): PublishInHand {
    // Encoding turns "/" into "%2F", so the name cannot lead into another folder, and the number
    // keeps publishes of one name apart: "a/b" as the third publish gives "a%2Fb-3.aac". It has to
    // be worked out before the push below.
    const path = options.folder
      ? join(options.folder, `${encodeURIComponent(streamName)}-${published.length + 1}.aac`)
      : null;
    const file = path === null ? null : createAacFile(path);
    const stream: PublishedStream = {
      application,
      streamName,
      user,
      metadata: null,
      soundConfig: null,
      frames: [],
      pictures: [],
      ended: null,
      file: path,
    };
    published.push(stream);
    return {
      streamName,
      metadata: (metadata) => void (stream.metadata = metadata),
      soundConfig(config) {
        stream.soundConfig = config;
        file?.soundConfig(config);
      },
      sound(frame) {
        stream.frames.push(frame);
        file?.frame(frame.body);
      },
      picture: (picture) => void stream.pictures.push(picture),
      ended(how) {
        // The first ending stands. After a proper stop the socket still closes and reports `cut`,
        // which must neither replace `stopped` nor close the file again.
        if (stream.ended !== null) return;
        stream.ended = how;
        file?.close();
      },
    };
  }

  // With TLS, `take` runs only after the TLS handshake, so a connection that fails there is not
  // counted.
  const server = options.certificate
    ? createTlsServer({ key: options.certificate.key, cert: options.certificate.certificate }, take)
    : createServer(take);
  // Includes connections that are still in their TLS handshake, which would hold up the close.
  const sockets = new Set<Socket>();
  // With TLS this is the raw socket beneath the one that `take` gets, so `sockets` and `open` hold
  // different objects.
  server.on('connection', (socket: Socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
  });
  const port = await listenOnThisComputer(server, options.port ?? 0);

  return {
    port,
    published,
    faults,
    connections: () => connections,
    behave(conduct, streamName) {
      if (streamName === undefined) conductOfAll = conduct;
      else conducts.set(streamName, conduct);
      // Every open connection works out its conduct anew, so those that the change does not
      // concern simply stay as they were.
      for (const keepToTheConduct of open.values()) keepToTheConduct();
    },
    async close() {
      // Closing comes first so that no new connection slips in, but its callback waits for the
      // open ones. Awaiting it before they are destroyed would hang as long as a publisher stays.
      const closed = new Promise((resolve) => server.close(resolve));
      for (const socket of sockets) socket.destroy();
      await closed;
    },
  };
}
