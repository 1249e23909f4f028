/*
 * Checks the sentence that `whatItDoes` gives for a capture status against the words it should
 * contain or begin with.
 */
import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import { whatItDoes } from './whatItDoes.ts';

const ASKED = { because: 'slept', lostAtClock: 1000, backAtClock: 2000 } as const;

// A live capture with the 'notRecording' warning still reads as broadcasting, because `whatItDoes`
// asks about the recording only in the phases 'resuming' and 'recordingOnly'.
test.each<[Partial<DeviceCaptureStatus>, RegExp]>([
  [{ phase: 'live' }, /is broadcasting/],
  [{ phase: 'live', paused: true }, /^Paused/],
  [{ phase: 'live', warnings: ['notRecording'] }, /is broadcasting/],
  [{ phase: 'resuming', answerWanted: ASKED, beganAgainAt: 2000 }, /is recording/],
  [{ phase: 'resuming', answerWanted: ASKED }, /^Not recording/],
  [{ phase: 'recordingOnly' }, /is recording/],
  [{ phase: 'recordingOnly', warnings: ['notRecording'] }, /^Not recording/],
])('before the sign-in, the officer reads what the capture really does: %o', (status, says) => {
  expect(whatItDoes({ ...NOT_CAPTURING, ...status })).toMatch(says);
});
