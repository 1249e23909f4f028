/** A council's broadcast: the orders that change it, and what vorbels and its listeners notice of it. */
import { setTimeout as sleep } from 'node:timers/promises';
import { type Council, type Store, emptyCouncil } from '../council/store.ts';
import type { Answerer } from '../http/scriptedServer.ts';
import { type Routes, bodyOf, forAPerson, refusal, success } from './answers.ts';
import type { Look } from './streams.ts';

const MINUTE = 60_000;
const TREND_MINUTES = 30;
const TWO_LOOKS_TAKE_MILLISECONDS = 1100;

/**
 * Sent with status 200, so a caller has to read `success` in the body to notice the refusal.
 * `RUNNING` does carry a status of its own.
 */
const NOT_RUNNING = refusal(200, 'Broadcast Not Running');
const RUNNING = refusal(409, 'Broadcast Running');
const NO_SUCH_MEETING = refusal(200, 'Event Not Found');

/** What vorbels tells the streaming server, which records what is broadcast. */
export type RecordsBroadcasts = {
  /**
   * Called for a new broadcast only; a resumption after a pause does not call it again.
   */
  begin(council: string): void;
  /**
   * Called while the council still has its `eventId`, and not for a stop that finds the council
   * off the air.
   */
  end(council: string, meeting: number): void;
};

export function broadcastRoutes(
  store: Store,
  look: (council: string) => Look,
  recorder: RecordsBroadcasts | null,
): Routes {
  /** Councils that nobody has set up are off the air, like any other. */
  const seen = (name = ''): Council => store.councils.get(name) ?? emptyCouncil(name);

  /**
   * An order about a meeting that the council has. A council without any meetings is taken to have
   * them all.
   */
  const order = (carryOut: (council: Council, meeting: number) => ReturnType<Answerer>): Answerer =>
    forAPerson(store, ({ council }, asked) => {
      // A missing id becomes NaN, which is refused as soon as the council has any meetings of its
      // own.
      const meeting = Number(bodyOf(asked)['eventid']);
      const { meetings } = council;
      return meetings.size > 0 && !meetings.has(meeting)
        ? NO_SUCH_MEETING
        : carryOut(council, meeting);
    });

  return {
    'GET /info/ctrl/:council': (_asked, named) => {
      // The two info routes ask for no session. An unknown council gets an empty one for this
      // answer, and it is not put in the store.
      const council = seen(named['council']);
      return success({
        ctrl: {
          action: council.action,
          eventid: council.eventId,
          lastbroadcasteventid: council.lastBroadcastEventId,
          public: council.public ? 1 : 0,
          // The end of a pause gives the row a new start; the recording goes on from the first.
          startedatms: council.resumedAtMs ?? council.startedAtMs,
        },
      });
    },

    'GET /info/stream/:council': (_asked, named) => {
      const name = named['council'] ?? '';
      const council = seen(name);
      return success(streamFacts(council, look(name)));
    },

    'POST /ctrl/prepare': order((council, meeting) => {
      // A paused broadcast counts as running too.
      if (council.action !== 'offline') return RUNNING;
      council.eventId = meeting;
      return success({ message: 'Broadcast Prepared' });
    }),

    'POST /ctrl/unprepare': forAPerson(store, ({ council }) => {
      // On the air the meeting stays, as the broadcast needs it, and the answer is the same yes.
      if (council.action === 'offline') council.eventId = null;
      return success({ message: 'Broadcast Unprepared' });
    }),

    'POST /ctrl/start': forAPerson(store, ({ council, session }, asked) => {
      const { eventid, teams, video } = bodyOf(asked);
      const meeting = Number(eventid);
      // The same check as in `order`, repeated because this route also needs the session and the
      // rest of the body.
      if (council.meetings.size > 0 && !council.meetings.has(meeting)) return NO_SUCH_MEETING;
      const reaches = { public: council.public ? 1 : 0, pushPublish: true };
      // Starting twice does no harm: the start time, the meeting and the recording stay those of
      // the first order, even if the second names another meeting.
      if (council.action === 'streaming') {
        return success({ message: 'Broadcast Already Running', ...reaches });
      }
      if (council.action === 'paused') {
        council.action = 'streaming';
        // The resumption has its own field so that `startedAtMs` can stay. The length of the
        // broadcast is counted from it, and a transcript with another start would be begun anew.
        council.resumedAtMs = Date.now();
        const teamsRelay = council.soundFromTeams ? 'resumed' : 'none';
        return success({ message: 'Broadcast Resumed', teamsRelay, ...reaches });
      }
      // Looked at only for a new broadcast and before anything is changed, so a refusal leaves the
      // council as it was.
      if (teams === 1 && council.teams === null) return refusal(200, 'Teams Relay Not Set Up');
      // Sets all that the last broadcast left behind. An old `resumedAtMs` would otherwise be
      // reported as the start of this one, and `lastBroadcastEventId` is what remains of the
      // meeting after the stop.
      Object.assign(council, {
        action: 'streaming',
        eventId: meeting,
        lastBroadcastEventId: meeting,
        startedAtMs: Date.now(),
        resumedAtMs: null,
        stoppedAtMs: null,
        soundFromTeams: teams === 1,
        picture: video === 1 ? 'frame' : 'nothing',
      });
      recorder?.begin(session.council);
      return success({ message: 'Broadcast Started', ...reaches });
    }),

    'POST /ctrl/pause': order((council) => {
      if (council.action !== 'streaming') return NOT_RUNNING;
      council.action = 'paused';
      const teamsRelay = council.soundFromTeams ? 'paused' : 'none';
      return success({ message: 'Broadcast Paused', teamsRelay });
    }),

    // Stops whatever the council is broadcasting, whichever meeting is named.
    'POST /ctrl/stop': forAPerson(store, ({ council, session }) => {
      // A second stop also gets a yes, but must not count the broadcast again or end its recording
      // twice.
      if (council.action !== 'offline') {
        // Has to be set before `countTheBroadcast`, which takes the length from it.
        council.stoppedAtMs = Date.now();
        countTheBroadcast(council);
        recorder?.end(session.council, council.eventId ?? 0);
      }
      // Comes last because the recorder is told the `eventId` that this clears. The times of start
      // and stop are kept: the end of the transcript and `afterStop` are made from them.
      Object.assign(council, { action: 'offline', eventId: null, soundFromTeams: false });
      return success({ message: 'Broadcast Stopped' });
    }),

    'POST /ctrl/changepublicbroadcast': forAPerson(store, ({ council }, asked) => {
      // Only the number 1 makes the broadcast public; anything else, a missing type too, makes it
      // private.
      council.public = bodyOf(asked)['type'] === 1;
      // `pushPublish` says that the stream was begun or ended as asked.
      return success({ pushPublish: true });
    }),

    'GET /app/publish/:council': forAPerson(store, ({ council: { publish } }) =>
      success({ publish: publish ?? {} }),
    ),
    'GET /app/teams/:council': forAPerson(store, ({ council: { teams } }) =>
      teams ? success({ teams }) : refusal(404, 'Teams Not Set Up'),
    ),
    'POST /app/alert/:council': forAPerson(store, ({ council }, asked) => {
      council.silenceAlerts.push(Number(bodyOf(asked)['eventid']));
      return success();
    }),

    'POST /app/testbroadcast/:council': forAPerson(store, async ({ session, council }) => {
      if (council.action !== 'offline') return RUNNING;
      // The test has a stream name of its own, so its sound is not taken for that of the council's
      // broadcast.
      const stream = `${session.council}-test`;
      // A null rate means that it is not known yet, so the route waits and looks once more. If it
      // is still null then, the test fails as not arriving.
      if (look(stream).bytesInRate === null) await sleep(TWO_LOOKS_TAKE_MILLISECONDS);
      const arrives = (look(stream).bytesInRate ?? 0) > 0;
      // If nothing arrives, the later two steps cannot be judged, so they are not checked rather
      // than failed.
      const outcome = arrives ? 'passed' : 'notChecked';
      const received = arrives
        ? { step: 'received', outcome: 'passed' }
        : { step: 'received', outcome: 'failed', why: 'notArriving' };
      const steps = [received, { step: 'carried', outcome }, { step: 'served', outcome }];
      return success({ result: arrives ? 'passed' : 'failed', steps });
    }),

    'GET /monitor/cdn/live/:council': forAPerson(store, ({ council }) => {
      // Off the air the trend is empty, and the number of listeners is then 0.
      const trend = listenersSinceTheStart(council, Date.now()).slice(-TREND_MINUTES);
      const now = trend.at(-1)?.unique_viewers ?? 0;
      return success({ stats: { unique_viewers: now, viewer_trend: trend } });
    }),
    'POST /monitor/live': forAPerson(store, ({ council: { action, picture }, session }) => {
      const snapshot = action === 'offline' ? 'nothing' : picture;
      // The time in the query makes a new address for each answer, so that a browser does not show
      // an earlier picture from its cache.
      const frame = `${store.vorbelsSecureAddress}/monitor/frame/${session.council}.png?${Date.now()}`;
      return success({ snapshot, frameurl: snapshot === 'frame' ? frame : null });
    }),
    'GET /monitor/frame/:file': () => ({
      headers: { 'content-type': 'image/svg+xml' },
      body: pictureOfTheChamber(new Date()),
    }),
  };
}

function streamFacts(council: Council, { checkedAt, bytesInRate }: Look): Record<string, unknown> {
  const { action, startedAtMs, stoppedAtMs, picture } = council;
  // A rate not yet known counts as no sound here; the states below tell the two apart where it
  // matters.
  const arrives = (bytesInRate ?? 0) > 0;
  const facts = {
    checkedAt,
    ingest: { bytesInRate },
    picture: { arriving: action !== 'offline' && picture !== 'nothing' },
  };
  if (action === 'offline') {
    // Only a look later than the stop can say whether sound still comes after it. If the stop was
    // at 10:00:05 and the look at 10:00:04, `checkedAt` and `arriving` are null.
    const looked = stoppedAtMs !== null && Date.parse(checkedAt) > stoppedAtMs;
    // False for a council that has not stopped a broadcast, and `afterStop` is then left out of
    // the answer.
    const afterStop = stoppedAtMs !== null && {
      stoppedAt: new Date(stoppedAtMs).toISOString(),
      checkedAt: looked ? checkedAt : null,
      arriving: looked ? arrives : null,
    };
    // Sound may come before the start: from another system, or as a test.
    return { state: arrives ? 'starting' : 'offline', ...facts, ...(afterStop && { afterStop }) };
  }
  const since = startedAtMs === null ? null : new Date(startedAtMs).toISOString();
  // Comes before the look at the sound, so a pause is not reported as an interruption when the
  // sound stops.
  if (action === 'paused') return { state: 'paused', since, ...facts };
  // Not known yet is `starting`, while a known rate of 0 falls through to `interrupted`.
  if (bytesInRate === null) return { state: 'starting', since, ...facts };
  return { state: arrives ? 'live' : 'interrupted', since, ...facts, push: { connected: arrives } };
}

function countTheBroadcast({ figures, startedAtMs, stoppedAtMs }: Council): void {
  figures.broadcasts += 1;
  figures.meetingsBroadcast += 1;
  // Without both times there is no length to add, so the broadcast is counted apart and the total
  // of seconds stays right.
  if (startedAtMs === null || stoppedAtMs === null) figures.broadcastsWithoutLength += 1;
  else figures.secondsBroadcast += Math.round((stoppedAtMs - startedAtMs) / 1000);
}

type Sample = { sampled_at: string; unique_viewers: number };

function listenersSinceTheStart(council: Council, now: number): Sample[] {
  const { action, startedAtMs, listeners } = council;
  if (action === 'offline' || startedAtMs === null) return [];
  // Counts in whole minutes of the clock, not in minutes since the start. Begun at 10:00:50 and
  // asked at 10:02:10, the samples are for 10:00, 10:01 and 10:02; the 1 added below brings in the
  // minute now running.
  const first = Math.floor(startedAtMs / MINUTE);
  const minutes = Math.floor(now / MINUTE) - first + 1;
  // Figures set for the council, by minute from the start, come first, and a 0 among them is kept.
  // Where there is none, a public broadcast gets made-up listeners and a private one 0.
  return Array.from({ length: minutes }, (_, minute) => ({
    sampled_at: new Date((first + minute) * MINUTE).toISOString(),
    unique_viewers: listeners?.[minute] ?? (council.public ? listenersMadeUp(minute) : 0),
  }));
}

function pictureOfTheChamber(at: Date): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 180">
<path fill="#46596a" d="M0 0h320v180H0z"/><path fill="#7a4300" d="M30 130h260v30H30z"/>
<text x="160" y="80" fill="#fff" font-size="28" text-anchor="middle">${at.toLocaleTimeString('en-GB')}</text></svg>`;
}

/** Listeners come in the first ten minutes, and then a few come and go. */
function listenersMadeUp(minute: number): number {
  // Depends on the minute alone, so a later poll gives past minutes the same figures. Minute 0 has
  // 6 listeners and minute 10 has 80 + 3.6 + 6, rounded to 90; from then on the sine keeps the
  // number between 80 and 92.
  return Math.round(Math.min(minute, 10) * 8 + 6 * Math.sin(minute / 4) + 6);
}
