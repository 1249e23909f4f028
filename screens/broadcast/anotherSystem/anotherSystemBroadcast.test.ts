import { setImmediate as settled } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import type { StreamHealth } from '../../vorbels/broadcasts/streamHealth.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { createAnotherSystemBroadcast, type SoundFrom } from './anotherSystemBroadcast.ts';
import { judgeOnAirFromTheStream } from './judgeOnAir.ts';
import { splitPublishAddress } from './publishDetails.ts';

const STREAM: StreamHealth = {
  state: 'live',
  since: null,
  checkedAt: null,
  bytesInRate: 8000,
  pushConnected: true,
  pictureArriving: null,
  roomConnected: null,
  pausedInTeams: null,
};
const OFFLINE: ControlRow = {
  action: 'offline',
  meetingId: null,
  lastMeetingId: null,
  public: true,
  startedAtMs: null,
};
const PLANNING = { id: 7, title: 'Planning', venue: null, day: '', time: '', transcribed: null };

test.each([
  [10_000, { bytesInRate: 0 }, 'starting'],
  [25_000, { bytesInRate: 0 }, 'notReaching'],
  [25_000, { pushConnected: false }, 'notReachingListeners'],
  [25_000, {}, 'onAir'],
  [25_000, { state: 'starting' }, 'notConfirmed'],
  [25_000, null, 'notConfirmed'],
] as const)('%i ms after going live, a stream of %o is %s', (since, change, judgement) => {
  const answer = change && { ...STREAM, ...change };
  const facts = { stillLive: true, answer, millisecondsSinceGoLive: since };
  expect(judgeOnAirFromTheStream(facts)).toBe(judgement);
});

test('an address that is split into two fields shows no sign-in', () => {
  expect(splitPublishAddress('rtmps://u:p@host:443/northwick/room', 'u', '')).toEqual({
    server: 'rtmps://host:443/northwick',
    streamName: 'room',
    user: 'u',
    password: null,
  });
});

async function startAnother(soundFrom: SoundFrom, row: Partial<ControlRow> = {}) {
  const timers = createHandTimers();
  const said: string[] = [];
  let now = 0;
  const asked = (what: string) => Promise.resolve(void said.push(what));
  const vorbels = {
    row: { ...OFFLINE, ...row },
    stream: STREAM as StreamHealth | null,
    publishAddressFor: () => 'rtmps://host:443/northwick/room',
    readControlRow: () => Promise.resolve(vorbels.row),
    readWhereToPublish: () => Promise.resolve({ address: null, user: null, password: null }),
    readStreamHealth: () => Promise.resolve(vorbels.stream),
    prepareMeeting: () => asked('prepare'),
    unprepareMeeting: () => asked('unprepare'),
    startMeeting: (_: number, { video }: { video?: boolean } = {}) =>
      asked(`start ${video}`).then(() => ({ reachesListeners: true })),
    stopMeeting: () => asked('stop'),
  };
  const broadcast = createAnotherSystemBroadcast({
    vorbels,
    thisDevice: {
      switchesFor: () => {},
      endTheCaptureKeepingItPrepared: () => Promise.resolve(false),
      broadcastFromThisDevice: () => {},
      showTheStopFromAnotherSystem: ({ stopTaken }) => void said.push(`stopped ${stopTaken}`),
      holds: (isSo) => void said.push(`holds ${isSo}`),
      readTheRow: () => vorbels.readControlRow(),
    },
    readSoundFrom: () => Promise.resolve(soundFrom),
    keepSoundFrom: () => Promise.resolve(),
    checkSession: () => void said.push('session'),
    timers,
    monotonicNow: () => now,
  });
  onTestFinished(() => broadcast.end());
  async function pass(milliseconds: number): Promise<void> {
    for (let left = milliseconds; left >= 0; left -= 1000) {
      await settled();
      if (left === 0) return;
      now += 1000;
      timers.pass(1000);
    }
  }
  broadcast.follow({ meetings: { read: 'loaded', meetings: [PLANNING] }, captureIdle: true });
  await pass(0);
  return { broadcast, vorbels, said, pass };
}

test('a meeting from another system is prepared, taken live with its picture, and stopped', async () => {
  const { broadcast, vorbels, said, pass } = await startAnother('anotherSystem');
  broadcast.actions.broadcast(PLANNING);
  await pass(0);
  vorbels.row = { ...OFFLINE, meetingId: 7 };
  broadcast.actions.setVideo(true);
  broadcast.actions.start();
  await pass(0);
  vorbels.row = { ...OFFLINE, action: 'streaming', meetingId: 7 };
  await pass(5000);
  expect(broadcast.state()).toMatchObject({ phase: 'live', onAir: 'onAir', arriving: true });
  broadcast.actions.stop();
  await pass(0);
  expect(broadcast.state().phase).toBe('idle');
  expect(said.filter((what) => !what.startsWith('holds'))).toEqual([
    'prepare',
    'start true',
    'stop',
    'stopped confirmed',
  ]);
});

test('a page that is loaded again takes up the meeting under way, and ignores late answers', async () => {
  const live = { action: 'streaming', meetingId: 7 };
  const { broadcast, vorbels, said, pass } = await startAnother('anotherSystem', live);
  expect(broadcast.state()).toMatchObject({
    phase: 'live',
    meetingTitle: 'Planning',
    onAir: 'onAir',
  });
  expect(said.at(-1)).toBe('holds true');
  vorbels.stream = null;
  await pass(16_000);
  expect(broadcast.state()).toMatchObject({ stream: null, onAir: 'notConfirmed' });
});

test('an answer changes nothing when a later one came first, or when the meeting was let go', async () => {
  const live = { action: 'streaming', meetingId: 7 };
  const { broadcast, vorbels, said, pass } = await startAnother('anotherSystem', live);
  const { readStreamHealth } = vorbels;
  const older = Promise.withResolvers<StreamHealth>();
  vorbels.readStreamHealth = () => older.promise;
  await pass(5000);
  vorbels.readStreamHealth = readStreamHealth;
  await pass(5000);
  older.resolve({ ...STREAM, bytesInRate: 0 });
  await pass(0);
  expect(broadcast.state().onAir).toBe('onAir');

  broadcast.actions.stop();
  await pass(0);
  broadcast.actions.stop();
  vorbels.readWhereToPublish = () => Promise.reject(new VorbelsError(500, 'Trouble.'));
  broadcast.actions.takeOver(PLANNING);
  broadcast.actions.handBack();
  await pass(0);
  expect(broadcast.state().problem).toBeNull();
  expect(said.filter((what) => what.startsWith('stopped'))).toHaveLength(1);
});

test('a reading from before a meeting was prepared again does not undo that', async () => {
  const { broadcast, vorbels, pass } = await startAnother('anotherSystem', { meetingId: 7 });
  vorbels.row = OFFLINE;
  await pass(5000);
  expect(broadcast.state().noLongerPrepared).toBe(true);
  const { readControlRow } = vorbels;
  const older = Promise.withResolvers<ControlRow>();
  vorbels.readControlRow = () => older.promise;
  await pass(5000);
  vorbels.readControlRow = readControlRow;
  broadcast.actions.prepareAgain();
  await pass(0);
  older.resolve(OFFLINE);
  await pass(0);
  expect(broadcast.state()).toMatchObject({ phase: 'prepared', noLongerPrepared: false });
});

test('the question whether to replace another meeting closes when this meeting is cancelled', async () => {
  const { broadcast, vorbels, pass } = await startAnother('anotherSystem', { meetingId: 7 });
  vorbels.row = { ...OFFLINE, meetingId: 8 };
  broadcast.actions.prepareAgain();
  await pass(0);
  expect(broadcast.state()).toMatchObject({ phase: 'prepared', askingAbout: { id: 7 } });
  broadcast.actions.cancel();
  await pass(0);
  expect(broadcast.state()).toMatchObject({ phase: 'idle', askingAbout: null });
});

test('an answer counts even when vorbels takes longer than the time between two reads', async () => {
  const live = { action: 'streaming', meetingId: 7 };
  const { broadcast, vorbels, pass } = await startAnother('anotherSystem', live);
  const slow = Promise.withResolvers<ControlRow>();
  vorbels.readControlRow = () => slow.promise;
  await pass(5000);
  vorbels.readControlRow = () => new Promise(() => {});
  await pass(5000);
  slow.resolve(OFFLINE);
  await pass(0);
  expect(broadcast.state().onAir).toBe('noLongerLive');
});

test('a meeting that went live is shown on air although the answer was lost, and Cancel does not hide it', async () => {
  const { broadcast, vorbels, said, pass } = await startAnother('anotherSystem', { meetingId: 7 });
  vorbels.startMeeting = () => {
    vorbels.row = { ...OFFLINE, action: 'streaming', meetingId: 7 };
    return Promise.reject(new VorbelsError(null, 'No answer.'));
  };
  broadcast.actions.start();
  await pass(0);
  broadcast.actions.cancel();
  await pass(0);
  expect(broadcast.state().phase).toBe('prepared');
  await pass(5000);
  expect(broadcast.state()).toMatchObject({ phase: 'live', onAir: 'onAir', problem: null });
  broadcast.actions.stop();
  await pass(0);
  expect(said.at(-1)).toBe('holds false');
  expect(said).toContain('stop');
});

test('nothing begins for a person who has left', async () => {
  const { broadcast, said, pass } = await startAnother('anotherSystem', { meetingId: 7 });
  broadcast.actions.start();
  broadcast.end();
  await pass(0);
  expect(said.filter((what) => !what.startsWith('holds'))).toEqual([]);
});

test('after a lost answer, the control row decides what happened', async () => {
  const { broadcast, vorbels, pass } = await startAnother('anotherSystem');
  vorbels.prepareMeeting = () => Promise.reject(new VorbelsError(null, 'No answer.'));
  broadcast.actions.broadcast(PLANNING);
  await pass(0);
  expect(broadcast.state().problem).toBe('Ondraval did not get the meeting ready. Try again.');
  vorbels.prepareMeeting = () => {
    vorbels.row = { ...OFFLINE, meetingId: 7 };
    return Promise.reject(new VorbelsError(503, 'Trouble.'));
  };
  broadcast.actions.broadcast(PLANNING);
  await pass(0);
  expect(broadcast.state()).toMatchObject({ phase: 'prepared', problem: null });
});

test('when a stop is not confirmed, the meeting stays live and can be stopped again', async () => {
  const live = { action: 'streaming', meetingId: 7 };
  const { broadcast, vorbels, pass } = await startAnother('anotherSystem', live);
  vorbels.stopMeeting = () => Promise.reject(new VorbelsError(500, 'Trouble.'));
  broadcast.actions.stop();
  await pass(0);
  expect(broadcast.state()).toMatchObject({
    phase: 'live',
    problem: expect.stringMatching(/^Ondraval has not confirmed the stop/),
  });
});

test("the meeting shows a colleague's pause in Teams, and gives way to another meeting on air", async () => {
  const live = { action: 'streaming', meetingId: 7 };
  const { broadcast, vorbels, pass } = await startAnother('anotherSystem', live);
  vorbels.row = { ...OFFLINE, action: 'paused', meetingId: 7 };
  await pass(5000);
  expect(broadcast.state().onAir).toBe('paused');

  const prepared = await startAnother('anotherSystem', { meetingId: 7 });
  prepared.vorbels.row = { ...OFFLINE, action: 'streaming', meetingId: 8 };
  await prepared.pass(5000);
  expect(prepared.broadcast.state()).toMatchObject({
    phase: 'idle',
    problem: expect.stringMatching(/^This device stopped getting .*Planning.* ready/),
  });
});
