import { mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as settle } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { PUSHES } from '../../../protocol/bridge.ts';
import { NOT_CAPTURING, type CaptureStatus } from '../../../protocol/captureProtocol.ts';
import { addPart } from '../../recordings/noteOperations.ts';
import { realNotesClocks } from '../../recordings/notesClocks.ts';
import { notesToJson } from '../../recordings/recordingNotes.ts';
import { createHandChildren } from '../../../testing/processes/handChildren.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { newNotes } from '../../../testing/newNotes.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { until } from '../../../testing/until.ts';
import { createCaptureWatch } from './captureWatch.ts';
import { followTheWakes } from '../computer/wakes.ts';
import { createFinishingWatch } from './finishingWatch.ts';
import { createQuestionWatch, letGoOfAQuestionLeftTwelveHours } from './questionLeftTwelveHours.ts';

const READY = { kind: 'ready', processId: 1, ffmpeg: 'that of the test' };
const RECORDING = 'abc-1234-20261014T090507Z';
const LAST_RECORDED_AT = Date.parse('2026-10-14T10:00:00Z');
const TWELVE_HOURS = 12 * 3_600_000;
const ASKED: CaptureStatus = {
  ...NOT_CAPTURING,
  phase: 'resuming',
  recording: RECORDING,
  answerWanted: { because: 'slept', lostAtClock: 1, backAtClock: 2 },
};

function holds(pid: number | null, recording: string | null, broadcasting: boolean) {
  return { said: true, recording, pid, broadcasting };
}

const clock = () => LAST_RECORDED_AT;

/** Both watches, joined as in the main process, over processes that a test plays. */
async function aBench() {
  const captures = createHandChildren();
  const finishings = createHandChildren();
  const timers = createHandTimers();
  const runFolder = temporaryFolder();
  const pushed: string[] = [];
  const happenings = new Map<string, () => void>();
  const on = (event: string, listener: () => void) => void happenings.set(event, listener);

  const captureWatch = createCaptureWatch({
    startTheProcess: captures.start,
    tellTheScreens: { status() {}, level() {} },
    statusChanged: (status) => questionWatch.captureSays(status),
    heldChanged: () => finishingWatch.heldChanged(),
    showTheWindow() {},
    log() {},
    timers,
  });
  const finishingWatch = createFinishingWatch({
    startTheProcess: finishings.start,
    whatTheCaptureHolds: captureWatch.held,
    recordingsChanged() {},
    log() {},
    vorbelsAddress: 'https://vorbels.example',
    developmentRun: false,
    timers,
  });
  const questionWatch = createQuestionWatch({ runFolder, captureWatch, log() {}, clock }, timers);
  const screens = { push: (channel: string) => void pushed.push(channel) };
  followTheWakes({ on }, { finishingWatch, questionWatch, screens });
  const passes = async (milliseconds = 0) => {
    timers.pass(milliseconds);
    await settle();
  };
  questionWatch.start();
  finishingWatch.start();
  finishings.last().says(READY);
  return {
    captureWatch,
    captures,
    finishings,
    runFolder,
    pushed,
    passes,
    happens: (event: string) => happenings.get(event)?.(),
    /** What the finishing has been told of the capture since the last look. */
    async heard() {
      await passes();
      const told = finishings.last().told();
      return told.flatMap(({ kind, held, because }) =>
        kind === 'held' ? [held] : kind === 'run' ? [because] : [],
      );
    },
    async says(status: CaptureStatus) {
      captures.last().says({ kind: 'status', status });
      await passes();
    },
  };
}

test('the finishing hears what each capture process holds, and that nothing is known until it says', async () => {
  const { captureWatch, captures, heard, says } = await aBench();
  captureWatch.start();
  captures.last().says(READY);
  expect(await heard()).toEqual([{ said: false }]);
  captures.last().says({ kind: 'answer', id: 1, ok: true, status: NOT_CAPTURING });
  expect(await heard()).toEqual([holds(1, null, false), 'broadcastingEnded']);
  await says({ ...ASKED, phase: 'prepared' });
  await says({ ...ASKED, phase: 'live' });
  expect(await heard()).toEqual([holds(1, RECORDING, true)]);
  await says(ASKED);
  expect(await heard()).toEqual([holds(1, RECORDING, false), 'broadcastingEnded']);
  await says({ ...ASKED, sendingToWowza: true });
  expect(await heard()).toEqual([holds(1, RECORDING, true)]);

  const resumed = captureWatch.ask({
    call: 'resume',
    recording: RECORDING,
    vorbelsAddress: 'https://vorbels.example',
  });
  expect(await heard()).toEqual([{ said: false }]);
  captures.last().says({ kind: 'answer', id: 2, ok: true });
  expect(await resumed).toEqual({ ok: true });
  expect(await heard()).toEqual([]);
  await says({ ...ASKED, answerWanted: null });
  expect(await heard()).toEqual([holds(1, RECORDING, true)]);

  // The meeting is not over: the next process is there at once, and may carry it on.
  captures.last().exits();
  expect(await heard()).toEqual([{ said: false }]);
  await says({ ...ASKED, answerWanted: null });
  expect(await heard()).toEqual([holds(2, RECORDING, true)]);

  captureWatch.end();
  captures.last().exits();
  expect(await heard()).toEqual([holds(null, null, false), 'broadcastingEnded']);
});

test('a wake is told, the send is cut, and a question left open is let go of once the capture knows', async () => {
  const bench = await aBench();
  const { captureWatch, captures, finishings, happens, says, passes } = bench;
  const leftSince = LAST_RECORDED_AT - 13 * 3_600_000;
  aRecordingLastWrittenAt(leftSince, bench.runFolder);
  captureWatch.start();
  captures.last().says(READY);
  await says({ ...ASKED, phase: 'live' });
  finishings.last().told();
  happens('resume');
  expect(bench.pushed).toEqual([PUSHES.onWaking]);
  expect(finishings.last().told()).toMatchObject([
    { kind: 'cut', quitting: false },
    { kind: 'run', because: 'theComputerWoke' },
  ]);
  const letGo = () =>
    captures
      .last()
      .told()
      .some(({ call }) => call === 'letTheRecordingGo');
  await says({ ...ASKED, phase: 'live' });
  await says(ASKED);
  await until('the wake to have it let go', letGo);
  await passes(3_600_000);
  await until('the hour to have it let go again', letGo);
});

test.each([
  { leftFor: TWELVE_HOURS + 1, isLetGo: true },
  { leftFor: TWELVE_HOURS, isLetGo: false },
  { leftFor: -1, isLetGo: false },
  { leftFor: TWELVE_HOURS + 1, meanwhile: { ...ASKED, sendingToWowza: true }, isLetGo: false },
])('a question open for $leftFor ms is let go of: $isLetGo', async (tried) => {
  const { leftFor, meanwhile = ASKED, isLetGo } = tried;
  const runFolder = temporaryFolder();
  aRecordingLastWrittenAt(LAST_RECORDED_AT, runFolder);
  const statuses = [ASKED, meanwhile];
  const asked: unknown[] = [];
  await letGoOfAQuestionLeftTwelveHours({
    runFolder,
    captureWatch: {
      latestStatus: () => statuses.shift() ?? NOT_CAPTURING,
      async ask({ call }) {
        asked.push(call);
        return { ok: true };
      },
    },
    log() {},
    clock: () => LAST_RECORDED_AT + leftFor,
  });
  expect(asked).toEqual(isLetGo ? ['letTheRecordingGo'] : []);
});

function aRecordingLastWrittenAt(atClock: number, runFolder: string): void {
  const folder = join(runFolder, 'recordings', RECORDING);
  const part = join(folder, 'part-1.aac');
  mkdirSync(folder, { recursive: true });
  const notes = newNotes();
  addPart(notes, 'part-1.aac', realNotesClocks('a'), true);
  writeFileSync(join(folder, 'journal.json'), notesToJson(notes));
  writeFileSync(part, '');
  utimesSync(part, atClock / 1000, atClock / 1000);
}
