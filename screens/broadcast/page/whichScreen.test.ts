import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import type { AfterThePanel } from '../controller/controllerState.ts';
import { whichScreen } from './whichScreen.ts';

const STOPPED = { shows: 'stopped' } as AfterThePanel;

test.each([
  ['otherCouncil', { phase: 'live', council: 'wharfe' }, 'live', null, STOPPED],
  [
    'sendingAfterTheStop',
    { phase: 'live', toSendAfterTheStopSeconds: 0, council: 'wharfe' },
    'live',
    'stopping',
    null,
  ],
  ['recordingOnly', { phase: 'recordingOnly' }, 'idle', null, null],
  ['liveElsewhere', {}, 'live', null, STOPPED],
  ['preparedElsewhere', {}, 'prepared', null, null],
  ['step', {}, 'idle', 'stopping', STOPPED],
  ['step', {}, 'idle', 'preparing', null],
  ['chooseMeeting', {}, 'idle', 'stoppingElsewhere', null],
  ['stopped', {}, 'idle', 'stoppingElsewhere', STOPPED],
  ['recordings', {}, 'idle', null, { shows: 'recordings', first: null, choosingFor: null }],
] as const)('shows %s', (screen, capture, elsewhere, busy, after) => {
  const status = { ...NOT_CAPTURING, council: 'northwick', ...capture };
  const state = { canCapture: true, capture: status, busy, after };
  expect(whichScreen(state, { phase: elsewhere, busy: null }, 'northwick')).toBe(screen);
  const cannot = { ...state, canCapture: false };
  expect(whichScreen(cannot, { phase: elsewhere, busy: null }, 'northwick')).toBe(
    'cannotBroadcast',
  );
});
