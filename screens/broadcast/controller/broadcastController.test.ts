import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import {
  COUNCIL,
  NOW,
  PLANNING,
  startBroadcastBench,
  STREAM,
  unfinishedRecording,
  type BroadcastBench,
} from '../../../testing/benches/broadcastBench.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { heardOnAir } from '../onAir/lamps.ts';
import { oweTheStop } from './owedStop.ts';

const LIVE = { action: 'streaming', meetingId: 7 };
const ON_AIR = {
  phase: 'live',
  council: COUNCIL,
  meetingId: 7,
  meetingTitle: 'Planning',
  recording: 'r1',
  onAir: 'onAir',
} as const;

const noAnswer = () => Promise.reject(new VorbelsError(null, 'No answer.'));
const isNotKnown = () =>
  Promise.reject(new VorbelsError(200, 'Ondraval does not know this meeting. Choose it again.'));

test('during a whole meeting, the capture and vorbels are each told what they need, once and in order', async () => {
  const bench = await startBroadcastBench();
  const { controller, said } = bench;
  controller.actions.broadcast(PLANNING);
  await bench.settled();
  expect(controller.state()).toMatchObject({ capture: { phase: 'prepared' }, busy: null });
  controller.actions.start();
  await bench.settled();
  expect(controller.state().capture.phase).toBe('live');
  bench.recordings = [unfinishedRecording({ id: `${COUNCIL}-7-20261102T183000Z`, over: true })];
  controller.actions.stop();
  await bench.settled();
  expect(said).toEqual([
    'capture broadcastPressed',
    'POST prepare 7',
    'capture prepare',
    'capture startAsked',
    'POST start 7',
    'capture goLive',
    'capture stop broadcastPage',
    'POST stop 7',
    `capture vorbelsHasTheStop ${COUNCIL}-7-20261102T183000Z`,
    'capture stopFinished',
    `capture finish ${COUNCIL}-7-20261102T183000Z null`,
  ]);
  expect(controller.state().after).toMatchObject({
    stopped: {
      stopTaken: 'confirmed',
      nothingArriving: 'confirmed',
      playerFinished: 'confirmed',
      recordingSaved: 'confirmed',
    },
  });
});

test('a Stop from outside the page cancels a start that is under way', async () => {
  const bench = await startBroadcastBench();
  const { controller, said, capture } = bench;
  controller.actions.broadcast(PLANNING);
  await bench.settled();
  const answer = Promise.withResolvers<void>();
  capture.startAsked = () => answer.promise;
  controller.actions.start();
  await bench.settled();
  said.length = 0;
  controller.take({ ...bench.given, stopAsked: { asked: true, forget() {} } });
  await bench.settled();
  expect(said).toEqual(['capture stop notification']);
  answer.resolve();
  await bench.settled();
  expect(said).toEqual(['capture stop notification', 'POST unprepare', 'capture stopFinished']);
  expect(controller.state()).toMatchObject({ busy: null, problem: null, after: null });
});

test('a Stop during a slow start ends the sound at once, and vorbels gets one stop afterwards', async () => {
  const bench = await startBroadcastBench();
  const { controller, said, vorbels } = bench;
  controller.actions.broadcast(PLANNING);
  await bench.settled();
  const { startMeeting } = vorbels;
  const answer = Promise.withResolvers<void>();
  vorbels.startMeeting = async (...given) => {
    const started = await startMeeting(...given);
    await answer.promise;
    return started;
  };
  controller.actions.start();
  await bench.settled();
  said.length = 0;
  controller.actions.stop();
  controller.actions.stop();
  await bench.settled();
  expect(said).toEqual(['capture stop broadcastPage']);
  expect(controller.state().busy).toBe('stopping');
  await bench.pass(15_000);
  bench.row = { ...bench.row, startedAtMs: NOW + 14_000 };
  answer.resolve();
  await bench.settled();
  expect(said).toEqual(['capture stop broadcastPage', 'POST stop 7', 'capture stopFinished']);
  expect(controller.state()).toMatchObject({
    busy: null,
    problem: null,
    after: { shows: 'stopped' },
  });
});

test.each<[string, (bench: BroadcastBench) => unknown]>([
  ['capture has ended', (bench) => bench.status({ phase: 'idle', ended: 'refused' })],
  ['officer stops it', ({ controller }) => controller.actions.stop()],
])('vorbels is not asked to start a meeting when the %s', async (_, happens) => {
  const bench = await startBroadcastBench();
  const { controller, said, capture } = bench;
  controller.actions.broadcast(PLANNING);
  await bench.settled();
  said.length = 0;
  capture.startAsked = async () => void happens(bench);
  // The capture answers late.
  capture.stop = () => bench.status({});
  controller.actions.start();
  await bench.pass(1000);
  controller.actions.start();
  await bench.pass(1000);
  expect(said.filter((what) => what.startsWith('POST'))).toEqual(['POST unprepare']);
});

test('when vorbels does not accept a stop, the officer is told, and each thing is confirmed once it is so', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  bench.vorbels.stopMeeting = () => Promise.reject(new VorbelsError(500, 'Trouble.'));
  bench.controller.actions.stop();
  await bench.pass(80_000);
  expect(bench.controller.state()).toMatchObject({
    problem:
      'This device has stopped sending. Ondraval could not be told the meeting is over. Trouble.',
    after: {
      stopped: {
        stopTaken: 'notConfirmed',
        nothingArriving: 'notConfirmed',
        playerFinished: 'notConfirmed',
        recordingSaved: 'notConfirmed',
      },
    },
  });
  // The finishing process, or a colleague, has stopped it there.
  bench.row = { ...bench.row, action: 'offline', meetingId: null };
  bench.recordings = [unfinishedRecording({ id: 'r1', over: true })];
  await bench.recordingsChanged();
  await bench.pass(10_000);
  expect(bench.controller.state()).toMatchObject({
    problem: null,
    after: {
      stopped: {
        stopTaken: 'confirmed',
        playerFinished: 'confirmed',
        recordingSaved: 'confirmed',
      },
    },
  });
});

test('a stop whose answer was lost is confirmed once vorbels shows the meeting off air', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  const { controller, said, vorbels } = bench;
  const { stopMeeting } = vorbels;
  vorbels.stopMeeting = async (meetingId) => {
    await stopMeeting(meetingId);
    throw new VorbelsError(null, 'No answer.');
  };
  controller.actions.stop();
  await bench.settled();
  expect(controller.state()).toMatchObject({
    problem: null,
    after: { stopped: { stopTaken: 'confirmed' } },
  });
  expect(said).toContain(`capture vorbelsHasTheStop ${ON_AIR.recording}`);
});

test('when the capture stops but its answer is lost, the stop counts, and vorbels is told', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  bench.capture.stop = async () => {
    void bench.status({ phase: 'idle', ended: 'stopped' });
    throw new Error('No answer.');
  };
  bench.controller.actions.stop();
  await bench.settled();
  expect(bench.said).toContain('POST stop 7');
  expect(bench.controller.state().problem).toBeNull();
});

test('a Stop still counts when the capture obeys it late', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  const { controller, said } = bench;
  bench.capture.stop = () => Promise.reject(new Error('No answer.'));
  controller.actions.stop();
  await bench.settled();
  expect(controller.state().problem).toMatch(/could not be stopped/);
  expect(said).not.toContain('POST stop 7');
  await bench.status({ ...NOT_CAPTURING, ended: 'stopped' });
  expect(said).toContain('POST stop 7');
  expect(controller.state()).toMatchObject({
    problem: null,
    after: { stopped: { recording: 'r1', stopTaken: 'confirmed' } },
  });
});

test('a Stop that the capture obeys during a Resume ends what the Resume has begun', async () => {
  const status = { ...ON_AIR, paused: true };
  const bench = await startBroadcastBench({ status, row: { ...LIVE, action: 'paused' } });
  const { controller, capture, vorbels, said } = bench;
  const { resumeMeeting } = vorbels;
  const answer = Promise.withResolvers<void>();
  vorbels.resumeMeeting = async (...given) => {
    await answer.promise;
    return resumeMeeting(...given);
  };
  capture.stop = () => Promise.reject(new Error('No answer.'));
  controller.actions.stop();
  await bench.settled();
  controller.actions.endThePause();
  await bench.status({ ...NOT_CAPTURING, ended: 'stopped' });
  await bench.pass(12_000);
  answer.resolve();
  await bench.settled();
  expect(said).toContain('POST stop 7');
});

test('after a Stop, a capture that takes long to close its files is no longer shown on air', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  const { controller, capture } = bench;
  capture.stop = () => Promise.resolve();
  controller.actions.stop();
  await bench.pass(11_000);
  const shown = { capture: { phase: 'idle' }, busy: null };
  expect(controller.state()).toMatchObject({ ...shown, after: { shows: 'stopped' } });
  controller.actions.backToTheMeetings();
  expect(controller.state()).toMatchObject({ ...shown, busy: 'stopping' });
  await bench.status({ ...NOT_CAPTURING, ended: 'stopped' });
  expect(controller.state()).toMatchObject(shown);
});

test('a page that is loaded again starts nothing, as another device may have taken the meeting live', async () => {
  const status = { ...ON_AIR, phase: 'prepared', recording: null, onAir: null } as const;
  const bench = await startBroadcastBench({ status, row: LIVE });
  await bench.pass(10_000);
  expect(bench.said).toEqual([]);
  expect(bench.controller.state().capture.phase).toBe('prepared');
});

test('when a recording without Ondraval is stopped during another step, the capture still hears that the stop is done', async () => {
  const status = { phase: 'recordingOnly', council: COUNCIL, recording: 'r1' } as const;
  const bench = await startBroadcastBench({ status });
  bench.vorbels.readControlRow = () => new Promise(() => {});
  bench.controller.actions.stopElsewhere();
  bench.controller.actions.stop();
  await bench.settled();
  expect(bench.said).toEqual(['capture stop broadcastPage', 'capture stopFinished']);
  expect(bench.controller.state().after).toMatchObject({ stopped: { recordedOnly: true } });
});

test.each([
  [
    { action: 'paused', meetingId: 9 },
    /already broadcasting a meeting, so nothing was changed/,
    null,
  ],
  [{ meetingId: 9 }, null, PLANNING],
])('a meeting does not replace another one by itself: %o', async (row, problem, askingAbout) => {
  const bench = await startBroadcastBench({ row });
  bench.controller.actions.broadcast(PLANNING);
  await bench.settled();
  expect(bench.said).toEqual([]);
  const state = bench.controller.state();
  if (problem) expect(state.problem).toMatch(problem);
  expect(state.askingAbout).toEqual(askingAbout);
});

test("when the answer to a prepare is lost, the row is read, and another device's meeting is left alone", async () => {
  const bench = await startBroadcastBench();
  const { controller, vorbels } = bench;
  const { prepareMeeting, readControlRow } = vorbels;
  const isShown = () => [controller.state().capture.phase, controller.state().askingAbout];
  vorbels.prepareMeeting = (...given) => prepareMeeting(...given).then(noAnswer);
  controller.actions.broadcast(PLANNING);
  await bench.settled();
  expect(isShown()).toEqual(['prepared', null]);
  controller.actions.cancel();
  await bench.settled();

  vorbels.prepareMeeting = async (...given) => {
    await prepareMeeting(...given);
    vorbels.readControlRow = noAnswer;
    return noAnswer();
  };
  controller.actions.broadcast(PLANNING);
  await bench.settled();
  expect(controller.state().problem).toMatch(/may still show the meeting as getting ready/);
  Object.assign(vorbels, { prepareMeeting, readControlRow });
  controller.actions.broadcast(PLANNING);
  await bench.settled();
  expect(isShown()).toEqual(['prepared', null]);
});

test('a capture that never gets ready is stopped, and vorbels is told until it answers', async () => {
  const bench = await startBroadcastBench();
  const { controller, said, vorbels, capture } = bench;
  capture.prepare = () => Promise.resolve();
  const { unprepareMeeting } = vorbels;
  vorbels.unprepareMeeting = noAnswer;
  controller.actions.broadcast(PLANNING);
  await bench.settled();
  await bench.pass(30_000);
  expect(said).toContain('capture stop appItself');
  expect(controller.state()).toMatchObject({
    problem: expect.stringContaining('may still show the meeting as getting ready'),
    unprepareOwed: { meetingId: 7 },
  });
  vorbels.unprepareMeeting = unprepareMeeting;
  await bench.pass(10_000);
  expect(controller.state()).toMatchObject({ problem: null, unprepareOwed: null });
  expect(said.filter((what) => what === 'POST unprepare')).toHaveLength(1);
});

test('when preparing fails although the capture did get ready, the capture is stopped', async () => {
  const bench = await startBroadcastBench();
  const { prepare } = bench.capture;
  bench.capture.prepare = async (...given) => {
    await prepare(...given);
    throw new Error('It did not answer.');
  };
  bench.controller.actions.broadcast(PLANNING);
  await bench.settled();
  expect(bench.said.slice(-2)).toEqual(['capture stop appItself', 'POST unprepare']);
  expect(bench.controller.state()).toMatchObject({
    capture: { phase: 'idle' },
    problem: 'It did not answer.',
  });
});

test("a meeting that was carried on in the meantime is not stopped because another one can't be prepared", async () => {
  const bench = await startBroadcastBench();
  bench.capture.prepare = async () => {
    void bench.status({ ...ON_AIR, phase: 'recordingOnly' });
    throw new Error('Already broadcasting.');
  };
  bench.controller.actions.broadcast(PLANNING);
  await bench.settled();
  expect(bench.said.filter((what) => what.startsWith('capture stop'))).toEqual([]);
});

test('vorbels is told later of a Cancel that it could not be told of at once', async () => {
  const status = { ...ON_AIR, phase: 'prepared', recording: null, onAir: null } as const;
  const bench = await startBroadcastBench({ status, row: { meetingId: 7 } });
  const { readControlRow } = bench.vorbels;
  bench.vorbels.readControlRow = noAnswer;
  bench.controller.actions.cancel();
  await bench.settled();
  expect(bench.controller.state().problem).toMatch(/This device tells it again/);
  bench.vorbels.readControlRow = readControlRow;
  await bench.pass(10_000);
  expect(bench.said).toContain('POST unprepare');
  expect(bench.controller.state().problem).toBeNull();
});

test('while a meeting is prepared, another one on air or a sleep cancels it, and the officer is told why', async () => {
  for (const [happens, sentence] of [
    ['another', /^This device stopped getting Planning ready/],
    ['sleep', /^This device slept before the meeting was started/],
  ] as const) {
    const bench = await startBroadcastBench();
    bench.controller.actions.broadcast(PLANNING);
    await bench.settled();
    if (happens === 'sleep') await bench.wake();
    else {
      bench.row = { ...bench.row, action: 'streaming', meetingId: 9 };
      await bench.pass(5000);
    }
    expect(bench.said).toContain('capture stop appItself');
    expect(bench.controller.state().problem).toMatch(sentence);
  }
});

test('the officer is told why a capture ended by itself, and nothing when it was asked to stop', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  await bench.status({ phase: 'idle', ended: 'refused', recording: null });
  expect(bench.controller.state().problem).toMatch(/^Ondraval refused this device's broadcast/);
  // Nothing is said about a meeting whose sound then comes from another system.
  bench.controller.actions.anotherSystem.holds(true);
  expect(bench.controller.state().problem).toBeNull();
});

test('the officer is told of a silent capture after 3 s, and may start it again after 30', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  const shown = () => {
    const { captureNotAnswering, captureMayBeStartedAgain } = bench.controller.state();
    return [captureNotAnswering, captureMayBeStartedAgain];
  };
  await bench.pass(2000);
  expect(shown()).toEqual([false, false]);
  await bench.pass(1000);
  expect(shown()).toEqual([true, false]);
  await bench.pass(27_000);
  expect(shown()).toEqual([true, true]);
  await bench.status({});
  expect(shown()).toEqual([false, false]);
});

test('a broadcast lost a minute ago is carried on by itself while vorbels shows it live', async () => {
  const recordings = [unfinishedRecording()];
  const bench = await startBroadcastBench({ recordings, row: LIVE });
  expect(bench.said).toEqual([`capture resume ${recordings[0]?.id}`, 'capture connect']);
  expect(bench.controller.state().capture.phase).toBe('live');
});

test.each([
  ['goes on', 2000, { capture: { phase: 'live' }, busy: null }],
  ['can not be found', 30_000, { capture: { phase: 'idle' }, busy: null }],
])('no meeting is offered after a crash until the one on air %s', async (_, after, then) => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  const { recordings } = bench.capture;
  bench.capture.recordings = () => Promise.reject(new Error('Not heard yet.'));
  bench.recordings = [unfinishedRecording()];
  await bench.status(NOT_CAPTURING);
  await bench.pass(1000);
  expect(bench.controller.state().busy).toBe('carryingOn');
  if (then.capture.phase === 'live') bench.capture.recordings = recordings;
  await bench.pass(after);
  expect(bench.controller.state()).toMatchObject(then);
});

test('a broadcast that is lost again before it was on air is carried on once more', async () => {
  const bench = await startBroadcastBench({ row: LIVE });
  bench.capture.connect = () => Promise.reject(new Error('Lost.'));
  bench.recordings = [unfinishedRecording()];
  await bench.recordingsChanged();
  await bench.status({ phase: 'idle', recording: null });
  const resumed = `capture resume ${bench.recordings[0]?.id}`;
  expect(bench.said).toEqual([resumed, resumed]);
});

test.each([
  ['by itself', 6000],
  ['at once when the officer presses', 0],
])('while vorbels does not answer, the room is recorded, then carried on %s', async (_, wait) => {
  const recordings = [unfinishedRecording()];
  const bench = await startBroadcastBench({ recordings, row: LIVE });
  const { readControlRow } = bench.vorbels;
  bench.vorbels.readControlRow = noAnswer;
  bench.said.length = 0;
  await bench.status({ phase: 'resuming' });
  expect(bench.controller.state().problem).toMatch(/has not been carried on yet/);
  bench.vorbels.readControlRow = readControlRow;
  if (wait === 0) bench.controller.actions.carryOnLost();
  await bench.pass(wait);
  await bench.settled();
  expect(bench.said).toEqual(['capture connect']);
});

test.each([
  ['it goes on', 'carryOnLost', ['capture resume', 'capture connect']],
  [
    'it is over',
    'lostMeetingIsOver',
    ['capture finish', 'POST stop 7', 'capture vorbelsHasTheStop'],
  ],
] as const)(
  'the officer is asked about a broadcast lost long ago, and answers that %s',
  async (_, answer, expected) => {
    const lost = unfinishedRecording({ lastRecordedAt: NOW - 660_000 });
    const bench = await startBroadcastBench({ recordings: [lost], row: LIVE });
    expect(bench.controller.state().lostMeeting).toEqual(lost);
    expect(bench.said).toEqual([]);
    bench.controller.actions[answer]();
    await bench.settled();
    expect(bench.said.map((what) => what.replace(/ northwick.*/, ''))).toEqual(expected);
  },
);

const ANSWER_WANTED = { because: 'slept', lostAtClock: NOW, backAtClock: NOW } as const;

test.each([
  ['not asked again by the capture', true, ['capture carryOnAfterTheQuestion'], null],
  [
    'asked again if vorbels does not answer, and the room is recorded meanwhile',
    false,
    ['capture stillGoingOn'],
    expect.stringMatching(/^Ondraval is not answering.*Press Carry on broadcasting again/),
  ],
])('an officer who carries a lost meeting on is %s', async (_, answers, said, problem) => {
  const lost = unfinishedRecording({ lastRecordedAt: NOW - 660_000 });
  const bench = await startBroadcastBench({ recordings: [lost], row: LIVE });
  bench.capture.resume = (recording) => {
    if (!answers) bench.vorbels.readControlRow = noAnswer;
    return bench.status({
      ...ON_AIR,
      phase: 'resuming',
      onAir: null,
      recording,
      answerWanted: ANSWER_WANTED,
    });
  };
  bench.controller.actions.carryOnLost();
  await bench.pass(10_000);
  expect(bench.said).toEqual(said);
  expect(bench.controller.state().problem).toEqual(problem);
});

test('while the question waits nothing is published, and each answer does what it says', async () => {
  const status = {
    ...ON_AIR,
    phase: 'resuming',
    onAir: null,
    answerWanted: ANSWER_WANTED,
  } as const;
  for (const [answer, expected] of [
    ['carryOnAfterTheQuestion', ['capture carryOnAfterTheQuestion']],
    [
      'theMeetingIsOver',
      [
        'capture giveUp',
        'capture finish r1 meetingEnded',
        'POST stop 7',
        'capture vorbelsHasTheStop r1',
      ],
    ],
  ] as const) {
    const bench = await startBroadcastBench({ status, row: LIVE });
    await bench.pass(20_000);
    expect(bench.said).toEqual([]);
    expect(bench.controller.state().question).toMatchObject({ recording: 'r1', meetingId: 7 });
    bench.controller.actions[answer]();
    await bench.settled();
    expect(bench.said).toEqual(expected);
  }
});

test('the room is recorded from the answer on, also while vorbels does not answer', async () => {
  const status = { ...ON_AIR, phase: 'resuming', onAir: null } as const;
  const bench = await startBroadcastBench({ row: LIVE });
  await bench.status({ ...status, answerWanted: ANSWER_WANTED });
  bench.vorbels.readControlRow = noAnswer;
  bench.controller.actions.carryOnAfterTheQuestion();
  await bench.settled();
  expect(bench.said).toEqual(['capture stillGoingOn']);
});

test('what was recorded stays in, if the officer says that a meeting goes on that a colleague has ended', async () => {
  const status = { ...ON_AIR, phase: 'resuming', onAir: null } as const;
  const bench = await startBroadcastBench({ row: LIVE });
  await bench.status({ ...status, answerWanted: ANSWER_WANTED });
  bench.row = { ...bench.row, action: 'offline', meetingId: null };
  bench.controller.actions.carryOnAfterTheQuestion();
  await bench.settled();
  expect(bench.said).toEqual(['capture stillGoingOn', 'capture giveUp']);
});

test('the officer can answer a question about a recording that was stopped here', async () => {
  const status = {
    ...ON_AIR,
    phase: 'resuming',
    onAir: null,
    answerWanted: ANSWER_WANTED,
  } as const;
  const bench = await startBroadcastBench({ status, row: LIVE });
  bench.memory.stoppedHere.add('r1');
  bench.controller.actions.theMeetingIsOver();
  await bench.settled();
  expect(bench.said.slice(0, 2)).toEqual(['capture giveUp', 'capture finish r1 meetingEnded']);
});

test('an answer waits for a check in the background, and a question waits for its answer', async () => {
  const status = { ...ON_AIR, phase: 'resuming', onAir: null } as const;
  const bench = await startBroadcastBench({ row: LIVE });
  const { readControlRow } = bench.vorbels;
  const answer = Promise.withResolvers<void>();
  bench.vorbels.readControlRow = () => answer.promise.then(readControlRow);
  await bench.status(status);
  await bench.status({ answerWanted: ANSWER_WANTED });
  answer.resolve();
  await bench.settled();
  expect(bench.said).toEqual([]);

  const look = Promise.withResolvers<void>();
  bench.vorbels.readControlRow = () => look.promise.then(readControlRow);
  await bench.status({ recording: 'r2' });
  bench.controller.actions.carryOnAfterTheQuestion();
  expect(bench.controller.state().busy).toBe('carryingOn');
  look.resolve();
  await bench.settled();
  expect(bench.said).toEqual(['capture carryOnAfterTheQuestion']);
});

test('an answer that had to wait is not given to another question', async () => {
  const status = { ...ON_AIR, phase: 'resuming', onAir: null } as const;
  const bench = await startBroadcastBench({ row: LIVE });
  const { readControlRow } = bench.vorbels;
  const look = Promise.withResolvers<void>();
  bench.vorbels.readControlRow = () => look.promise.then(readControlRow);
  await bench.status({ ...status, answerWanted: ANSWER_WANTED });
  bench.controller.actions.carryOnAfterTheQuestion();
  await bench.status({ recording: 'r2' });
  look.resolve();
  await bench.settled();
  expect(bench.said).toEqual([]);
});

test('when a broadcast comes back with a question, the question is asked and nothing else happens', async () => {
  const bench = await startBroadcastBench({ row: LIVE });
  bench.capture.resume = (recording) =>
    bench.status({
      ...ON_AIR,
      phase: 'resuming',
      onAir: null,
      recording,
      answerWanted: ANSWER_WANTED,
    });
  bench.recordings = [unfinishedRecording()];
  await bench.recordingsChanged();
  await bench.pass(10_000);
  expect(bench.said).toEqual([]);
  expect(bench.controller.state()).toMatchObject({ problem: null, question: { meetingId: 7 } });
});

test('a question about a meeting that vorbels has ended is not asked any longer', async () => {
  const status = {
    ...ON_AIR,
    phase: 'resuming',
    onAir: null,
    answerWanted: ANSWER_WANTED,
  } as const;
  const bench = await startBroadcastBench({ status });
  expect(bench.said).toEqual(['capture giveUp']);
  expect(bench.controller.state()).toMatchObject({
    question: null,
    problem: expect.stringMatching(/^Ondraval no longer shows Planning as being broadcast/),
  });
});

test.each([
  ['for a minute', NOW - 60_000, NOW - 60_000],
  ['for hours, and slept a moment ago', NOW - 7_200_000, NOW - 1000],
  ['for hours, and then slept long', NOW - 36_000_000, 0],
])(
  'a question about a meeting that vorbels has ended stays, if it was recorded since the loss %s',
  async (_, unconfirmedSince, beganAgainAt) => {
    const status = {
      ...ON_AIR,
      phase: 'resuming',
      onAir: null,
      answerWanted: ANSWER_WANTED,
      beganAgainAt,
      unconfirmedSince,
    } as const;
    const bench = await startBroadcastBench({ status });
    await bench.pass(10_000);
    expect(bench.said).toEqual([]);
    expect(bench.controller.state()).toMatchObject({ problem: null, question: { meetingId: 7 } });
  },
);

test('vorbels is told again of a pause that it missed, until the officer resumes', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  const { readControlRow } = bench.vorbels;
  bench.vorbels.readControlRow = () => Promise.reject(new VorbelsError(503, 'Trouble.'));
  bench.controller.actions.pause();
  await bench.settled();
  expect(bench.controller.state().pauseLine).toMatch(/has not been told of the pause yet/);
  bench.vorbels.readControlRow = readControlRow;
  await bench.pass(5000);
  expect(bench.said).toEqual(['capture pause', 'POST pause']);
  expect(bench.controller.state().pauseLine).toBeNull();
  const { endThePause } = bench.capture;
  bench.capture.endThePause = async () => {
    void bench.status({});
    expect.soft(bench.controller.state().pauseLine).toBeNull();
    throw new Error('It would not.');
  };
  bench.vorbels.resumeMeeting = async () => ({
    said: 'startedAgain',
    reachesListeners: true,
    relay: null,
  });
  bench.controller.actions.endThePause();
  await bench.settled();
  expect(bench.controller.state().pauseLine).toBe('It would not.');
  bench.capture.endThePause = endThePause;
  bench.controller.actions.endThePause();
  await bench.settled();
  expect(bench.said.slice(2)).toEqual(['capture endThePause true']);
  expect(bench.controller.state().pauseLine).toMatch(/^Ondraval started the meeting again/);
});

test.each([
  ['resumed', 1000],
  ['startedAgain', 2000],
] as const)('after a pause, a broadcast that is %s began at %i', async (said, began) => {
  const row = { ...LIVE, startedAtMs: 1000 };
  const bench = await startBroadcastBench({ status: ON_AIR, row });
  bench.controller.actions.pause();
  await bench.settled();
  bench.vorbels.resumeMeeting = async () => {
    bench.row = { ...bench.row, action: 'streaming', startedAtMs: 2000 };
    return { said, reachesListeners: true, relay: null };
  };
  bench.controller.actions.endThePause();
  await bench.settled();
  const known = { row: { startedAtMs: 2000 }, startedAtVorbelsMs: began };
  expect(bench.controller.state()).toMatchObject(known);
  // So does a page that is opened afterwards.
  await bench.signInAgain();
  await bench.controller.actions.anotherSystem.readTheRow();
  expect(bench.controller.state()).toMatchObject(known);
});

test.each([
  ['is told to vorbels', 90, true],
  ['stops no broadcast that has begun since', 30, false],
])(
  "a browser's stop that the next sign-in finds %s, whatever the clock says",
  async (_, begunAgo, isTold) => {
    for (const clockIsWrongBy of [-3_600_000, 0, 3_600_000]) {
      const nowAtVorbels = NOW + clockIsWrongBy;
      const row = { ...LIVE, startedAtMs: nowAtVorbels - begunAgo * 1000 };
      const bench = await startBroadcastBench({ row });
      let isLost = true;
      bench.vorbels.readStreamHealth = async () => {
        if (isLost) throw new VorbelsError(null, 'No answer.');
        return { ...STREAM, checkedAt: new Date(nowAtVorbels).toISOString() };
      };
      Object.assign(bench.capture, { relayHoldsTheCredential: true });
      oweTheStop(bench.memory, { council: COUNCIL, meetingId: 7, pressedAt: NOW - 60_000 });
      await bench.signInAgain();
      await bench.pass(10_000);
      isLost = false;
      await bench.pass(10_000);
      const orders = bench.said.filter((what) => what.startsWith('POST'));
      expect(orders).toEqual(isTold ? ['POST stop 7'] : []);
    }
  },
);

test("a browser's stop is told again until vorbels has it", async () => {
  const row = { ...LIVE, startedAtMs: NOW - 60_000 };
  const bench = await startBroadcastBench({ status: { ...ON_AIR, recording: null }, row });
  Object.assign(bench.capture, { relayHoldsTheCredential: true });
  const { readControlRow } = bench.vorbels;
  bench.vorbels.readControlRow = cutOff;
  bench.controller.actions.stop();
  await bench.pass(15_000);
  expect(bench.controller.state()).toMatchObject({
    problem: expect.stringMatching(/^This device has stopped sending/),
    after: { stopped: { stopTaken: 'notConfirmed' } },
  });
  bench.vorbels.readControlRow = readControlRow;
  await bench.pass(10_000);
  expect(bench.said.filter((what) => what.startsWith('POST'))).toEqual(['POST stop 7']);
  expect(bench.controller.state()).toMatchObject({
    problem: null,
    after: { stopped: { stopTaken: 'confirmed' } },
  });
});

test('a Stop just after a Resume ends the meeting, however long vorbels takes to answer', async () => {
  const row = { ...LIVE, startedAtMs: NOW - 6000 };
  const bench = await startBroadcastBench({ status: ON_AIR, row });
  const { readControlRow, readStreamHealth } = bench.vorbels;
  const answerLate = async <Answer>(answer: Promise<Answer>) => {
    const isLate = Promise.withResolvers<void>();
    bench.timers.after(12_000, isLate.resolve);
    await isLate.promise;
    return answer;
  };
  bench.vorbels.readControlRow = () => answerLate(readControlRow());
  bench.vorbels.readStreamHealth = () => answerLate(readStreamHealth());
  bench.controller.actions.stop();
  await bench.pass(25_000);
  expect(bench.said).toContain('POST stop 7');
});

test.each([
  ['is told to vorbels', 900, true],
  ['does not silence what another device has begun since', 300, false],
])('a pause that began while the device was away %s', async (_, begunAgo, isTold) => {
  const row = { ...LIVE, startedAtMs: NOW - begunAgo * 1000 };
  const bench = await startBroadcastBench({ status: ON_AIR, row });
  const { readControlRow } = bench.vorbels;
  bench.vorbels.readControlRow = cutOff;
  await bench.status({ paused: true, pausedForSeconds: 700 });
  bench.vorbels.readControlRow = readControlRow;
  await bench.pass(5000);
  expect(bench.said.includes('POST pause')).toBe(isTold);
  const { pauseLine } = bench.controller.state();
  expect(pauseLine).toEqual(isTold ? null : expect.stringContaining('started again since'));
});

const cutOff = () => Promise.reject(new VorbelsError(503, 'Trouble.'));

test.each([
  ['had not heard', true, /has not been told of the pause yet/],
  ['had heard', false, /^Still paused/],
])(
  'a Resume fails after vorbels %s of the pause, and vorbels is told until it knows',
  async (_, isCutOffBefore, meanwhile) => {
    const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
    const { readControlRow } = bench.vorbels;
    if (isCutOffBefore) bench.vorbels.readControlRow = cutOff;
    bench.controller.actions.pause();
    await bench.settled();
    bench.vorbels.readControlRow = cutOff;
    bench.controller.actions.endThePause();
    await bench.settled();
    expect(bench.controller.state().pauseLine).toMatch(/^Still paused/);
    await bench.pass(5000);
    expect(bench.controller.state().pauseLine).toMatch(meanwhile);
    bench.vorbels.readControlRow = readControlRow;
    await bench.pass(5000);
    expect(bench.said).toEqual(['capture pause', 'POST pause']);
  },
);

test.each([
  ['resumed', null],
  ['startedAgain', expect.stringMatching(/^Ondraval started the meeting again/)],
] as const)('a Resume still counts when the capture obeys it late: %s', async (said, line) => {
  const status = { ...ON_AIR, paused: true };
  const bench = await startBroadcastBench({ status, row: { ...LIVE, action: 'paused' } });
  bench.capture.endThePause = () => Promise.reject(new Error('No answer.'));
  bench.vorbels.resumeMeeting = async () => ({ said, reachesListeners: true, relay: null });
  bench.controller.actions.endThePause();
  await bench.settled();
  expect(bench.controller.state().pauseLine).toBe('No answer.');
  await bench.status({ paused: false });
  expect(bench.controller.state().pauseLine).toEqual(line);
});

test('vorbels hears of a pause that the capture made by itself', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  await bench.status({ paused: true });
  expect(bench.said).toEqual(['POST pause']);
});

test('a pause that vorbels refuses as signed out has the session checked once', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  bench.vorbels.pauseMeeting = () => Promise.reject(new VorbelsError(401, 'Signed out'));
  bench.controller.actions.pause();
  await bench.settled();
  await bench.signInAgain();
  bench.controller.actions.refresh();
  await bench.pass(20_000);
  expect(bench.sessionChecks).toHaveLength(1);
  expect(bench.controller.state().pauseLine).toMatch(/has not been told of the pause yet/);
});

test('a Resume pressed after a Stop does not undo the Stop', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  const { controller, vorbels } = bench;
  const { pauseMeeting } = vorbels;
  const answer = Promise.withResolvers<void>();
  vorbels.pauseMeeting = (...given) => answer.promise.then(() => pauseMeeting(...given));
  vorbels.stopMeeting = () => Promise.reject(new VorbelsError(500, 'Trouble.'));
  controller.actions.pause();
  await bench.settled();
  controller.actions.stop();
  await bench.settled();
  controller.actions.endThePause();
  answer.resolve();
  await bench.settled();
  expect(controller.state().problem).toMatch(/could not be told the meeting is over/);
});

test('an older reading never undoes a change of the switch', async () => {
  const bench = await startBroadcastBench();
  const { readControlRow } = bench.vorbels;
  const old = bench.row;
  const answer = Promise.withResolvers<void>();
  bench.vorbels.readControlRow = async () => {
    await answer.promise;
    return old;
  };
  bench.controller.actions.refresh();
  await bench.settled();
  bench.vorbels.readControlRow = readControlRow;
  bench.controller.actions.setPublicBroadcast(false);
  await bench.settled();
  answer.resolve();
  await bench.settled();
  expect(bench.controller.state().publicBroadcast).toMatchObject({ on: false, changing: false });
});

test('after a lost answer, the switch is read until its state is known, also on air', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  const { vorbels, controller } = bench;
  const { readControlRow } = vorbels;
  vorbels.changePublicBroadcast = noAnswer;
  vorbels.readControlRow = noAnswer;
  controller.actions.setPublicBroadcast(false);
  await bench.settled();
  expect(controller.state().publicBroadcast).toMatchObject({ on: null, answerLost: true });
  vorbels.readControlRow = readControlRow;
  await bench.pass(5000);
  expect(controller.state().publicBroadcast).toMatchObject({ on: true, answerLost: false });
});

test('the lamp says that nobody can listen only while vorbels bears that out', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  const { vorbels } = bench;
  const { changePublicBroadcast } = vorbels;
  const shown = () => bench.controller.state().publicBroadcast;
  const lamp = () => heardOnAir('onAir', shown());
  const switches = async (on: boolean, answer: typeof changePublicBroadcast) => {
    vorbels.changePublicBroadcast = answer;
    bench.controller.actions.setPublicBroadcast(on);
    await bench.settled();
  };
  const opensAgain = async () => {
    await bench.signInAgain();
    bench.controller.actions.refresh();
    await bench.settled();
  };
  const aColleagueSwitches = (on: boolean) => void (bench.row = { ...bench.row, public: on });

  await switches(false, changePublicBroadcast);
  expect(lamp()).toBe('notPublic');
  aColleagueSwitches(true);
  await bench.pass(10_000);
  expect(lamp()).toBe('onAir');

  await switches(false, (on) => changePublicBroadcast(on).then(() => false));
  await bench.pass(10_000);
  expect(lamp()).toBe('onAir');
  // To try again the officer has to switch it on first. The stream runs on if that fails.
  await switches(true, noAnswer);
  expect([shown().on, lamp()]).toEqual([false, 'onAir']);
  await opensAgain();
  expect([shown().on, lamp()]).toEqual([false, 'onAir']);

  aColleagueSwitches(true);
  await bench.pass(10_000);
  expect(shown()).toMatchObject({ on: true, streamNotStopped: false });
  aColleagueSwitches(false);
  await opensAgain();
  expect(lamp()).toBe('notPublic');
});

test("a late answer about one meeting's transcription does not change the next one's", async () => {
  const status = { ...ON_AIR, phase: 'prepared', recording: null } as const;
  const bench = await startBroadcastBench({ status, row: { meetingId: 7 } });
  const { actions } = bench.controller;
  const answer = Promise.withResolvers<boolean>();
  actions.readTheSwitchesQuietly();
  await bench.settled();
  bench.vorbels.changeTranscription = () => answer.promise;
  actions.setTranscription(false);
  actions.cancel();
  await bench.settled();
  actions.broadcast({ ...PLANNING, id: 8 });
  bench.vorbels.readMeetingsWindow = async () => [{ ...PLANNING, id: 8, transcribed: true }];
  await bench.settled();
  answer.resolve(false);
  await bench.settled();
  expect(bench.controller.state().transcription).toMatchObject({ on: true, changing: false });
});

test('when two reads of the meetings overlap, the later one is shown, whichever answers last', async () => {
  const bench = await startBroadcastBench();
  const older = Promise.withResolvers<(typeof PLANNING)[]>();
  const { readTodaysMeetings } = bench.vorbels;
  bench.vorbels.readTodaysMeetings = () => older.promise;
  bench.controller.actions.refresh();
  bench.vorbels.readTodaysMeetings = readTodaysMeetings;
  bench.controller.actions.refresh();
  await bench.settled();
  older.resolve([]);
  await bench.settled();
  expect(bench.controller.state().meetings).toEqual({ read: 'loaded', meetings: [PLANNING] });
});

test("the list shows today's meetings, however long the page stays open", async () => {
  const bench = await startBroadcastBench();
  const { controller, vorbels } = bench;
  const tomorrows = { ...PLANNING, id: 8, day: '2026-11-03' };
  controller.actions.refresh();
  await bench.pass(5 * 3_600_000);
  vorbels.readTodaysMeetings = noAnswer;
  await bench.comeToTheFront();
  expect(controller.state().meetings).toEqual({ read: 'loaded', meetings: [PLANNING] });
  await bench.pass(1_810_000);
  expect(controller.state().meetings).toMatchObject({ read: 'failed' });
  vorbels.readTodaysMeetings = () => Promise.resolve([tomorrows]);
  await bench.pass(10_000);
  expect(controller.state().meetings).toEqual({ read: 'loaded', meetings: [tomorrows] });
});

test('when vorbels does not know the meeting, the officer can choose again', async () => {
  const bench = await startBroadcastBench();
  const { controller, vorbels } = bench;
  controller.actions.refresh();
  controller.actions.broadcast(PLANNING);
  await bench.settled();
  vorbels.readTodaysMeetings = () => Promise.resolve([]);
  vorbels.startMeeting = isNotKnown;
  controller.actions.start();
  await bench.settled();
  expect(controller.state()).toMatchObject({
    problem: 'Ondraval does not know this meeting. Cancel and choose it again.',
    meetings: { meetings: [] },
  });
  controller.actions.cancel();
  await bench.settled();
  vorbels.prepareMeeting = isNotKnown;
  vorbels.readTodaysMeetings = () => Promise.resolve([PLANNING]);
  controller.actions.broadcast({ ...PLANNING, id: 8 });
  await bench.settled();
  expect(controller.state()).toMatchObject({
    problem: 'Ondraval does not know this meeting. Choose it again.',
    meetings: { meetings: [PLANNING] },
  });
});

test("another device's broadcast is shown while it lasts, and this device's own is never shown as one", async () => {
  const bench = await startBroadcastBench({ row: { action: 'streaming', meetingId: 9 } });
  const { controller, vorbels } = bench;
  controller.actions.refresh();
  await bench.settled();
  expect(controller.state().row?.action).toBe('streaming');
  bench.row = { ...bench.row, action: 'offline', meetingId: null };
  await bench.pass(10_000);
  expect(controller.state().row?.action).toBe('offline');

  bench.row = { ...bench.row, ...LIVE };
  await bench.status(ON_AIR);
  controller.actions.refresh();
  await bench.settled();
  const { stopMeeting } = vorbels;
  vorbels.stopMeeting = async (...given) => {
    vorbels.readControlRow = () => new Promise(() => {});
    await stopMeeting(...given);
  };
  controller.actions.stop();
  await bench.settled();
  expect(controller.state()).toMatchObject({ busy: null, row: null });
});

test("a meeting on air counts as another device's once this device's recordings are read, or can't be", async () => {
  const bench = await startBroadcastBench({ row: LIVE });
  bench.capture.recordings = () => Promise.reject(new Error('The capture is starting.'));
  await bench.signInAgain();
  bench.controller.actions.refresh();
  await bench.settled();
  expect(bench.controller.state().row).toBe(null);
  await bench.pass(30_000);
  expect(bench.controller.state().row?.action).toBe('streaming');
});

test('the sound format can be chosen for the prepared meeting, whoever prepared it', async () => {
  const status = { ...ON_AIR, phase: 'prepared', recording: null } as const;
  const bench = await startBroadcastBench({ status, row: { meetingId: 7 } });
  bench.controller.actions.chooseFormat({ channels: 2, bitRate: 131_072 });
  await bench.settled();
  expect(bench.said).toContain('capture prepare');
});

test('support is told of a silent meeting at most every ten minutes', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  for (const minutes of [0, 5, 6]) {
    await bench.pass(minutes * 60_000);
    await bench.status({ warnings: ['lowLevel'] });
    await bench.status({ warnings: [] });
  }
  expect(bench.said).toEqual(['POST alert', 'POST alert']);
});

test('a session that ends while stopping sends the officer to sign in, with the reason', async () => {
  const bench = await startBroadcastBench({ status: ON_AIR, row: LIVE });
  bench.vorbels.stopMeeting = () => Promise.reject(new VorbelsError(401, 'Signed out'));
  bench.controller.actions.stop();
  await bench.settled();
  expect(bench.sessionChecks).toEqual([
    expect.stringMatching(/^This device has stopped sending, but/),
  ]);
  expect(bench.controller.state().after).toBeNull();

  // The session of the next person to sign in is not checked for this failure.
  bench.controller.actions.stopElsewhere();
  bench.controller.end();
  await bench.settled();
  expect(bench.sessionChecks).toHaveLength(1);
});
