import { expect, onTestFinished, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import {
  MESSAGE_COUNTDOWN_CONNECTION_LOST,
  MESSAGE_COUNTDOWN_IN_BACKGROUND,
  MESSAGE_NOT_GONE_LIVE_CONNECTION_LOST,
} from '../words/countdown.ts';
import { createGoLivePress } from './goLivePress.ts';

const READY = { isOffered: true, isConnected: true, isAnswering: true };
const LOST = { isOffered: false, isConnected: false, isAnswering: true };

function pressed({ screenReader = false } = {}) {
  const timers = createHandTimers();
  const bench = { isInFront: true, quietReads: 0, leaveTheFront: () => {} };
  const goingLive = createGoLivePress({
    async screenReaderProbe() {
      return screenReader;
    },
    isInFront: () => bench.isInFront,
    onLeavingTheFront(listener) {
      bench.leaveTheFront = listener;
      return () => {};
    },
    readTheSwitchesAgain() {},
    readTheSwitchesQuietly: () => void (bench.quietReads += 1),
    timers,
  });
  onTestFinished(goingLive.end);
  goingLive.follow(READY);
  goingLive.press();
  expect(goingLive.state().isPending).toBe(true);
  return { goingLive, timers, bench };
}

const settled = () => new Promise(setImmediate);

test('the countdown runs, and closes when the connection is lost or the officer leaves the page', async () => {
  for (const [happens, message] of [
    ['lost', MESSAGE_COUNTDOWN_CONNECTION_LOST],
    ['left', MESSAGE_COUNTDOWN_IN_BACKGROUND],
    ['not answering', null],
  ] as const) {
    const { goingLive, bench } = pressed();
    await settled();
    expect(goingLive.state()).toMatchObject({ isPending: false, countdown: { counts: true } });
    if (happens === 'lost') goingLive.follow(LOST);
    if (happens === 'left') bench.leaveTheFront();
    if (happens === 'not answering') goingLive.follow({ ...READY, isAnswering: false });
    expect(goingLive.state()).toMatchObject({ countdown: null, message, timesClosed: 1 });
  }
});

test('with a screen reader the dialog waits for the officer, and the switches are read again meanwhile', async () => {
  const { goingLive, timers, bench } = pressed({ screenReader: true });
  await settled();
  bench.leaveTheFront();
  expect(goingLive.state().countdown).toEqual({ counts: false });
  timers.pass(5000);
  timers.pass(5000);
  expect(bench.quietReads).toBe(2);
  goingLive.follow(LOST);
  timers.pass(5000);
  expect(goingLive.state().message).toBe(MESSAGE_NOT_GONE_LIVE_CONNECTION_LOST);
  expect(bench.quietReads).toBe(2);
});

test('the countdown stays closed when something changes between the press and its opening', async () => {
  const left = pressed();
  left.bench.leaveTheFront();
  await settled();
  expect(left.goingLive.state()).toMatchObject({
    isPending: false,
    countdown: null,
    message: MESSAGE_COUNTDOWN_IN_BACKGROUND,
  });

  const lost = pressed();
  lost.goingLive.follow(LOST);
  await settled();
  expect(lost.goingLive.state()).toMatchObject({
    countdown: null,
    message: MESSAGE_COUNTDOWN_CONNECTION_LOST,
  });

  const testing = pressed();
  testing.goingLive.follow({ ...READY, isOffered: false });
  await settled();
  expect(testing.goingLive.state()).toMatchObject({ countdown: null, message: null });
});
