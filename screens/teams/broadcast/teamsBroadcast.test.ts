import { setImmediate as settled } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import type { StreamHealth, TeamsRelay } from '../../vorbels/broadcasts/streamHealth.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { createTeamsBroadcast, type TeamsBroadcastCalls } from './teamsBroadcast.ts';
import { createTeamsChoices } from './teamsChoices.ts';

const OFFLINE: ControlRow = {
  action: 'offline',
  meetingId: null,
  lastMeetingId: null,
  public: true,
  startedAtMs: null,
};
const PREPARED = { ...OFFLINE, meetingId: 7 };
const LIVE = { ...OFFLINE, action: 'streaming', meetingId: 7, startedAtMs: 1000 };
const STREAM: StreamHealth = {
  state: 'live',
  since: null,
  checkedAt: null,
  bytesInRate: 60_000,
  pushConnected: true,
  pictureArriving: true,
  roomConnected: true,
  pausedInTeams: null,
};
const PLANNING: WindowMeeting = {
  id: 7,
  title: 'Planning',
  venue: null,
  day: '',
  time: '',
  transcribed: true,
};
const NO_ANSWER = new VorbelsError(null, 'No answer.');

function keptInThePage() {
  const kept = new Map<string, string>();
  return {
    getItem: (name: string) => kept.get(name) ?? null,
    setItem: (name: string, text: string) => void kept.set(name, text),
    removeItem: (name: string) => void kept.delete(name),
  };
}

/** A vorbels that gives no answer while `row` is null. */
type PlayedVorbels = TeamsBroadcastCalls & {
  row: ControlRow | null;
  stream: StreamHealth | null;
  relay: TeamsRelay;
};

async function openTheTab(row: ControlRow | null = OFFLINE, storage = keptInThePage()) {
  const timers = createHandTimers();
  const said: string[] = [];
  let now = 0;
  const asked = async (what: string) => void said.push(what);
  const vorbels: PlayedVorbels = {
    row,
    stream: STREAM,
    relay: 'done',
    async readControlRow() {
      if (vorbels.row === null) throw NO_ANSWER;
      return vorbels.row;
    },
    readTodaysMeetings: async () => [PLANNING],
    readMeetingsWindow: async () => [PLANNING],
    readCouncilFeatures: async () => ({ committeeSystem: null, transcriptionOffered: true }),
    readStreamHealth: async () => vorbels.stream,
    readTeamsStreaming: async () => ({ url: 'rtmps://host/live', key: 'key' }),
    prepareMeeting: () => asked('prepare').then(() => void (vorbels.row = PREPARED)),
    unprepareMeeting: () => asked('unprepare').then(() => void (vorbels.row = OFFLINE)),
    async startMeeting(...[, options]) {
      await asked(`start ${JSON.stringify(options)}`);
      vorbels.row = LIVE;
      return { reachesListeners: true };
    },
    stopMeeting: () => asked('stop').then(() => void (vorbels.row = OFFLINE)),
    async pauseMeeting() {
      vorbels.row = { ...LIVE, action: 'paused' };
      return { said: 'paused', relay: vorbels.relay };
    },
    async resumeMeeting() {
      vorbels.row = LIVE;
      return { said: 'startedAgain', reachesListeners: false, relay: vorbels.relay };
    },
    changeTranscription: async (...[, on]) => on,
    changePublicBroadcast: async () => false,
  };
  const broadcast = createTeamsBroadcast({
    council: 'northwick',
    vorbels,
    choices: createTeamsChoices(() => storage),
    sessionLost: (asked) => void said.push(`session lost${asked ? ' to a press' : ''}`),
    problem: null,
    timers,
    now: () => now,
    monotonicNow: () => now,
  });
  onTestFinished(() => broadcast.end());
  async function pass(milliseconds = 0): Promise<void> {
    for (let left = milliseconds; left >= 0; left -= 1000) {
      await settled();
      if (left === 0) return;
      now += 1000;
      timers.pass(1000);
    }
  }
  await pass();
  const { actions, state, end } = broadcast;
  return { actions, state, end, vorbels, said, pass, storage };
}

test('a meeting is prepared, streamed by Teams without its picture, and stopped', async () => {
  const { actions, state, said, pass } = await openTheTab();
  actions.broadcast(PLANNING);
  await pass();
  expect(state()).toMatchObject({
    phase: 'prepared',
    publishDetails: { server: 'rtmps://host/live', streamName: 'key' },
    transcription: { on: true },
    publicBroadcast: { on: true },
    video: true,
  });
  actions.setVideo(false);
  actions.start();
  await pass();
  expect(state()).toMatchObject({ phase: 'live', onAir: 'onAir' });
  actions.stop();
  await pass();
  expect(state()).toMatchObject({
    phase: 'stopped',
    stoppedMeeting: { meetingId: 7, meetingTitle: 'Planning' },
  });
  actions.done();
  expect(state().phase).toBe('idle');
  expect(said).toEqual(['prepare', 'start {"teams":true,"video":false}', 'stop']);
});

test('the officer is asked before another meeting replaces a prepared one, and none begins while one is on air', async () => {
  const { actions, state, vorbels, said, pass } = await openTheTab();
  vorbels.row = { ...PREPARED, meetingId: 8 };
  actions.broadcast(PLANNING);
  await pass();
  expect(state()).toMatchObject({ phase: 'idle', askingAbout: PLANNING, problem: null });
  vorbels.row = { ...LIVE, meetingId: 8 };
  actions.carryOn();
  await pass();
  const inItsPlace = expect.stringMatching(/^This device stopped getting .*Planning.* ready/);
  expect(state()).toMatchObject({ phase: 'live', meetingId: 8, problem: inItsPlace });
  expect(said).toEqual([]);

  const another = await openTheTab();
  another.vorbels.row = { ...PREPARED, meetingId: 8 };
  another.actions.broadcast(PLANNING);
  await another.pass();
  another.actions.carryOn();
  await another.pass();
  expect([another.state().phase, another.said]).toEqual(['prepared', ['prepare']]);
});

test('a tab that is opened again finds its meeting and the choices for it', async () => {
  const first = await openTheTab(PREPARED);
  first.actions.setVideo(false);
  const again = await openTheTab(PREPARED, first.storage);
  expect(again.state()).toMatchObject({
    phase: 'prepared',
    video: false,
    meetingTitle: 'Planning',
  });
  again.actions.cancel();
  await again.pass();
  expect([again.state().phase, again.said]).toEqual(['idle', ['unprepare']]);
  const afterwards = await openTheTab(PREPARED, first.storage);
  expect(afterwards.state().video).toBe(true);
});

test('a broadcast under way is judged at once', async () => {
  const { state, vorbels, pass } = await openTheTab(LIVE);
  expect(state()).toMatchObject({ phase: 'live', onAir: 'onAir', startedAtVorbelsMs: 1000 });
  vorbels.stream = { ...STREAM, roomConnected: false };
  await pass(5000);
  expect(state().onAir).toBe('notReaching');
  vorbels.stream = null;
  await pass(16_000);
  expect(state()).toMatchObject({ stream: null, onAir: 'notConfirmed' });
});

const isOnAir = (meetingId: number) => ({ phase: 'live', meetingId, onAir: 'onAir' });

test('what a colleague takes on air is shown, and can be stopped, whatever the tab had in hand', async () => {
  const { actions, state, vorbels, said, pass } = await openTheTab();
  vorbels.row = LIVE;
  actions.broadcast(PLANNING);
  await pass();
  expect(state()).toMatchObject({ ...isOnAir(7), problem: null });
  vorbels.row = { ...LIVE, meetingId: 8 };
  await pass(5000);
  expect(state()).toMatchObject({ ...isOnAir(8), problem: null });
  actions.stop();
  await pass();
  expect(said).toEqual(['stop']);

  vorbels.row = LIVE;
  await pass(5000);
  expect(state()).toMatchObject(isOnAir(7));

  const getsOneReady = await openTheTab(PREPARED);
  getsOneReady.vorbels.row = { ...LIVE, meetingId: 8 };
  await getsOneReady.pass(5000);
  expect(getsOneReady.state()).toMatchObject({
    ...isOnAir(8),
    problem: expect.stringMatching(/^This device stopped getting .*Planning.* ready/),
  });
});

test('the page of a stopped meeting gives way once another broadcast is on air', async () => {
  const { actions, state, vorbels, pass } = await openTheTab(LIVE);
  const resumed = { ...LIVE, startedAtMs: 1500 };
  vorbels.row = resumed;
  await pass(5000);
  expect(state().startedAtVorbelsMs).toBe(1000);
  actions.stop();
  await pass();
  // vorbels shows the stopped meeting as live for a moment longer.
  vorbels.row = resumed;
  await pass(10_000);
  expect(state().phase).toBe('stopped');
  vorbels.row = { ...LIVE, startedAtMs: 2000 };
  await pass(5000);
  expect(state()).toMatchObject(isOnAir(7));
});

test('another meeting that goes live between the look and the order is told in words', async () => {
  const { actions, state, vorbels, pass } = await openTheTab();
  const word = 'Broadcast Running';
  vorbels.prepareMeeting = () => Promise.reject(new VorbelsError(409, word, { message: word }));
  actions.broadcast(PLANNING);
  await pass();
  expect(state().problem).toMatch(/^This council is already broadcasting/);
});

test('a tab that stays open over night lists the meetings of the new day', async () => {
  const { state, vorbels, pass } = await openTheTab();
  const tomorrows = { ...PLANNING, id: 9 };
  vorbels.readTodaysMeetings = async () => [tomorrows];
  await pass(60_000);
  expect(state().meetings).toEqual({ read: 'loaded', meetings: [PLANNING] });
  await pass(24 * 60 * 60_000);
  expect(state().meetings).toEqual({ read: 'loaded', meetings: [tomorrows] });
});

test('an old answer that comes late does not undo a pause made elsewhere', async () => {
  const { state, vorbels, pass } = await openTheTab(LIVE);
  const { readControlRow } = vorbels;
  const late = Promise.withResolvers<ControlRow>();
  vorbels.readControlRow = () => late.promise;
  await pass(5000);
  vorbels.readControlRow = readControlRow;
  vorbels.row = { ...LIVE, action: 'paused' };
  await pass(5000);
  late.resolve(LIVE);
  await pass();
  expect(state().paused).toBe(true);
});

test('the tab looks for a broadcast until vorbels answers', async () => {
  const { state, vorbels, pass } = await openTheTab(null);
  expect(state().phase).toBe('idle');
  vorbels.row = LIVE;
  await pass(5000);
  expect(state().phase).toBe('live');
});

test('a press that comes while the tab looks does not keep it from finding the broadcast', async () => {
  const { actions, state, vorbels, pass } = await openTheTab(null);
  const slow = Promise.withResolvers<ControlRow>();
  vorbels.readControlRow = () => slow.promise;
  await pass(5000);
  actions.broadcast(PLANNING);
  slow.resolve(LIVE);
  await pass(5000);
  expect(state().phase).toBe('live');
});

test('a press that was waiting when the session ended is not carried out, and the officer is told', async () => {
  const { actions, said, end, pass } = await openTheTab(PREPARED);
  actions.start();
  end();
  await pass();
  expect(said).toEqual(['session lost to a press']);
});

test('a pause whose answer was lost claims no silence', async () => {
  const { actions, state, vorbels, pass } = await openTheTab(LIVE);
  vorbels.pauseMeeting = () => Promise.reject(NO_ANSWER);
  actions.pause();
  await pass();
  expect(state()).toMatchObject({ paused: false, notSilenced: false, problem: 'No answer.' });
  vorbels.row = { ...LIVE, action: 'paused' };
  await pass(5000);
  expect(state()).toMatchObject({ onAir: 'onAir', paused: true, notSilenced: true });
});

test('a pause that did not silence Teams claims no silence until one does, or it is over', async () => {
  const { actions, state, vorbels, pass } = await openTheTab(LIVE);
  const notSilenced = {
    onAir: 'onAir',
    paused: true,
    notSilenced: true,
    problem: expect.stringMatching(/could not silence the sound from Teams/),
  };
  vorbels.relay = 'notReached';
  actions.pause();
  await pass(10_000);
  expect(state()).toMatchObject(notSilenced);
  const { resumeMeeting } = vorbels;
  vorbels.resumeMeeting = () => Promise.reject(NO_ANSWER);
  actions.resume();
  await pass();
  expect(state()).toMatchObject({ ...notSilenced, problem: 'No answer.' });
  vorbels.relay = 'done';
  actions.pause();
  await pass();
  const silenced = { onAir: 'paused', notSilenced: false, problem: null };
  expect(state()).toMatchObject(silenced);

  vorbels.relay = 'notReached';
  actions.pause();
  await pass();
  expect(state()).toMatchObject(notSilenced);
  Object.assign(vorbels, { relay: 'done', resumeMeeting });
  actions.resume();
  await pass();
  vorbels.row = { ...LIVE, action: 'paused' };
  await pass(5000);
  expect(state()).toMatchObject(silenced);
});

test("a pause claims no silence of a meeting that a colleague's device broadcasts", async () => {
  const { actions, state, vorbels, pass } = await openTheTab(LIVE);
  vorbels.relay = 'none';
  actions.pause();
  await pass(10_000);
  expect(state()).toMatchObject({
    onAir: 'onAir',
    paused: true,
    problem: expect.stringMatching(/does not come from Teams, so listeners may still hear it/),
  });
  vorbels.row = LIVE;
  await pass(10_000);
  expect(state()).toMatchObject({ onAir: 'onAir', paused: false, problem: null });
});

test('after another sign-in, the tab still knows that Teams was not silenced', async () => {
  const { actions, vorbels, pass, storage } = await openTheTab(LIVE);
  vorbels.relay = 'notReached';
  actions.pause();
  await pass();
  const again = await openTheTab(vorbels.row, storage);
  expect(again.state()).toMatchObject({ onAir: 'onAir', paused: true, notSilenced: true });

  again.vorbels.relay = 'notReached';
  again.actions.resume();
  await again.pass(5000);
  const unheard = {
    onAir: 'notReachingListeners',
    problem: expect.stringMatching(/so listeners hear silence/),
  };
  expect(again.state()).toMatchObject(unheard);
  const third = await openTheTab(LIVE, storage);
  expect(third.state()).toMatchObject(unheard);
  third.actions.pause();
  await third.pass();
  expect(third.state()).toMatchObject({ onAir: 'paused', problem: null });
});

test('a resume that began a new broadcast says so', async () => {
  const { actions, state, pass } = await openTheTab(LIVE);
  actions.pause();
  await pass();
  actions.resume();
  await pass();
  expect(state()).toMatchObject({
    paused: false,
    problem: null,
    resumeNotice: expect.stringMatching(/^Ondraval started the meeting again/),
    listenersCannotHear: true,
  });
});

test('a stream that did not stop is still known when the tab is opened again, for that meeting only', async () => {
  const first = await openTheTab(PREPARED);
  first.vorbels.row = { ...PREPARED, public: false };
  first.actions.setPublicBroadcast(false);
  await first.pass();
  const { state, vorbels, pass } = await openTheTab({ ...LIVE, public: false }, first.storage);
  expect(state().publicBroadcast).toMatchObject({ on: false, streamNotStopped: true });
  vorbels.row = { ...LIVE, meetingId: 8, public: false };
  await pass(5000);
  expect(state()).toMatchObject({ meetingId: 8, publicBroadcast: { streamNotStopped: false } });
});

test('the switches say what became of a change, and an unconfirmed stop keeps the meeting live', async () => {
  const { actions, state, vorbels, said, pass } = await openTheTab(PREPARED);
  vorbels.changeTranscription = () => Promise.reject(NO_ANSWER);
  vorbels.readMeetingsWindow = () => Promise.reject(NO_ANSWER);
  actions.setTranscription(false);
  actions.setPublicBroadcast(false);
  await pass();
  expect(state()).toMatchObject({
    transcription: { on: null, answerLost: true },
    publicBroadcast: { problem: expect.stringMatching(/the stream did not stop/) },
  });
  vorbels.readMeetingsWindow = async () => [PLANNING];
  await pass(5000);
  expect(state().transcription).toMatchObject({ on: true, answerLost: false });

  actions.start();
  await pass();
  vorbels.stopMeeting = () => Promise.reject(NO_ANSWER);
  actions.stop();
  await pass();
  expect(state()).toMatchObject({
    phase: 'live',
    problem: expect.stringMatching(/^Ondraval has not confirmed the stop/),
  });
  vorbels.stopMeeting = () => Promise.reject(new VorbelsError(401, 'Signed out'));
  actions.stop();
  await pass();
  expect(said.at(-1)).toBe('session lost to a press');

  vorbels.stopMeeting = () => Promise.reject(NO_ANSWER);
  actions.stop();
  await pass();
  vorbels.row = OFFLINE;
  await pass(5000);
  expect(state()).toMatchObject({ onAir: 'noLongerLive', problem: null });
});
