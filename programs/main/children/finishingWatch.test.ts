import { setImmediate as settle } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { HeldByTheCapture } from '../../../protocol/finishProtocol.ts';
import { createHandChildren } from '../../../testing/processes/handChildren.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import {
  createFinishingWatch,
  MESSAGE_FINISHING_ENDED,
  MESSAGE_FINISHING_NOT_ANSWERING,
  MESSAGE_FINISHING_NOT_READY,
} from './finishingWatch.ts';
import { MESSAGE_STOP_NOT_YET_NOTED } from './stopsInHand.ts';

const READY = { kind: 'ready', processId: 1, ffmpeg: 'that of the test' };
const RECORDING = 'abc-1-20261014T090507Z';
const HOLDS_NOTHING = { said: true, recording: null, pid: 1, broadcasting: false } as const;
const refused = (message: string) => ({ ok: false, message });

function aBench() {
  const children = createHandChildren();
  const timers = createHandTimers();
  const lines: string[] = [];
  const bench = {
    children,
    lines,
    held: HOLDS_NOTHING as HeldByTheCapture,
    changesTold: 0,
    async passes(milliseconds: number) {
      timers.pass(milliseconds);
      await settle();
    },
    aReadyProcess() {
      if (children.all.length === 0) watch.start();
      const child = children.last();
      child.says(READY);
      return child;
    },
  };
  const watch = createFinishingWatch({
    startTheProcess: children.start,
    whatTheCaptureHolds: () => bench.held,
    recordingsChanged: () => void (bench.changesTold += 1),
    log: (line) => void lines.push(line),
    vorbelsAddress: 'https://vorbels.example',
    developmentRun: false,
    timers,
    monotonicMilliseconds: () => 0,
  });
  return Object.assign(bench, { watch });
}

test('what must outlive a finishing process reaches the next one, before any call', async () => {
  const bench = aBench();
  const { watch, children, lines } = bench;
  const followed: string[] = [];
  watch.onSendingChanged((isGoing) => void followed.push(`sending ${isGoing}`));
  watch.onRunToComeBackForChanged((isOwed) => void followed.push(`a run owed ${isOwed}`));
  watch.ways({ 'a:443': 'DIRECT' });
  watch.tokenChanged('a token');
  const first = bench.aReadyProcess();
  first.says({ kind: 'remembered', remembered: { kind: 'said', what: 'a line' } });
  first.says({ kind: 'joinBegun', recording: 'one' });
  first.says({ kind: 'joinEnded', recording: 'one', failed: true });
  first.says({ kind: 'joinBegun', recording: 'two' });
  for (const going of [true, true]) first.says({ kind: 'sending', going });
  first.says({ kind: 'runToComeBackFor', owed: true });
  const asked = watch.recordings();
  first.exits(1);
  expect(await asked).toEqual(refused(MESSAGE_FINISHING_ENDED));
  const ended = ['sending false', 'a run owed false'];
  expect(followed).toEqual(['sending true', 'a run owed true', ...ended]);
  expect(bench.changesTold).toBe(1);
  expect(lines).toContain(
    'the finishing process ended while it was joining two: that join is not tried again until the app is next started',
  );

  watch.quitting();
  const next = children.last();
  watch.onReady(() => watch.tokenChanged('another'));
  next.says(READY);
  const has = {
    held: HOLDS_NOTHING,
    joinsFailedSinceTheAppStarted: ['one', 'two'],
    saidSinceTheAppStarted: ['a line'],
  };
  const server = { vorbelsAddress: 'https://vorbels.example', developmentRun: false };
  expect(next.told()).toEqual([
    { kind: 'ways', ways: { 'a:443': 'DIRECT' } },
    {
      kind: 'setUp',
      token: 'a token',
      ...server,
      quitting: true,
      ...has,
    },
    { kind: 'token', token: 'another' },
  ]);
  void watch.recordings();
  expect(next.told()).toEqual([{ kind: 'call', id: 2, call: 'recordings', ...has }]);
});

test('a stop that vorbels has is given to one process after another until it is written', async () => {
  const bench = aBench();
  const { watch, children, passes, lines } = bench;
  await watch.stopsWritten();
  const early = watch.vorbelsHasTheStop(RECORDING, 1000);
  let isWritten = false;
  const written = watch.stopsWritten().then(() => (isWritten = true));
  await passes(5000);
  expect(await early).toEqual(refused(MESSAGE_STOP_NOT_YET_NOTED));

  const stopsTold = () =>
    children
      .last()
      .told()
      .filter(({ call }) => call === 'vorbelsHasTheStop');
  bench.aReadyProcess();
  const again = watch.vorbelsHasTheStop(RECORDING, 2000);
  expect(stopsTold()).toMatchObject([{ recording: RECORDING, atClock: 1000 }]);
  children.last().exits();
  await settle();
  expect(lines).toContain(
    `that vorbels has the stop of ${RECORDING} is not yet noted: ${MESSAGE_FINISHING_ENDED}`,
  );
  const next = bench.aReadyProcess();
  const [stop] = stopsTold();
  expect(stop).toMatchObject({ recording: RECORDING, atClock: 1000 });
  await settle();
  expect(isWritten).toBe(false);
  next.says({ kind: 'answer', id: stop?.['id'], ok: false, message: 'No room.' });
  expect(await again).toEqual(refused('No room.'));
  await written;
});

test('a run follows the end of a broadcast, and neither a run nor a cut for a wake comes during a quit', () => {
  const bench = aBench();
  const { watch } = bench;
  const child = bench.aReadyProcess();
  const told = () => child.told().map(({ kind, because = '' }) => [kind, because].join(' ').trim());
  told();
  watch.heldChanged();
  bench.held = { said: false };
  watch.heldChanged();
  expect(told()).toEqual(['held', 'held']);
  bench.held = HOLDS_NOTHING;
  watch.heldChanged();
  watch.heldChanged();
  expect(told()).toEqual(['held', 'run broadcastingEnded', 'held']);
  watch.cutAndRunAgain();
  expect(told()).toEqual(['cut', 'run theComputerWoke']);
  watch.quitting();
  watch.cutAndRunAgain();
  watch.run('finishWith');
  watch.quitGivenUp();
  watch.run('finishWith');
  expect(told()).toEqual(['cut', 'quitGivenUp', 'run finishWith']);
});

test('a call gives what it is for or a sentence, and an import may take as long as its copy', async () => {
  const bench = aBench();
  const { watch, passes } = bench;
  const importOne = () => watch.importRecording('abc', '/a.mp4', 1000);
  expect(await importOne()).toEqual(refused(MESSAGE_FINISHING_NOT_READY));

  const child = bench.aReadyProcess();
  const answerTo = async (asked: Promise<unknown>, gives: object) => {
    child.says({ kind: 'answer', id: child.told().at(-1)?.['id'], ok: true, ...gives });
    return asked;
  };
  const imported = { recording: null, refused: 'notAnMp4' };
  const log = { owedSince: 1, sentAt: 0 };
  expect(await answerTo(importOne(), { imported })).toEqual({ ok: true, ...imported });
  expect(await answerTo(importOne(), {})).toEqual(refused(MESSAGE_FINISHING_NOT_ANSWERING));
  expect(await answerTo(watch.logToSupport(), { log })).toEqual({ ok: true, ...log });
  expect(await answerTo(watch.recordings(), {})).toEqual({ ok: true, recordings: [] });

  const slow = importOne();
  const answered: unknown[] = [];
  void slow.then((answer) => answered.push(answer));
  await passes(2_057_999);
  expect(answered).toEqual([]);
  await passes(1);
  expect(answered).toEqual([refused(MESSAGE_FINISHING_NOT_ANSWERING)]);
});
