/**
 * Sends one page's sound to the relay, which publishes a browser's broadcast and keeps a copy of
 * it.
 *
 * The sound comes in numbered chunks. Each stays in a queue until the relay says that it has it, so
 * a connection can be lost at any time and for any length. The next connection begins with the
 * relay's welcome, which says from which chunk to go on. Then the relay is told again whether the
 * meeting is live and paused, as it may have forgotten that.
 *
 *     connecting → welcomed → (lost) → connecting …   until it is over: refused, finished or closed
 */
import { type Timers, settledWithin } from '../../../tools/timers.ts';
import {
  type MessageFromTheRelay,
  type RelayHello,
  type RelayStatus,
  readRelayMessage,
  relayChunkFrame,
} from './relayMessages.ts';
import type { OpenRelaySocket, RelaySocket } from './relaySocket.ts';

export type RelayLink = {
  /** Fails with the word with which the relay refuses, or with RELAY_NO_ANSWER. */
  open(): Promise<void>;
  /**
   * Opens the link for a broadcast that an earlier page began. If nobody answers, this settles all
   * the same and the link goes on trying, as after a lost connection.
   */
  openAgain(): Promise<void>;
  isConnected(): boolean;
  send(sound: Uint8Array): void;
  goLive(): void;
  paused(isPaused: boolean): void;
  /**
   * Whether the relay can pause a broadcast. Assumed until a relay that is connected to again has
   * said.
   */
  takesPause(): boolean;
  /**
   * Sends what is left, and then the stop. Gives how many of this page's chunks the relay kept, or
   * null when it did not say. After a loss, the sound is nowhere but here, so for a meeting on air
   * this waits until the relay has it.
   */
  finish(): Promise<number | null>;
  close(): void;
  chunksNumbered(): number;
  /** The number of chunks that the relay has not yet said it has. */
  chunksWaiting(): number;
};

export type RelayListener = {
  connectedChanged(isConnected: boolean): void;
  status(status: RelayStatus): void;
  wowzaLink(state: Extract<MessageFromTheRelay, { type: 'link' }>['state']): void;
  refused(why: string): void;
};

export type RelayLinkParts = {
  address: string;
  hello: RelayHello;
  /** The token of the person now signed in. Null to go on with the one in `hello`. */
  currentToken(): Promise<string | null>;
  listener: RelayListener;
  openSocket: OpenRelaySocket;
  timers: Timers;
};

export const RELAY_NO_ANSWER = 'noAnswer';

const OPENED_WITHIN_MILLISECONDS = 15_000;
/** This is short, as the room is on air and is recorded only after it. */
const OPENED_AGAIN_WITHIN_MILLISECONDS = 2000;
const RECONNECTS_AFTER_SECONDS = [0, 1, 2, 5] as const;
const THEN_RECONNECTS_EVERY_SECONDS = 10;
/**
 * How many chunks may be on their way, counted from the oldest that the relay has not said it has.
 */
const WINDOW_CHUNKS = 256;
/**
 * Without news for this long, the connection is given up. It can be dead for many minutes before
 * the browser notices. Sound goes out every second and the relay answers it, so silence means that
 * nothing arrives.
 */
const SILENT_FOR_AT_MOST_MILLISECONDS = 30_000;
/**
 * How many chunks can be waiting at an ordinary stop. More than that are left from a lost
 * connection.
 */
export const A_STOPS_LAST_CHUNKS = 10;
const LAST_CHUNKS_SENT_WITHIN_MILLISECONDS = 10_000;
const STOP_ANSWERED_WITHIN_MILLISECONDS = 10_000;
/**
 * After these refusals the link connects again. The relay asks vorbels about each connection, and a
 * vorbels that doesn't answer or a session that has ended doesn't end the meeting: it goes on once
 * somebody has signed in again.
 */
const REFUSALS_THAT_ONLY_CLOSE: readonly string[] = ['vorbelsNotAnswering', 'notThisCouncil'];

type Connection = { socket: RelaySocket; isWelcomed: boolean; stopListening: (() => void) | null };
type Opening = { done(): void; failed(why: string): void };

export function createRelayLink(parts: RelayLinkParts): RelayLink {
  const { address, hello, listener, openSocket, timers } = parts;
  const queue: { number: number; frame: Uint8Array<ArrayBuffer> }[] = [];
  let { token } = hello;
  let numbered = 0;
  let nextToSend = 0;
  let connection: Connection | null = null;
  /** True once the relay has welcomed this link, or that of an earlier page. */
  let isKnownToTheRelay = false;
  let attempts = 0;
  let cancelReconnecting: (() => void) | null = null;
  let opening: Opening | null = null;
  let isOver = false;

  let isLive = false;
  let isPaused = false;
  let isStopping = false;
  let takesPause = false;
  let isForgotten = false;
  let nothingIsLeft: (() => void) | null = null;
  let stopIsAnswered: ((kept: number | null) => void) | null = null;

  function connect(): void {
    // The person may have signed in again since. With the old token, the relay would refuse the
    // connection, and the meeting would go off air. The new token is read before the connection can
    // be open.
    parts.currentToken().then(
      (now) => void (token = now ?? token),
      () => {},
    );
    const own: Connection = {
      isWelcomed: false,
      stopListening: null,
      socket: openSocket(address, {
        opened: () => {
          if (own === connection) tell({ type: 'hello', ...hello, token });
        },
        said(text) {
          if (own !== connection) return;
          listenOn(own);
          const message = readRelayMessage(text);
          if (message) take(own, message);
        },
        closed: () => lose(own),
      }),
    };
    connection = own;
    listenOn(own);
  }

  function listenOn(own: Connection): void {
    own.stopListening?.();
    own.stopListening = timers.after(SILENT_FOR_AT_MOST_MILLISECONDS, () => {
      if (own.isWelcomed && queue.length === 0) listenOn(own);
      else lose(own);
    });
  }

  function lose(own: Connection): void {
    if (own !== connection) return;
    letGoOfTheConnection();
    if (own.isWelcomed) listener.connectedChanged(false);
    const seconds = RECONNECTS_AFTER_SECONDS[attempts] ?? THEN_RECONNECTS_EVERY_SECONDS;
    attempts += 1;
    cancelReconnecting = timers.after(seconds * 1000, connect);
    if (isKnownToTheRelay) opening?.done();
  }

  function letGoOfTheConnection(): void {
    connection?.stopListening?.();
    connection?.socket.close();
    connection = null;
  }

  function end(why = RELAY_NO_ANSWER): void {
    isOver = true;
    cancelReconnecting?.();
    letGoOfTheConnection();
    opening?.failed(why);
    nothingIsLeft?.();
    stopIsAnswered?.(null);
  }

  function tell(message: Readonly<Record<string, unknown>>): void {
    connection?.socket.send(JSON.stringify(message));
  }

  function take(own: Connection, message: MessageFromTheRelay): void {
    switch (message.type) {
      case 'welcome':
        own.isWelcomed = true;
        isKnownToTheRelay = true;
        attempts = 0;
        takesPause = message.takesPause;
        // The relay asks for chunks that it once had, so it has forgotten this recorder and takes
        // nothing more from it. Only the next page can go on.
        isForgotten = message.next < (queue[0]?.number ?? numbered);
        nextToSend = message.next;
        acknowledge(message.next);
        listener.connectedChanged(true);
        opening?.done();
        tellTheBroadcastsState();
        return;
      case 'ack':
        if (message.recorder === hello.recorder) acknowledge(message.next);
        return;
      case 'status':
        listener.status({ ...message, soundTaken: message.soundTaken && !isForgotten });
        return;
      case 'link':
        listener.wowzaLink(message.state);
        return;
      case 'refused':
        refused(own, message.why);
        return;
      case 'stopped':
        stopIsAnswered?.(message.kept.get(hello.recorder) ?? 0);
    }
  }

  function tellTheBroadcastsState(): void {
    if (isStopping) {
      tell({ type: 'stop' });
      return;
    }
    if (!isLive) return;
    tell({ type: 'goLive' });
    if (isPaused && takesPause) tell({ type: 'paused', paused: true });
  }

  function refused(own: Connection, why: string): void {
    if (isKnownToTheRelay && !own.isWelcomed && REFUSALS_THAT_ONLY_CLOSE.includes(why)) {
      lose(own);
      return;
    }
    const isOpening = opening !== null;
    end(why);
    if (!isOpening) listener.refused(why);
  }

  function acknowledge(next: number): void {
    const had = queue.findIndex(({ number }) => number >= next);
    queue.splice(0, had === -1 ? queue.length : had);
    if (!isAnythingLeft()) nothingIsLeft?.();
    sendWhatTheWindowAllows();
  }

  /** True while there is sound to send, or no connection on which to send the stop. */
  function isAnythingLeft(): boolean {
    return !isOver && !isForgotten && (queue.length > 0 || connection?.isWelcomed !== true);
  }

  async function sendWhatIsLeft(): Promise<void> {
    if (connection === null) {
      // The next attempt could be a while away, so one is made now.
      cancelReconnecting?.();
      attempts = 0;
      connect();
    }
    const sent = new Promise<void>((resolve) => void (nothingIsLeft = resolve));
    let isWaitedFor = true;
    while (isWaitedFor && isAnythingLeft()) {
      const before = queue.length;
      await settledWithin(timers, LAST_CHUNKS_SENT_WITHIN_MILLISECONDS, sent);
      const isALoss = isLive && queue.length > A_STOPS_LAST_CHUNKS;
      isWaitedFor = isALoss || queue.length < before;
    }
  }

  function sendWhatTheWindowAllows(): void {
    const [oldest] = queue;
    if (!oldest || !connection?.isWelcomed) return;
    // The queue has no gaps, so a chunk's place follows from its number.
    const from = Math.max(nextToSend - oldest.number, 0);
    for (const { number, frame } of queue.slice(from, WINDOW_CHUNKS)) {
      connection.socket.send(frame);
      nextToSend = number + 1;
    }
  }

  function open(within: number): Promise<void> {
    return new Promise((resolve, reject) => {
      const cancel = timers.after(within, () => {
        if (isKnownToTheRelay) opening?.done();
        else end();
      });
      const settled = (settle: () => void) => {
        cancel();
        opening = null;
        settle();
      };
      opening = {
        done: () => settled(resolve),
        failed: (why) => settled(() => reject(new Error(why))),
      };
      connect();
    });
  }

  return {
    open: () => open(OPENED_WITHIN_MILLISECONDS),
    openAgain() {
      isKnownToTheRelay = true;
      // Assumed until the relay says otherwise, as a Pause must not wait for the network.
      takesPause = true;
      return open(OPENED_AGAIN_WITHIN_MILLISECONDS);
    },
    isConnected: () => connection?.isWelcomed === true,
    send(sound) {
      if (isOver) return;
      queue.push({ number: numbered, frame: relayChunkFrame(numbered, hello.recorder, sound) });
      numbered += 1;
      sendWhatTheWindowAllows();
    },
    goLive() {
      isLive = true;
      if (connection?.isWelcomed) tell({ type: 'goLive' });
    },
    paused(now) {
      isPaused = now;
      if (connection?.isWelcomed && takesPause) tell({ type: 'paused', paused: now });
    },
    takesPause: () => takesPause,
    async finish() {
      if (isOver) return null;
      if (isAnythingLeft()) await sendWhatIsLeft();
      if (!connection?.isWelcomed) {
        end();
        return null;
      }
      let kept: number | null = null;
      const answered = new Promise<void>((resolve) => {
        stopIsAnswered = (chunks) => {
          kept ??= chunks;
          resolve();
        };
      });
      isStopping = true;
      tell({ type: 'stop' });
      await settledWithin(timers, STOP_ANSWERED_WITHIN_MILLISECONDS, answered);
      end();
      return kept;
    },
    close: () => end(),
    chunksNumbered: () => numbered,
    chunksWaiting: () => queue.length,
  };
}
