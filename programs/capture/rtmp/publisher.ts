/**
 * One attempt to publish over real connections. The session in `publishSession.ts` decides; here
 * are its sockets, opened directly or through the council's proxy, and its three time limits.
 */
import { randomBytes } from 'node:crypto';
import { connect, type LookupFunction, type Socket } from 'node:net';
import { connect as connectInsideTls, TLSSocket } from 'node:tls';
import { messageOf } from '../../shared/errors.ts';
import type { PublishAddress, PublishCredential } from '../../../protocol/captureProtocol.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import {
  goesStraight,
  wayInWords,
  type Way,
  type WaysToAHost,
} from '../../shared/ways/proxyAnswer.ts';
import { lastAddressFirst, learnTheAddress, theAddressWasOfNoUse } from './lastAddresses.ts';
import { learnTheWay } from '../../shared/ways/lastWays.ts';
import { openByTheWays } from '../../shared/ways/proxyWays.ts';
import { alwaysVerified } from '../../shared/ways/trustedAuthorities.ts';
import { joinWritesTo, type JoinedWrites } from './joinedWrites.ts';
import {
  CLOSE_IN_ORDER_MILLISECONDS,
  DEFAULT_ACKNOWLEDGEMENT_WINDOW_BYTES,
  DEFAULT_ANSWER_DUE_MILLISECONDS,
  DEFAULT_STOP_ANSWER_MILLISECONDS,
  DEFAULT_STOP_DRAIN_MILLISECONDS,
  type PublisherOptions,
} from './publisherOptions.ts';
import type { Publisher, PublisherListener } from './publishing.ts';
import { createPublishSession, type PublishDeadline } from './publishSession.ts';

export function createPublisher(
  address: PublishAddress,
  credential: PublishCredential | null,
  listener: PublisherListener,
  options: PublisherOptions & { timers?: Timers; lookUp?: LookupFunction } = {},
): Publisher {
  const { host, port, insideTls } = address;
  const { ways, authorities, timers = realTimers } = options;
  const lookup = lastAddressFirst(options.lookUp);
  const deadlineMilliseconds: Record<PublishDeadline, number> = {
    answer: options.answerDueMilliseconds ?? DEFAULT_ANSWER_DUE_MILLISECONDS,
    stopDrain: options.stopDrainMilliseconds ?? DEFAULT_STOP_DRAIN_MILLISECONDS,
    stopAnswer: options.stopAnswerMilliseconds ?? DEFAULT_STOP_ANSWER_MILLISECONDS,
  };
  const deadlines = new Map<PublishDeadline, () => void>();
  /** The present connection. What earlier ones still do is ignored. */
  let inUse: Socket | null = null;
  let writes: JoinedWrites | null = null;
  /**
   * A connection that had bytes unwritten when the session asked. The session is told once it is
   * clear.
   */
  let busy: Socket | null = null;
  /** Set while a way is being opened, with the connection that this has made so far. */
  let opening: { connection: Socket | null } | null = null;
  /**
   * The way that worked for this attempt's first connection. The others use it too, as there is no
   * time to try the rest each time.
   */
  let wayOfTheAttempt: Way | null = null;

  const session = createPublishSession(
    {
      address,
      credential,
      acknowledgementWindowBytes:
        options.acknowledgementWindowBytes ?? DEFAULT_ACKNOWLEDGEMENT_WINDOW_BYTES,
      firstFrameMilliseconds: options.firstFrameMilliseconds ?? 0,
      randomBytes,
      video: options.video,
    },
    {
      ...listener,
      ended(ending) {
        if (ending.how === 'notReached' || ending.how === 'refused') theAddressWasOfNoUse(host);
        listener.ended(ending);
      },
      openConnection() {
        closeConnection('atOnce');
        if (insideTls && ways && !goesStraight(ways)) {
          void connectByTheWays(
            wayOfTheAttempt === null ? ways : { ways: [wayOfTheAttempt], leftOut: [] },
          );
          return;
        }
        try {
          use(insideTls ? startTls({ port }) : connect({ host, port, lookup }), null);
        } catch (error) {
          session.connectionFailed(messageOf(error));
        }
      },
      closeConnection,
      write(bytes) {
        if (inUse) writes?.write(bytes);
      },
      nothingOfOursIsUnwritten,
      startDeadline(name) {
        const cancel = timers.after(deadlineMilliseconds[name], () => {
          deadlines.delete(name);
          session.deadlinePassed(name);
        });
        deadlines.set(name, cancel);
      },
      cancelDeadline(name) {
        deadlines.get(name)?.();
        deadlines.delete(name);
      },
    },
  );

  async function connectByTheWays(ways: WaysToAHost): Promise<void> {
    const thisOpening: typeof opening = { connection: null };
    opening = thisOpening;
    try {
      const { connection, way } = await openByTheWays(ways, host, port, {
        lookup,
        connectionMade: (made) => (thisOpening.connection = made),
        cancelled: () => opening !== thisOpening,
        waysOpenWithinMilliseconds: deadlineMilliseconds.answer,
      });
      const insideTheWay = startTls({ socket: connection });
      learnTheWay(insideTheWay, host, port, way);
      use(insideTheWay, way);
      opening = null;
    } catch (error) {
      if (opening !== thisOpening) return;
      closeConnection('atOnce');
      session.connectionFailed(messageOf(error));
    }
  }

  function startTls(over: { port: number } | { socket: Socket }): TLSSocket {
    return connectInsideTls({
      ...over,
      ...alwaysVerified(host),
      lookup,
      ...(authorities && { ca: authorities }),
    });
  }

  function use(connection: Socket, way: Way | null): void {
    inUse = connection;
    writes = joinWritesTo(connection);
    let hasOpened = false;
    let lastError: string | null = null;
    connection.once(insideTls ? 'secureConnect' : 'connect', () => {
      if (connection !== inUse) return;
      const reason = insideTls ? whyNotBelieved(connection) : null;
      if (reason !== null) {
        session.certificateNotBelieved(reason);
        return;
      }
      hasOpened = true;
      wayOfTheAttempt = way;
      if (way?.kind !== 'proxy') learnTheAddress(connection, host);
      // Each frame leaves the moment it is written, however small it is.
      connection.setNoDelay(true);
      const words = [`${host}:${port}`, tlsInWords(connection), ...(way ? [wayInWords(way)] : [])];
      session.connectionOpened(words.join(', '));
    });
    connection.on('data', (bytes) => {
      if (connection === inUse) session.bytesReceived(bytes);
    });
    // Every error is followed by a close, which tells of it.
    connection.on('error', (error) => (lastError = messageOf(error)));
    connection.once('close', () => {
      if (connection !== inUse) return;
      inUse = null;
      if (hasOpened) session.connectionClosed(lastError);
      else session.connectionFailed(lastError);
    });
  }

  function closeConnection(how: 'inOrder' | 'atOnce'): void {
    opening?.connection?.destroy();
    opening = null;
    const connection = inUse;
    inUse = null;
    if (how === 'atOnce') {
      connection?.destroy();
    } else if (connection) {
      connection.end();
      connection.once(
        'close',
        timers.after(CLOSE_IN_ORDER_MILLISECONDS, () => connection.destroy()),
      );
    }
  }

  function nothingOfOursIsUnwritten(): boolean {
    if (inUse === null || inUse.destroyed) return false;
    if (writes?.isClear()) return true;
    tellOnceClear(inUse);
    return false;
  }

  /**
   * An empty write is done once all before it is. Callbacks on every write would cost a turn of the
   * event loop for each frame, when hardly any ever waits.
   */
  function tellOnceClear(connection: Socket): void {
    if (busy === connection) return;
    busy = connection;
    connection.write('', (error) => {
      busy = null;
      if (!error && connection === inUse && nothingOfOursIsUnwritten()) session.socketIsClear();
    });
  }

  return session;
}

function whyNotBelieved(connection: Socket): string | null {
  if (!(connection instanceof TLSSocket)) return 'the connection is not inside TLS';
  return connection.authorized ? null : messageOf(connection.authorizationError);
}

function tlsInWords(connection: Socket): string {
  if (!(connection instanceof TLSSocket)) return 'no TLS';
  return connection.getProtocol() ?? 'TLS of an unknown version';
}
