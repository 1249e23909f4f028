import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import { whatItDoes } from './whatItDoes.ts';

test.each<[Partial<DeviceCaptureStatus>, RegExp]>([
  [{ phase: 'live' }, /is broadcasting/],
  [{ phase: 'live', paused: true }, /^Paused/],
  [{ phase: 'live', warnings: ['notRecording'] }, /is broadcasting/],
  [{ phase: 'recordingOnly' }, /is recording/],
  [{ phase: 'recordingOnly', warnings: ['notRecording'] }, /^Not recording/],
])('before the sign-in, the officer reads what the capture really does: %o', (status, says) => {
  expect(whatItDoes({ ...NOT_CAPTURING, ...status })).toMatch(says);
});
