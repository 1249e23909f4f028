import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import type { StreamHealth } from '../../vorbels/broadcasts/streamHealth.ts';
import { soundInWords } from './IncomingStreamPanel.tsx';
import { createHolding } from './holding.ts';
import { connectionIsLost, liveLamp, type Standing } from './lamps.ts';
import { notHeardForLine, playerTellsOfThePause, thisDeviceLine } from './onAirLines.ts';

const NOW = 100_000;
const ITS_OWN = { id: 1, kind: 'builtIn', name: '' } as const;

function broadcast(capture: Partial<DeviceCaptureStatus>, captureNotAnswering = false) {
  const live = { ...NOT_CAPTURING, phase: 'live', link: 'connected' } as const;
  return {
    capture: { ...live, ...capture },
    captureNotAnswering,
    publicBroadcast: { on: true, streamNotStopped: false },
  };
}

test.each([
  [{ onAir: 'onAir' }, false, 'On air', 'on-air'],
  [{ onAir: 'onAir', muted: true }, false, 'Muted', 'not-heard'],
  [{ onAir: 'onAir', adjournmentSound: true }, false, 'Adjournment sound', 'not-heard'],
  [{ onAir: 'onAir', muted: true }, true, /is not answering/, 'not-heard'],
  [{ onAir: 'starting' }, false, 'Starting…', undefined],
  [{ onAir: 'notReaching' }, false, /connected, but Ondraval reads nothing/, 'not-heard'],
  [{ onAir: 'notReaching', link: 'retrying' }, false, /^Not reaching Ondraval/, 'not-heard'],
  [{ onAir: 'notReaching', soundNotTaken: true }, false, /Reload this page/, 'not-heard'],
  [{ onAir: 'noLongerLive' }, false, /no longer shows this meeting/, 'not-heard'],
] as const)('the lamp of %o, not answering: %s', (capture, notAnswering, says, tally) => {
  const lamp = liveLamp(broadcast(capture, notAnswering), false);
  expect(lamp.says).toMatch(says);
  expect(lamp.tally).toBe(tally);
});

test('while public broadcast is off, the lamp does not say that the meeting is on air', () => {
  const forNobody = {
    ...broadcast({ onAir: 'onAir' }),
    publicBroadcast: { on: false, streamNotStopped: false },
  };
  expect(liveLamp(forNobody, false)).toMatchObject({
    says: 'Nobody can listen',
    tally: 'not-heard',
  });
});

test.each([
  [{ onAir: 'notReaching' }, 'Not reaching listeners for 20 seconds'],
  [{ onAir: 'notConfirmed' }, 'Not confirmed for 20 seconds'],
  [{ onAir: 'notReaching', muted: true }, null],
  [{ onAir: 'onAir' }, null],
] as const)('the age of %o is told with what it is the age of: %s', (capture, line) => {
  expect(notHeardForLine(broadcast({ ...capture, forSeconds: 20 }))).toBe(line);
});

test.each<[Partial<DeviceCaptureStatus>, Standing, boolean, string]>([
  [{}, 'live', false, 'Recording · Plugged in'],
  [{ warnings: ['notRecording'] }, 'lost', false, 'Not recording · Plugged in'],
  [{ warnings: ['inputUnplugged'] }, 'lost', false, 'Not recording · Plugged in'],
  // A tablet goes on with its own microphone; a browser still names the one that is gone.
  [
    { warnings: ['inputUnplugged'], inputs: [ITS_OWN], inputInUse: 1 },
    'lost',
    false,
    'Recording · Plugged in',
  ],
  [
    { warnings: ['inputUnplugged'], inputs: [ITS_OWN], inputInUse: 2 },
    'lost',
    false,
    'Not recording · Plugged in',
  ],
  [{}, 'paused', false, 'Plugged in'],
  [{}, 'live', true, 'Not known'],
])('this device, with %o, %s, not answering: %s, is said to be: %s', (capture, ...rest) => {
  const [standing, notAnswering, says] = rest;
  const status = broadcast({ onBattery: false, ...capture }, notAnswering);
  expect(thisDeviceLine(status, standing)).toBe(says);
});

test.each<[DeviceCaptureStatus['onAir'], boolean, string | null, boolean]>([
  ['paused', false, null, true],
  ['paused', false, 'Trying again.', false],
  ['paused', true, null, false],
  ['noLongerLive', false, null, false],
])('in a pause judged %s, not answering: %s, with the line %s', (onAir, silent, line, tells) => {
  const state = { ...broadcast({ onAir, paused: true }, silent), pauseLine: line };
  expect(playerTellsOfThePause(state)).toBe(tells);
});

test('a connection counts as lost after five seconds, and never during a pause', () => {
  const lost = { link: 'retrying', lostAt: NOW - 5000 } as const;
  expect(connectionIsLost(broadcast(lost), NOW)).toBe(true);
  expect(connectionIsLost(broadcast(lost), NOW - 100)).toBe(false);
  expect(connectionIsLost(broadcast({ ...lost, paused: true }), NOW)).toBe(false);
  expect(connectionIsLost(broadcast({ lostAt: NOW - 9000 }), NOW)).toBe(false);
});

test('a hold is repeated every half second, and let go only once', () => {
  const timers = createHandTimers();
  const said: string[] = [];
  const holding = createHolding(
    timers,
    () => said.push('hold'),
    () => said.push('let go'),
  );
  holding.letGo();
  holding.press();
  holding.press();
  for (let passed = 0; passed < 1200; passed += 100) timers.pass(100);
  holding.letGo();
  holding.letGo();
  timers.pass(1000);
  expect(said).toEqual(['hold', 'hold', 'hold', 'let go']);
});

test.each([
  [null, 'Not known'],
  [{ bytesInRate: null }, 'Not known'],
  [{ bytesInRate: 9 }, 'Arriving'],
  [{ bytesInRate: 9, roomConnected: false }, 'Not arriving'],
  [{ bytesInRate: 0, state: 'starting' }, 'None yet'],
] as const)('the sound of another system, told as %o', (stream, words) => {
  const health = { state: 'live', roomConnected: null, ...stream } as StreamHealth;
  expect(soundInWords(stream && health)).toBe(words);
});
