/**
 * The broadcast controller on a bench: a capture and a vorbels that behave as in a meeting unless a
 * test says otherwise, on a clock that the test holds. `said` lists all that they were asked.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { NOT_CAPTURING } from '../../protocol/captureProtocol.ts';
import type { Recording } from '../../protocol/finishProtocol.ts';
import { CALLS, everyCall } from '../../protocol/calls.ts';
import {
  createBroadcastController,
  type BroadcastController,
} from '../../screens/broadcast/controller/broadcastController.ts';
import {
  newBroadcastMemory,
  type BroadcastMemory,
} from '../../screens/broadcast/controller/broadcastMemory.ts';
import type { GivenByTheShell } from '../../screens/broadcast/controller/controllerParts.ts';
import type { DeviceCapture, DeviceCaptureStatus } from '../../screens/capture/deviceCapture.ts';
import type { QuietTexts } from '../../screens/device/storage/quietTexts.ts';
import type { BroadcastCalls } from '../../screens/broadcast/controller/controllerParts.ts';
import type { StreamHealth } from '../../screens/vorbels/broadcasts/streamHealth.ts';
import type { ControlRow } from '../../protocol/controlRow.ts';
import type { WindowMeeting } from '../../screens/vorbels/meetings/windowMeeting.ts';
import { createHandTimers, type HandTimers } from '../handTimers.ts';
import { listedRecording } from '../listedRecording.ts';

export const COUNCIL = 'northwick';
/**
 * The day and time are those of NOW read as UTC, so the bench opens just as this meeting is due to
 * begin.
 */
export const PLANNING: WindowMeeting = {
  id: 7,
  title: 'Planning',
  venue: null,
  day: '2026-11-02',
  time: '18:30',
  transcribed: true,
};
/**
 * Handlers put this very object into the bench's row or spread it into a new one, and none writes
 * to its fields, so one test cannot spoil it for the next.
 */
const OFFLINE: ControlRow = {
  action: 'offline',
  meetingId: null,
  lastMeetingId: null,
  public: true,
  startedAtMs: null,
};
export const STREAM: StreamHealth = {
  state: 'live',
  since: null,
  checkedAt: null,
  bytesInRate: 8000,
  pushConnected: true,
  pictureArriving: null,
  roomConnected: null,
  pausedInTeams: null,
};

/**
 * Wall-clock time at which a bench opens. The time that the test lets pass is added to it, so
 * after 5 seconds the controller reads 18:30:05 UTC.
 */
export const NOW = Date.parse('2026-11-02T18:30:00Z');

/**
 * The bench puts new values into controller, row and recordings as it runs, so a test should read
 * them through the bench each time: a controller taken out beforehand is the ended one after
 * signInAgain.
 */
export type BroadcastBench = {
  controller: BroadcastController;
  said: string[];
  memory: BroadcastMemory;
  /**
   * The notice given with each request to check the session, in order, null included. Nothing is
   * checked and the controller stays in place until the test calls signInAgain.
   */
  sessionChecks: (string | null)[];
  given: GivenByTheShell;
  /** The council's control row at vorbels. */
  row: ControlRow;
  recordings: Recording[];
  capture: DeviceCapture;
  vorbels: BroadcastCalls;
  timers: HandTimers;
  /** Replaces the controller by another, as happens after each check of the session. */
  signInAgain(): Promise<void>;
  status(change: Partial<DeviceCaptureStatus>): Promise<void>;
  recordingsChanged(): Promise<void>;
  wake(): Promise<void>;
  comeToTheFront(): Promise<void>;
  pass(milliseconds: number): Promise<void>;
  settled(): Promise<void>;
};

export type BroadcastBenchSettings = {
  recordings?: Recording[];
  row?: Partial<ControlRow>;
  status?: Partial<DeviceCaptureStatus>;
  given?: Partial<GivenByTheShell>;
  memory?: BroadcastMemory;
};

export async function startBroadcastBench(
  settings: BroadcastBenchSettings = {},
): Promise<BroadcastBench> {
  const timers = createHandTimers();
  const said: string[] = [];
  const sessionChecks: (string | null)[] = [];
  const memory = settings.memory ?? newBroadcastMemory(textsInMemory(), textsInMemory());
  // Milliseconds that the test has let pass. This alone is the monotonic clock, and added to NOW
  // it is the wall clock, so here the two never drift apart.
  let now = 0;
  let status: DeviceCaptureStatus = { ...NOT_CAPTURING, ...settings.status };
  const listeners = {
    status: new Set<(status: DeviceCaptureStatus) => void>(),
    recordings: new Set<() => void>(),
    waking: new Set<() => void>(),
    active: new Set<() => void>(),
  };
  // Makes a new status rather than writing into the old one, so a status handed out earlier keeps
  // its values. Listeners hear of it before this returns, with the whole status and not just the
  // change.
  function is(change: Partial<DeviceCaptureStatus>): void {
    status = { ...status, ...change };
    for (const listener of listeners.status) listener(status);
  }
  // Notes the request before its effect takes place, and both happen before the promise is handed
  // back. The caller therefore finds the status or row already changed, even without awaiting.
  function asked(what: string, then: () => void = () => {}): Promise<void> {
    said.push(what);
    then();
    return Promise.resolve();
  }
  // The id is fixed and carries NOW's time, so going live a second time on one bench gives the
  // same recording id again.
  const recording = `${COUNCIL}-7-20261102T183000Z`;

  const capture: DeviceCapture = {
    sendsAStatusEverySecond: true,
    refusalsAreForTheOfficer: true,
    asksToStopBeforeStart: true,
    sendsATest: true,
    ...everyCall(CALLS, (call) => () => asked(`capture ${call}`)),
    prepare: ({ meetingId, meetingTitle, council }) =>
      asked('capture prepare', () =>
        is({ phase: 'prepared', ended: null, council, meetingId, meetingTitle }),
      ),
    goLive: () =>
      asked('capture goLive', () => is({ phase: 'live', recording, onAir: 'starting' })),
    // The phase is read before the change is merged, so it is the phase that is being stopped.
    // Stopping while live gives ended 'stopped'; stopping while idle gives null.
    stop: (leavingOut, from) =>
      asked(`capture stop ${from}${leavingOut ? ' leaving out' : ''}`, () =>
        is({ ...NOT_CAPTURING, ended: status.phase === 'idle' ? null : 'stopped' }),
      ),
    status: () => Promise.resolve(status),
    statusAndAge: () => Promise.resolve({ status, ageMilliseconds: 0 }),
    onStatus: listen(listeners.status),
    onLevel: listen(new Set()),
    onStopAsked: listen(new Set()),
    // Reads the bench at the time of the call, so a list that a test puts there later is what the
    // controller gets next.
    recordings: () => Promise.resolve(bench.recordings),
    resume: (id) =>
      asked(`capture resume ${id}`, () =>
        is({
          phase: 'resuming',
          recording: id,
          council: COUNCIL,
          meetingId: 7,
          meetingTitle: 'Planning',
        }),
      ),
    connect: () => asked('capture connect', () => is({ phase: 'live' })),
    carryOnAfterTheQuestion: () =>
      asked('capture carryOnAfterTheQuestion', () => is({ phase: 'live', answerWanted: null })),
    giveUp: () => asked('capture giveUp', () => is({ ...NOT_CAPTURING, ended: 'notCarriedOn' })),
    // Marks the recording as over and being joined, in a new list. Listeners are not told: the
    // test calls recordingsChanged when the controller is to hear of it. An unknown id is noted
    // but changes no recording.
    finish: (id, because) =>
      asked(`capture finish ${id} ${because}`, () => {
        bench.recordings = bench.recordings.map((one) =>
          one.id === id ? { ...one, over: true, joining: true } : one,
        );
      }),
    onRecordingsChanged: listen(listeners.recordings),
    onWaking: listen(listeners.waking),
    startTheCaptureAgain: () => asked('capture startTheCaptureAgain', () => is(NOT_CAPTURING)),
    vorbelsHasTheStop: (id) => asked(`capture vorbelsHasTheStop ${id}`),
    chooseInput: (input) => asked(`capture chooseInput ${input}`),
    pause: () => asked('capture pause', () => is({ paused: true })),
    endThePause: (startedAgain) =>
      asked(`capture endThePause ${startedAgain}`, () => is({ paused: false })),
    checkTheNetwork: ({ publishAddress }) => {
      said.push(`capture checkTheNetwork ${publishAddress}`);
      return Promise.resolve([]);
    },
    recordOnly: () => asked('capture recordOnly', () => is({ phase: 'recordingOnly' })),
    release: (id) => asked(`capture release ${id}`),
    setAside: (id) => asked(`capture setAside ${id}`),
    chooseMeeting: (id) => asked(`capture chooseMeeting ${id}`),
    chooseCouncil: (id) => asked(`capture chooseCouncil ${id}`),
    importRecording: () => Promise.resolve({ recording: null, refused: null }),
    logToSupport: () => Promise.resolve({ owedSince: 0, sentAt: 0 }),
  };

  // Taken at the moment of the call: a start 5 seconds into the test gives NOW + 5000.
  const startedNow = () => ({ action: 'streaming', startedAtMs: NOW + now });
  const vorbels: BroadcastCalls = {
    sessionToken: () => Promise.resolve('token'),
    vorbelsBaseAddress: () => 'https://vorbels.example',
    uploadServiceAddress: () => 'https://uploads.example',
    publishAddressFor: () => `rtmps://ingest.example:443/${COUNCIL}/live`,
    readControlRow: () => Promise.resolve(bench.row),
    readMeetingsWindow: () => Promise.resolve([PLANNING]),
    readTodaysMeetings: () => Promise.resolve([PLANNING]),
    readWhereToPublish: () => Promise.resolve({ address: null, user: 'u', password: 'p' }),
    readAfterStop: () =>
      Promise.resolve({
        stoppedAt: new Date(NOW + now).toISOString(),
        checkedAt: new Date(NOW + now).toISOString(),
        arriving: false,
      }),
    isKnownCouncil: () => Promise.resolve(false),
    // Starts from the offline row, not from the present one, so public is true again after this
    // even if it was turned off before.
    prepareMeeting: (meetingId) =>
      asked(`POST prepare ${meetingId}`, () => void (bench.row = { ...OFFLINE, meetingId })),
    unprepareMeeting: () => asked('POST unprepare', () => void (bench.row = OFFLINE)),
    // Keeps the rest of the present row, so a public setting changed after preparing outlasts the
    // start.
    async startMeeting(meetingId) {
      await asked(
        `POST start ${meetingId}`,
        () => void (bench.row = { ...bench.row, ...startedNow(), meetingId }),
      );
      return { reachesListeners: true };
    },
    // Only the action changes. The start time stays as it was until resumeMeeting sets a new one.
    async pauseMeeting() {
      await asked('POST pause', () => void (bench.row = { ...bench.row, action: 'paused' }));
      return { said: 'paused', relay: null };
    },
    async resumeMeeting() {
      await asked('POST resume', () => void (bench.row = { ...bench.row, ...startedNow() }));
      return { said: 'resumed', reachesListeners: true, relay: null };
    },
    stopMeeting: (meetingId) => asked(`POST stop ${meetingId}`, () => void (bench.row = OFFLINE)),
    changePublicBroadcast: async (on) => {
      await asked(`POST public ${on}`, () => void (bench.row = { ...bench.row, public: on }));
      return true;
    },
    changeTranscription: (_, on) => {
      said.push(`POST transcription ${on}`);
      return Promise.resolve(on);
    },
    sendSilenceAlert: () => asked('POST alert'),
    checkTestBroadcast: () => Promise.reject(new Error('Nothing here sends a test.')),
    // The check time moves with the test's clock, so each answer looks freshly made; the other
    // values stay those of STREAM.
    readStreamHealth: async () => ({ ...STREAM, checkedAt: new Date(NOW + now).toISOString() }),
  };

  // The test's own settings come last and win. Where it gives another checkSession, sessionChecks
  // stays empty.
  const given: GivenByTheShell = {
    checkSession: (notice) => void sessionChecks.push(notice),
    stopAsked: { asked: false, forget: () => {} },
    person: { person: 3, name: 'Ann' },
    ...settings.given,
  };
  const bench: BroadcastBench = {
    said,
    memory,
    sessionChecks,
    given,
    row: { ...OFFLINE, ...settings.row },
    recordings: settings.recordings ?? [],
    capture,
    vorbels,
    timers,
    // Ends the old controller before making the next, so two are never started side by side. The
    // new one gets the same memory, capture, vorbels and clock, and so finds things as the old one
    // left them.
    async signInAgain() {
      bench.controller.end();
      bench.controller = newController();
      await settled();
    },
    async status(change) {
      is(change);
      await settled();
    },
    async recordingsChanged() {
      // Tells only that something changed. A listener has to ask the capture for the list, so a
      // test sets the bench's recordings first.
      for (const listener of listeners.recordings) listener();
      await settled();
    },
    async wake() {
      for (const listener of listeners.waking) listener();
      await settled();
    },
    async comeToTheFront() {
      for (const listener of listeners.active) listener();
      await settled();
    },
    // 2500 milliseconds pass as steps of 1000, 1000 and 500. Zero passes nothing and does not wait
    // either.
    async pass(milliseconds) {
      // Time passes in steps of a second, as a capture that answers tells its status every second.
      for (let left = milliseconds; left > 0; left -= 1000) {
        const step = Math.min(left, 1000);
        // The clock moves before the timers run, so a timer's callback reads the time at the end
        // of its step.
        now += step;
        timers.pass(step);
        // Lets promises started by this step's timers go on before the next second begins; without
        // it, several seconds would pass before their answers were taken in.
        await settled();
      }
    },
    settled,
    controller: null as unknown as BroadcastController,
  };
  const newController = () =>
    createBroadcastController(
      {
        council: COUNCIL,
        capture,
        deviceKind: 'computer',
        vorbels,
        memory,
        timers,
        now: () => NOW + now,
        monotonicNow: () => now,
        onActive(listener) {
          listeners.active.add(listener);
          return () => void listeners.active.delete(listener);
        },
      },
      given,
    );
  bench.controller = newController();
  await settled();
  return bench;
}

/** A broadcast's recording that was cut short a minute ago. */
export function unfinishedRecording(change: Partial<Recording> = {}): Recording {
  // The times agree with the id: it began 30 minutes before NOW, at 18:00, and its last sound came
  // at 18:29. A change of one of these does not adjust the others.
  return listedRecording({
    id: `${COUNCIL}-7-20261102T180000Z`,
    council: COUNCIL,
    meetingId: 7,
    meetingTitle: 'Planning',
    over: false,
    joined: false,
    lastSoundAt: NOW - 60_000,
    lastRecordedAt: NOW - 60_000,
    beganAt: NOW - 1_800_000,
    ...change,
  });
}

/** A page's storage, without a page. */
export function textsInMemory(): QuietTexts {
  // Each call makes its own map, so two stores share nothing, and texts last only as long as the
  // object does.
  const texts = new Map<string, string>();
  return {
    read: (name) => texts.get(name) ?? null,
    keep: (name, text) => void texts.set(name, text),
    forget: (name) => void texts.delete(name),
  };
}

/**
 * The listener is added at once, before the promise resolves to the function that removes it. It
 * is not called with the present state on joining, and the same function added twice is held and
 * called once.
 */
function listen<Listener>(to: Set<Listener>): (listener: Listener) => Promise<() => void> {
  return (listener) => {
    to.add(listener);
    return Promise.resolve(() => void to.delete(listener));
  };
}
