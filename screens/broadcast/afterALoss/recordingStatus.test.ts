import { expect, test } from 'vitest';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import { recordingStatus } from './recordingStatus.ts';

test.each([
  [[], false, /^Recording/],
  [['notRecording' as const], false, /^Not recording/],
  [[], true, /is not answering/],
])('with %o, not answering: %s, the lamp says no more than is known', (warnings, silent, says) => {
  const broadcast = {
    capture: { ...NOT_CAPTURING, warnings },
    captureNotAnswering: silent,
  };
  expect(recordingStatus(broadcast, 'Recording the room.')).toMatch(says);
});
