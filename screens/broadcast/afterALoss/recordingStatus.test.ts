import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import { recordingStatus, sinceTheLossLine } from './recordingStatus.ts';

test.each([
  [{}, false, /^Recording/],
  [{ warnings: ['notRecording' as const] }, false, /^Not recording/],
  [{ adjournmentSound: true }, false, /^Not recording/],
  [{}, true, /is not answering/],
])('with %o, not answering: %s, the lamp says no more than is known', (capture, silent, says) => {
  const broadcast = {
    capture: { ...NOT_CAPTURING, ...capture },
    captureNotAnswering: silent,
  };
  expect(recordingStatus(broadcast, 'Recording the room.')).toMatch(says);
});

test.each([
  ['is recorded again', 3000, /recording again since/],
  [
    'is not, until the question after a long sleep is answered',
    0,
    /^The broadcast stopped on this device at \d\d:\d\d\.$/,
  ],
])('after a loss it is said that the room %s', (_what, beganAgainAt, says) => {
  const capture = { ...NOT_CAPTURING, stoppedAt: 1000, unconfirmedSince: 2000, beganAgainAt };
  expect(sinceTheLossLine({ capture, captureNotAnswering: false })).toMatch(says);
});
