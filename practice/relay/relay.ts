/**
 * The relay that takes a broadcast from a browser: chunks of its recording over a WebSocket. Each
 * recorder's chunks are kept, as they came, in a file of their own.
 */
import { appendFileSync, writeFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { recordFromJson, textIn } from '../../tools/records.ts';
import type { Store } from '../council/store.ts';

export type Relay = {
  upgrade(request: IncomingMessage, connection: Duplex, head: Buffer): void;
  /** Every broadcast so far, the oldest first. */
  readonly broadcasts: readonly RelayedBroadcast[];
  bytesReceived(council: string): number;
  /** Cuts every connection, as a network does. */
  cut(): void;
  /** Cuts every connection, and lets no new one through until it is plugged in again. */
  unplug(): void;
  plugIn(): void;
  /** Refuses broadcasts for this reason from now on; null takes them again. */
  refuse(why: string | null): void;
  close(): void;
};

export type RelayedBroadcast = {
  id: string;
  council: string;
  meetingId: number;
  isLive: boolean;
  isPaused: boolean;
  isOver: boolean;
  /** The page's connection, while it has one. */
  connection: WebSocket | null;
  /** The recorders by their numbers: a page that was loaded again has a new one. */
  recorders: Map<number, Recorder>;
};

type Recorder = {
  chunks: number;
  bytes: number;
  file: string;
  /** The first chunk that counts as live; null until the broadcast goes live. */
  liveFromChunk: number | null;
};

const CHUNK_HEADER_BYTES = 8;
const STATUS_EVERY_MILLISECONDS = 1000;

export function createRelay(store: Store, folder: string): Relay {
  const server = new WebSocketServer({ noServer: true });
  const broadcasts: RelayedBroadcast[] = [];
  let refusal: string | null = null;
  let isUnplugged = false;

  function take(socket: WebSocket): void {
    let broadcast: RelayedBroadcast | null = null;
    let recorder: Recorder | null = null;
    const tell = (message: Record<string, unknown>) => socket.send(JSON.stringify(message));
    const status = setInterval(() => {
      if (broadcast) tell({ type: 'status', ...statusOf(store, broadcast) });
    }, STATUS_EVERY_MILLISECONDS);
    socket.on('close', () => {
      clearInterval(status);
      if (broadcast?.connection === socket) broadcast.connection = null;
    });
    socket.on('error', () => socket.terminate());

    socket.on('message', (data: Buffer, isBinary) => {
      if (isBinary) {
        if (broadcast) tell({ type: 'ack', ...keepTheChunk(broadcast, data) });
        return;
      }
      const message = recordFromJson(data.toString()) ?? {};
      switch (message['type']) {
        case 'hello': {
          const why = refusal ?? whyNot(store, broadcasts, message);
          if (why !== null) {
            tell({ type: 'refused', why });
            return;
          }
          broadcast = broadcastOf(broadcasts, message);
          // The page says again on each connection whether the broadcast is live or paused.
          Object.assign(broadcast, { connection: socket, isLive: false, isPaused: false });
          recorder = recorderOf(broadcast, Number(message['recorder']), folder);
          tell({ type: 'welcome', next: recorder.chunks, takesPause: true });
          tell({ type: 'link', state: 'connected' });
          return;
        }
        case 'goLive':
          if (broadcast) broadcast.isLive = true;
          if (recorder) recorder.liveFromChunk ??= recorder.chunks;
          return;
        case 'paused':
          if (broadcast) broadcast.isPaused = message['paused'] === true;
          return;
        case 'stop': {
          if (!broadcast) return;
          broadcast.isOver = true;
          const kept = [...broadcast.recorders].map(([recorder, { chunks }]) => ({
            recorder,
            chunks,
          }));
          tell({ type: 'stopped', kept });
        }
      }
    });
  }

  function cut(): void {
    for (const socket of server.clients) socket.terminate();
  }

  return {
    upgrade(request, connection, head) {
      const isTaken = request.url === '/capture' && !isUnplugged;
      if (isTaken) server.handleUpgrade(request, connection, head, take);
      else connection.destroy();
    },
    broadcasts,
    bytesReceived: (council) =>
      broadcasts
        .filter((broadcast) => broadcast.council === council)
        .flatMap(({ recorders }) => [...recorders.values()])
        .reduce((sum, { bytes }) => sum + bytes, 0),
    cut,
    unplug() {
      isUnplugged = true;
      cut();
    },
    plugIn: () => void (isUnplugged = false),
    refuse: (why) => void (refusal = why),
    close() {
      cut();
      server.close();
    },
  };
}

function whyNot(
  { signedIn }: Store,
  broadcasts: readonly RelayedBroadcast[],
  hello: Record<string, unknown>,
): string | null {
  const council = textIn(hello, 'council');
  if (signedIn.get(textIn(hello, 'token') ?? '')?.council !== council) return 'notThisCouncil';
  const isAnothers = broadcasts.some(
    (one) =>
      one.council === council &&
      one.id !== hello['broadcast'] &&
      !one.isOver &&
      // A broadcast whose page was closed before it went live stands in nobody's way.
      (one.isLive || one.connection !== null),
  );
  return isAnothers ? 'anotherBroadcast' : null;
}

function broadcastOf(
  broadcasts: RelayedBroadcast[],
  hello: Record<string, unknown>,
): RelayedBroadcast {
  const known = broadcasts.find(({ id }) => id === hello['broadcast']);
  if (known) return known;
  const begun: RelayedBroadcast = {
    id: textIn(hello, 'broadcast') ?? '',
    council: textIn(hello, 'council') ?? '',
    meetingId: Number(hello['meetingId']),
    isLive: false,
    isPaused: false,
    isOver: false,
    connection: null,
    recorders: new Map(),
  };
  broadcasts.push(begun);
  return begun;
}

function recorderOf({ id, recorders }: RelayedBroadcast, recorder: number, folder = ''): Recorder {
  const known = recorders.get(recorder);
  if (known) return known;
  const file = join(folder, `${encodeURIComponent(id)}-${recorder}.webm`);
  writeFileSync(file, '');
  const begun: Recorder = { chunks: 0, bytes: 0, file, liveFromChunk: null };
  recorders.set(recorder, begun);
  return begun;
}

/** Keeps only the chunk that is next: after a lost one, the page sends the others again too. */
function keepTheChunk(
  broadcast: RelayedBroadcast,
  frame: Buffer,
): { recorder: number; next: number } {
  const recorder = frame.readUInt32BE(4);
  const kept = recorderOf(broadcast, recorder);
  if (frame.readUInt32BE(0) === kept.chunks) {
    const sound = frame.subarray(CHUNK_HEADER_BYTES);
    appendFileSync(kept.file, sound);
    kept.chunks += 1;
    kept.bytes += sound.length;
  }
  return { recorder, next: kept.chunks };
}

function statusOf({ councils }: Store, broadcast: RelayedBroadcast): Record<string, unknown> {
  const { action = 'offline', eventId } = councils.get(broadcast.council) ?? {};
  const isOnAir = action !== 'offline' && eventId === broadcast.meetingId;
  const onAir = action === 'paused' ? 'paused' : 'onAir';
  return {
    link: 'connected',
    onAir: broadcast.isLive ? (isOnAir ? onAir : 'noLongerLive') : null,
    copyKept: true,
    soundTaken: true,
  };
}
