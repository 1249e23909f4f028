/*
 * Loses a capture process and lets a second one take its meeting up, to pin down when the room is
 * recorded, when anything is sent and which parts count as the meeting's. Before each test one
 * bench records a second and is left without a Stop. nextCapture then opens another bench on the
 * same run folder, with a later clock and, where wanted, altered notes, so the two share nothing
 * but the files on disk. The tests drive the host through resume and the calls that may follow it,
 * then check its status, the notes and the log lines.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { AnswerWanted } from '../../../../protocol/captureProtocol.ts';
import {
  BENCH_OPENS_AT_CLOCK,
  MEETING_TO_PREPARE,
  createHostBench,
  type HostBench,
} from '../../../../testing/benches/hostBench.ts';
import {
  MESSAGE_ADDRESS_CANNOT_BE_USED,
  MESSAGE_NOT_CARRIED_ON,
  MESSAGE_NOWHERE_TO_SEND,
} from '../callReaders.ts';
import { notesToJson, type NotesOfARecording } from '../../../recordings/recordingNotes.ts';
import { recordingFolder } from '../../../recordings/recordingsFolder.ts';
import {
  MESSAGE_ANSWER_WANTED,
  MESSAGE_NOT_LIVE_NOW,
  MESSAGE_STOPPED_BEFORE_IT_BEGAN,
  MESSAGE_WRITER_STILL_RUNNING,
} from '../answers.ts';
import { THE_TONE } from '../../sound/soundSource.ts';
import type { CaptureHostParts, SourceChoice } from '../captureHostParts.ts';

const TAKEN = { ok: true };
const { vorbelsAddress } = MEETING_TO_PREPARE;
/**
 * The loss and the return are at the same moment, so this question adds no long gap of its own.
 * How long the meeting was lost is set by the delay given to nextCapture.
 */
const QUESTION: AnswerWanted = {
  because: 'slept',
  lostAtClock: BENCH_OPENS_AT_CLOCK,
  backAtClock: BENCH_OPENS_AT_CLOCK,
};

let runFolder: string;
let id: string;
let folder: string;

/** A capture process that was killed with a second of the meeting recorded. */
beforeEach(async () => {
  // This host is never told to stop, so its notes stay live and can be taken up again.
  const lost = createHostBench();
  await lost.goLive();
  await lost.record(1);
  id = lost.host.status().recording ?? '';
  runFolder = lost.runFolder;
  folder = recordingFolder(runFolder, id);
  // The tests start from the notes on disk, so this waits until the file itself says that the
  // first part was sent.
  await expect.poll(async () => (await lost.notes(id)).parts[0]?.sentToWowza).toBe(true);
});

/**
 * The notes are rewritten before the bench is handed back, so a resume sees the change. Each field
 * in the change replaces the whole field in the notes.
 */
async function nextCapture(
  afterMilliseconds: number,
  change: Partial<NotesOfARecording> = {},
  parts: Partial<CaptureHostParts> = {},
): Promise<HostBench> {
  const opensAt = BENCH_OPENS_AT_CLOCK + afterMilliseconds;
  const bench = createHostBench({ runFolder, ...parts }, opensAt);
  const notes = { ...(await bench.notes(id)), ...change };
  writeFileSync(join(folder, 'journal.json'), notesToJson(notes));
  return bench;
}

test('a meeting that vorbels still has is recorded at once, and sent again on the word of the screens', async () => {
  const bench = await nextCapture(20_000);
  const { host } = bench;
  expect(await host.resume(id, vorbelsAddress)).toEqual(TAKEN);
  await bench.record(1);
  bench.tick();
  // The two recorded seconds are one from the lost capture and one from this one. The times show
  // that only what came after the return, 20 seconds on, is still unconfirmed.
  expect(bench.told.at(-1)).toMatchObject({
    phase: 'resuming',
    meetingTitle: 'Planning',
    recording: id,
    beganAgainAt: BENCH_OPENS_AT_CLOCK + 20_000,
    unconfirmedSince: BENCH_OPENS_AT_CLOCK + 20_000,
    recordedSeconds: 2,
    sendingToWowza: false,
    answerWanted: null,
  });
  expect(bench.tries).toHaveLength(0);
  // With no question waiting this answer is accepted and does nothing, so the phase does not move.
  expect(await host.carryOnAfterTheQuestion(MEETING_TO_PREPARE)).toEqual(TAKEN);
  expect(host.status().phase).toBe('resuming');

  // A refused address leaves the meeting resuming, so the next connect can still succeed.
  expect(await host.connect({ ...MEETING_TO_PREPARE, publishAddress: '' })).toMatchObject({
    message: MESSAGE_NOWHERE_TO_SEND,
  });
  expect(await host.connect(MEETING_TO_PREPARE)).toEqual(TAKEN);
  expect(bench.asked).toEqual(['watchTheStream', 'askWhenTheBroadcastStarted']);
  // The time live runs on from the first capture: 20 seconds until this bench opened and 1 second
  // since.
  expect(host.status()).toMatchObject({
    phase: 'live',
    liveForSeconds: 21,
    attempt: 1,
    unconfirmedSince: 0,
  });
  bench.lastTry().accepted();
  host.stop(false, 'broadcastPage');
  await bench.over();
  expect(await bench.notes(id)).toMatchObject({
    state: 'stopped',
    parts: [{ confirmed: true }, { confirmed: true }],
    evidence: null,
  });
});

test('while a question waits, only the answer to it carries the meeting on', async () => {
  // One millisecond short of ten minutes still counts as a recent loss, so the room is recorded
  // although the question waits.
  const bench = await nextCapture(599_999, { answerWanted: QUESTION });
  const { host } = bench;
  await host.resume(id, vorbelsAddress);
  expect(bench.windowShown).toHaveLength(1);
  await bench.record(1);
  expect(await host.connect(MEETING_TO_PREPARE)).toMatchObject({ message: MESSAGE_ANSWER_WANTED });
  const nowhere = { ...MEETING_TO_PREPARE, publishAddress: 'rtmp://wowza.example/live/abc' };
  expect(await host.carryOnAfterTheQuestion(nowhere)).toMatchObject({
    message: MESSAGE_ADDRESS_CANNOT_BE_USED,
  });
  // The address is read before the answer is noted, so an answer with an unusable address does not
  // use the question up.
  expect(host.status().answerWanted).toEqual(QUESTION);
  expect(await host.carryOnAfterTheQuestion(MEETING_TO_PREPARE)).toEqual(TAKEN);
  expect(host.status()).toMatchObject({ phase: 'live', answerWanted: null });
});

test('a meeting carried on says for how long listeners heard nothing, and not how long it connected', async () => {
  const bench = await nextCapture(0, { answerWanted: QUESTION });
  await bench.host.resume(id, vorbelsAddress);
  bench.tick(300);
  await bench.host.carryOnAfterTheQuestion(MEETING_TO_PREPARE);
  bench.lastTry().accepted();
  bench.tick(21);
  bench.vorbelsSaysOfTheStream({});
  // The silence is counted from the loss until the stream is heard again: 300 seconds of waiting
  // for the answer and 21 of connecting make 321.
  expect(bench.host.status()).toMatchObject({ onAir: 'onAir', lostForSeconds: 321 });
});

test('a sleep found while a meeting is connected again leaves it with a question, and unsent', async () => {
  const bench = await nextCapture(20_000);
  const { host } = bench;
  await host.resume(id, vorbelsAddress);
  // The call is not awaited, because the sleep has to come while the connection is being made. The
  // meeting is live already at this point, as carryOn makes it so before its first wait.
  const connecting = host.connect(MEETING_TO_PREPARE);
  expect(host.status().phase).toBe('live');
  host.power('suspend', bench.clocks.wall, 1);
  expect(await connecting).toEqual({ ok: false, message: MESSAGE_ANSWER_WANTED });
  expect(host.status()).toMatchObject({
    phase: 'resuming',
    answerWanted: { because: 'slept' },
    sendingToWowza: false,
  });
});

// The two rows reach ten minutes in different ways. In the first the capture last ran 600000 ms
// before this one opened. In the second it ran on until just now, and only the question's own
// times show the long gap.
test.each<[string, Partial<NotesOfARecording>]>([
  ['lost ten minutes ago', { answerWanted: QUESTION }],
  [
    'that the computer has slept through',
    {
      answerWanted: { ...QUESTION, backAtClock: BENCH_OPENS_AT_CLOCK + 600_000 },
      lastRanAtClock: BENCH_OPENS_AT_CLOCK + 600_000,
    },
  ],
])(
  'with a question waiting, a meeting %s is recorded only from the answer on',
  async (_what, noted) => {
    const bench = await nextCapture(600_000, noted);
    await bench.host.resume(id, vorbelsAddress);
    expect(bench.host.status()).toMatchObject({ phase: 'resuming', beganAgainAt: 0 });
    bench.tick();
    await bench.host.carryOnAfterTheQuestion(MEETING_TO_PREPARE);
    // The recording begins with the answer, one tick of 1000 ms after the bench opened at 600000.
    expect(bench.host.status().beganAgainAt).toBe(BENCH_OPENS_AT_CLOCK + 601_000);
  },
);

test('with the word that it still goes on, such a meeting is recorded, and the question stays', async () => {
  const bench = await nextCapture(600_000, { answerWanted: QUESTION });
  await bench.host.resume(id, vorbelsAddress);
  // False means that no Stop follows, so the room is recorded from here on. The word also confirms
  // what is recorded, which is why unconfirmedSince is 0 while the question stays.
  bench.host.stillGoingOn(false);
  await bench.record(1);
  expect(bench.host.status()).toMatchObject({
    phase: 'resuming',
    answerWanted: QUESTION,
    beganAgainAt: BENCH_OPENS_AT_CLOCK + 600_000,
    unconfirmedSince: 0,
    sendingToWowza: false,
  });
});

test('a long sleep while a meeting is being taken up again leaves the room unrecorded', async () => {
  // The promise holds the resume at its choice of a source, so that the sleep and the wake both
  // fall inside it.
  const choice = Promise.withResolvers<SourceChoice>();
  const asleepAt = BENCH_OPENS_AT_CLOCK + 20_000;
  const bench = await nextCapture(
    20_000,
    {},
    {
      chooseTheSource: () => choice.promise,
      powerEventsAfter: async () => ({
        first: { number: 1, what: 'suspend', atClock: asleepAt },
        highest: 2,
      }),
    },
  );
  const resuming = bench.host.resume(id, vorbelsAddress);
  bench.host.power('suspend', asleepAt, 1);
  // 600000 ms is exactly ten minutes, the shortest gap after which nothing is recorded until
  // someone answers.
  bench.pass(600_000);
  bench.host.power('resume', bench.clocks.wall, 2);
  bench.tick();
  choice.resolve({ source: THE_TONE });
  expect(await resuming).toEqual(TAKEN);
  expect(bench.host.status()).toMatchObject({
    answerWanted: { because: 'slept', lostAtClock: asleepAt },
    beganAgainAt: 0,
  });
});

test.each([
  { what: 'vouches for nothing since the loss', stillGoingOn: false },
  { what: 'keeps all, if the officer says so', stillGoingOn: true },
])('a Stop while a question waits $what', async ({ stillGoingOn }) => {
  const bench = await nextCapture(20_000, { answerWanted: QUESTION });
  await bench.host.resume(id, vorbelsAddress);
  await bench.record(1);
  // Only the officer's word confirms the part recorded since the loss. A Stop alone ends the
  // recording and leaves that part unconfirmed.
  if (stillGoingOn) bench.host.stillGoingOn(true);
  expect(bench.host.status()).toMatchObject({ phase: 'resuming', sendingToWowza: false });
  bench.host.stop(false, 'broadcastPage');
  await bench.over();
  expect(await bench.notes(id)).toMatchObject({
    state: 'stopped',
    answerWanted: QUESTION,
    parts: [{ confirmed: true }, { confirmed: stillGoingOn }],
  });
});

test('what was recorded before a long sleep is asked about the next day, and kept if the officer says so', async () => {
  const bench = await nextCapture(20_000, { answerWanted: QUESTION });
  const { host, clocks } = bench;
  await host.resume(id, vorbelsAddress);
  await bench.record(61);
  host.power('suspend', clocks.wall, 1);
  // The sleep lasts ten hours. Recording ceases, so beganAgainAt falls to 0, but unconfirmedSince
  // keeps the time of the first return, so the minute recorded before the sleep can still be
  // confirmed.
  bench.pass(36_000_000);
  host.power('resume', clocks.wall, 2);
  const { beganAgainAt, unconfirmedSince } = host.status();
  expect([beganAgainAt, unconfirmedSince]).toEqual([0, BENCH_OPENS_AT_CLOCK + 20_000]);
  host.stillGoingOn(true);
  host.stop(false, 'broadcastPage');
  await bench.over();
  expect((await bench.notes(id)).parts).toMatchObject([{ confirmed: true }, { confirmed: true }]);
});

test.each<[string, Partial<NotesOfARecording>, boolean]>([
  ['the meeting goes on', {}, true],
  ['a question waits', { answerWanted: QUESTION }, false],
])(
  'a Stop that comes while a resume chooses what to read is noted: %s',
  async (_what, change, confirmsEveryPart) => {
    const choice = Promise.withResolvers<SourceChoice>();
    const bench = await nextCapture(20_000, change, { chooseTheSource: () => choice.promise });
    const notes = await bench.notes(id);
    // The only part is marked unconfirmed by hand, so that the notes show whether the Stop
    // confirmed it. No second part appears, as the resume is refused before it records.
    notes.parts[0]!.confirmed = false;
    writeFileSync(join(folder, 'journal.json'), notesToJson(notes));
    const resuming = bench.host.resume(id, vorbelsAddress);
    expect(bench.host.stop(false, 'broadcastPage')).toEqual(TAKEN);
    choice.resolve({ source: THE_TONE });
    expect(await resuming).toMatchObject({ message: MESSAGE_STOPPED_BEFORE_IT_BEGAN });
    expect(await bench.notes(id)).toMatchObject({
      state: 'stopped',
      stopPressedAtClock: BENCH_OPENS_AT_CLOCK + 20_000,
      parts: [{ confirmed: confirmsEveryPart }],
    });
  },
);

test('the end of the process while a resume chooses what to read is no Stop', async () => {
  const choice = Promise.withResolvers<SourceChoice>();
  const bench = await nextCapture(20_000, {}, { chooseTheSource: () => choice.promise });
  const resuming = bench.host.resume(id, vorbelsAddress);
  void bench.host.stopEverything('the app is quitting');
  choice.resolve({ source: THE_TONE });
  expect(await resuming).toMatchObject({ message: MESSAGE_STOPPED_BEFORE_IT_BEGAN });
  // The notes are still live, so a later capture can take the meeting up. The resume gets the same
  // message as after a real Stop, and only the notes tell the two apart.
  expect((await bench.notes(id)).state).toBe('live');
});

test('giving a meeting up takes what came after the loss out of it, and keeps the sound', async () => {
  const bench = await nextCapture(20_000);
  const { host } = bench;
  await host.resume(id, vorbelsAddress);
  await bench.record(1);
  expect(host.giveUp()).toEqual(TAKEN);
  await bench.over();
  expect(bench.told.at(-2)).toMatchObject({ ended: 'notCarriedOn', unconfirmedSince: 0 });
  expect(await bench.notes(id)).toMatchObject({ state: 'live', parts: [{ file: 'part-1.aac' }] });
  // The second part is renamed and not deleted, while the notes go back to naming the first part
  // alone.
  const aside = `part-2.aac.stray-${BENCH_OPENS_AT_CLOCK + 20_000}`;
  expect(readdirSync(folder).sort()).toEqual(['journal.json', 'part-1.aac', aside]);
  expect(bench.said('moved aside part-2.aac, recorded after the meeting was over')).toBe(true);
});

test('a recording whose question waited twelve hours is let go with every part', async () => {
  const bench = await nextCapture(20_000, { answerWanted: QUESTION });
  const { host } = bench;
  // The first call comes before any resume, so there is no question in hand: it is accepted,
  // logged and changes nothing.
  expect(host.letTheRecordingGo()).toEqual(TAKEN);
  expect(bench.said('let the recording go while idle, with no question waiting')).toBe(true);
  await host.resume(id, vorbelsAddress);
  await bench.record(1);
  host.letTheRecordingGo();
  await bench.over();
  expect(bench.told.at(-2)?.ended).toBe('stopped');
  // The notes stay live with the question in them, and the second part is kept but not confirmed.
  expect(await bench.notes(id)).toMatchObject({
    state: 'live',
    answerWanted: QUESTION,
    parts: [{ confirmed: true }, { confirmed: false }],
  });
});

test.each([
  {
    what: 'a pause',
    noted: { pausedAtClock: BENCH_OPENS_AT_CLOCK + 5000 },
    shown: { paused: true, pausedForSeconds: 15 },
    instead: 'replaced by silence',
  },
  {
    what: 'the adjournment sound',
    noted: { adjournmentSound: true },
    shown: { adjournmentSound: true },
    instead: 'replaced by the adjournment sound',
  },
])('$what goes on when the meeting is carried on, from its first frame', async (how) => {
  const bench = await nextCapture(20_000, how.noted);
  await bench.host.resume(id, vorbelsAddress);
  expect(bench.host.status()).toMatchObject(how.shown);
  const replaced = bench.lines.findIndex((line) => line.includes(how.instead));
  const recorded = bench.lines.findIndex((line) => line.startsWith('sound: the gate opened'));
  // findIndex gives -1 for a missing line, which would pass the comparison below, so the line must
  // be found first. The order matters because a gate opened before the replacement would let the
  // room into the first frames.
  expect(replaced).toBeGreaterThan(0);
  expect(replaced).toBeLessThan(recorded);
});

test('a recording of the room alone goes on as it began, and no question is asked of it', async () => {
  const change = { made: 'recordedWithoutOndraval', meetingId: 0, answerWanted: null } as const;
  // An hour's loss and a system that cannot tell of its last wake make no difference here, since
  // resume asks no question of a recording of the room alone.
  const bench = await nextCapture(3_600_000, change, { lastWokeAtClock: async () => 'cannotTell' });
  await bench.host.resume(id, vorbelsAddress);
  await bench.record(1);
  expect(bench.host.status()).toMatchObject({
    phase: 'recordingOnly',
    answerWanted: null,
    recordedSeconds: 2,
    beganAgainAt: BENCH_OPENS_AT_CLOCK + 3_600_000,
  });
  expect(await bench.host.connect(MEETING_TO_PREPARE)).toMatchObject({
    message: MESSAGE_NOT_LIVE_NOW,
  });
  await bench.host.stopEverything('the test is over');
  // Both parts are confirmed although nobody vouched for them.
  expect((await bench.notes(id)).parts).toMatchObject([{ confirmed: true }, { confirmed: true }]);
});

// The benches are made by functions because the table is built before beforeEach has set the run
// folder and the recording's folder.
test.each<[string, () => Promise<HostBench>, string]>([
  ['stopped', () => nextCapture(20_000, { state: 'stopped' }), MESSAGE_NOT_CARRIED_ON],
  [
    'marked as stopped',
    async () => {
      // The notes still say live in this row, so the marker file alone has to be enough to refuse
      // the recording.
      writeFileSync(join(folder, 'stopped-leaving-out'), '');
      return nextCapture(20_000);
    },
    MESSAGE_NOT_CARRIED_ON,
  ],
  [
    'still written by the capture before',
    () => nextCapture(20_000, {}, { writerMayStillBeRunning: () => true }),
    MESSAGE_WRITER_STILL_RUNNING,
  ],
])('a recording that is %s is not carried on', async (_what, make, message) => {
  const bench = await make();
  expect(await bench.host.resume(id, vorbelsAddress)).toEqual({ ok: false, message });
  expect(await bench.host.resume('abc-99-20261014T090507Z', vorbelsAddress)).toMatchObject({
    message: MESSAGE_NOT_CARRIED_ON,
  });
  expect(bench.host.status().phase).toBe('idle');
});
