import { expect, test } from 'vitest';
import { listedRecording } from '../../../../testing/listedRecording.ts';
import { isForAPersonToDecide, recordingNeedsALook } from './afterRecordings.ts';

test.each([
  ['still to be joined', false, false, { joined: false }],
  ['not joined yet, as the disk is full', true, false, { joined: false, joinFailed: true }],
  ['never to be joined', true, true, { joinFailed: true, sending: 'cannotBeJoined' }],
  ['held', true, true, { sending: 'held' }],
] as const)(
  'a recording %s is looked at: %o, and may be taken off the list: %o',
  (_what, needsALook, isForAPerson, told) => {
    const recording = listedRecording({
      id: 'northby-7-20261014T120000Z',
      council: 'northby',
      meetingId: 7,
      meetingTitle: null,
      beganAt: 1,
      lastSoundAt: 2,
      lastRecordedAt: 2,
      ...told,
    });
    expect(recordingNeedsALook(recording, 'northby')).toBe(needsALook);
    expect(isForAPersonToDecide(recording, 'northby')).toBe(isForAPerson);
  },
);
