/**
 * vorbels in small, on this computer. It knows councils, what each is broadcasting, and who is signed
 * in, and answers truthfully of them; a script on a route makes it lie, stall or trickle.
 */
import {
  type Answer,
  type Answerer,
  type Route,
  type ScriptedServer,
  type ScriptedServerOptions,
  startScriptedServer,
} from './scriptedServer.ts';

export type Vorbels = ScriptedServer & {
  /** Made at its first mention. Its fields may be changed at any time. */
  council(name: string): Council;
  /** Who is signed in, by session token. Nobody is at first. */
  readonly signedIn: Map<string, Person>;
};

export type Person = { id: number; council: string };

export type Council = {
  action: 'offline' | 'streaming' | 'paused';
  eventId: number | null;
  lastBroadcastEventId: number | null;
  startedAtMs: number | null;
  /** The recordings that vorbels shows, by the meeting's id. */
  readonly recordings: Map<number, ShownRecording>;
};

export type ShownRecording = {
  /** One that a device uploaded has "-app_" in its name. */
  path: string;
  recordedAtMs: number | null;
};

export type VorbelsOptions = Omit<ScriptedServerOptions, 'routes'> & {
  /** All the bytes that the streaming server has had of a council's stream. By default sound flows. */
  bytesReceived?: (council: string) => number;
  checksTheStreamEveryMilliseconds?: number;
};

/** How often vorbels looks at the streaming server; its answers hold the figures of the last look. */
const CHECKS_THE_STREAM_EVERY_MILLISECONDS = 5000;
const BYTES_A_SECOND_OF_SOUND = 8000;

const NOT_RUNNING = 'Broadcast Not Running';
const SIGNED_OUT: Answer = { status: 401, body: { success: 0, message: 'Not Signed In' } };

export async function startVorbels(options: VorbelsOptions = {}): Promise<Vorbels> {
  const councils = new Map<string, Council>();
  const signedIn = new Map<string, Person>();
  const council = (name: string): Council => {
    const known = councils.get(name) ?? {
      action: 'offline',
      eventId: null,
      lastBroadcastEventId: null,
      startedAtMs: null,
      recordings: new Map<number, ShownRecording>(),
    };
    councils.set(name, known);
    return known;
  };

  const look = lookAtTheStreams(options);

  const signedInOnly =
    (answerer: Answerer): Answerer =>
    (asked, named) =>
      signedIn.has(asked.token ?? '') ? answerer(asked, named) : SIGNED_OUT;
  /** An order about the council and the meeting that its body names. */
  const order = (carryOut: (council: Council, meeting: number) => string): Answerer =>
    signedInOnly(({ body }) => {
      const { account, eventid } = body as { account: string; eventid: number };
      const message = carryOut(council(account), eventid);
      return message === NOT_RUNNING ? { body: { success: 0, message } } : success({ message });
    });

  const routes: Partial<Record<Route, Answerer>> = {
    'GET /info/ctrl/:council': (_asked, named) => {
      const { action, eventId, lastBroadcastEventId, startedAtMs } = council(
        named['council'] ?? '',
      );
      return success({
        ctrl: {
          action,
          eventid: eventId,
          lastbroadcasteventid: lastBroadcastEventId,
          startedatms: startedAtMs,
        },
      });
    },

    'GET /info/stream/:council': (_asked, named) => {
      const name = named['council'] ?? '';
      const { action } = council(name);
      if (action !== 'streaming') return success({ state: action });
      const { checkedAt, bytesInRate } = look(name);
      if (bytesInRate === null) return success({ state: 'starting', checkedAt });
      const arrives = bytesInRate > 0;
      return success({
        state: arrives ? 'live' : 'interrupted',
        checkedAt,
        ingest: { bytesInRate },
        push: { connected: arrives },
      });
    },

    'GET /info/event/details/:council/:meeting': ({ token }, named) => {
      const name = named['council'] ?? '';
      // No meeting here is published, and only its own council is shown the recording of such a one.
      if (signedIn.get(token ?? '')?.council !== name) return success({ event: { withheld: 1 } });
      const recording = council(name).recordings.get(Number(named['meeting']));
      const shown = recording && {
        assetid: 1,
        path: recording.path,
        recordedatms: recording.recordedAtMs,
      };
      return success({ event: shown ?? { assetid: null } });
    },

    'GET /auth/session': signedInOnly(({ token }) => {
      const person = signedIn.get(token ?? '');
      return success({ person: { id: person?.id }, account: { uid: person?.council } });
    }),

    'POST /ctrl/start': order((council, meeting) => {
      const wasPaused = council.action === 'paused';
      if (council.action === 'streaming') return 'Broadcast Already Running';
      Object.assign(council, {
        action: 'streaming',
        eventId: meeting,
        lastBroadcastEventId: meeting,
        startedAtMs: Date.now(),
      });
      return wasPaused ? 'Broadcast Resumed' : 'Broadcast Started';
    }),

    'POST /ctrl/pause': order((council) => {
      if (council.action !== 'streaming') return NOT_RUNNING;
      council.action = 'paused';
      return 'Broadcast Paused';
    }),

    // Whatever the council is broadcasting, whichever meeting is named.
    'POST /ctrl/stop': order((council) => {
      council.action = 'offline';
      council.eventId = null;
      return 'Broadcast Stopped';
    }),
  };

  const server = await startScriptedServer({ ...options, routes });
  return { ...server, council, signedIn };
}

function success(answer: Record<string, unknown>): Answer {
  return { body: { success: 1, ...answer } };
}

type Look = {
  checkedAt: string;
  /** Null after the first look: a rate takes two. */
  bytesInRate: number | null;
};

/** Gives the last look at a council's stream, or looks again when that is too long ago. */
function lookAtTheStreams(options: VorbelsOptions): (council: string) => Look {
  const every = options.checksTheStreamEveryMilliseconds ?? CHECKS_THE_STREAM_EVERY_MILLISECONDS;
  const looks = new Map<string, Look & { at: number; bytes: number }>();
  return (council) => {
    const before = looks.get(council);
    const at = performance.now();
    if (before && at - before.at < every) return before;
    const bytes = options.bytesReceived?.(council) ?? 0;
    const rate = before ? Math.round(((bytes - before.bytes) * 1000) / (at - before.at)) : null;
    const bytesInRate = options.bytesReceived ? rate : BYTES_A_SECOND_OF_SOUND;
    const look = { checkedAt: new Date().toISOString(), bytesInRate, at, bytes };
    looks.set(council, look);
    return look;
  };
}
