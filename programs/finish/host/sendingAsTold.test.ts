import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { newNotes } from '../../../testing/newNotes.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { asItStands } from '../recordings/recordingAsItStands.ts';
import { sendingAsTheScreensAreTold, type SendingNow } from './sendingAsTold.ts';

const DUE = {
  sendingDecided: 'due',
  bytes: 12,
  uploads: [
    { person: 8, address: 'a', sentBytes: 12 },
    { person: 7, address: 'b', sentBytes: 4 },
  ],
};
const IMPORTED = { made: 'imported', meetingId: 0 } as const;

async function told(finishing: object, changes: Partial<NotesOfARecording> = {}, now?: SendingNow) {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'recording.mp4'), 'twelve bytes');
  writeFileSync(join(folder, 'finishing.json'), JSON.stringify(finishing));
  const notes = { ...newNotes(), state: 'stopped' as const, ...changes };
  return sendingAsTheScreensAreTold(await asItStands({ id: 'a', folder, notes }), now);
}

test.each<[string, object, Partial<NotesOfARecording>?]>([
  ['undecided', { ...DUE, sentAtClock: 5 }, { fromBeforeTheFinishingJob: true }],
  ['cannotBeJoined', { sentAtClock: 5, joinFailedForGood: true }],
  ['noMeeting', { refusedBecause: 'tooBig' }, IMPORTED],
  ['refused', { refusedBecause: 'tooBig', meetingChosen: { meetingId: 7 } }, IMPORTED],
  ['sent', { ...DUE, sentAtClock: 5, refusedBecause: 'tooBig' }],
  ['notNeeded', { sendingDecided: 'notNeeded' }],
  ['held', { sendingDecided: 'held' }],
  ['undecided', {}],
  ['undecided', DUE, { state: 'live' }],
  ['waiting', DUE],
])('%s: %j %j', async (sending, finishing, changes) => {
  expect((await told(finishing, changes)).sending).toBe(sending);
});

test('what a waiting recording waits for, and how much ve-zevoda holds of it', async () => {
  const waiting = { sending: 'waiting', waitingFor: 'network', sentBytes: 4, totalBytes: 12 };
  expect(await told(DUE)).toEqual(waiting);
  const waitingForASignIn = { ...DUE, waitingFor: 'signIn' };
  expect(await told(waitingForASignIn)).toEqual({ ...waiting, waitingFor: 'signIn' });
  expect(await told(waitingForASignIn, {}, { broadcasting: true })).toEqual({
    ...waiting,
    waitingFor: 'theBroadcast',
  });
  // The bytes that another person's upload holds are no part of this one.
  const going = { sending: 'going', waitingFor: null, totalBytes: 12 };
  expect(await told(DUE, {}, { goingAs: 7 })).toEqual({ ...going, sentBytes: 4 });
  expect(await told(DUE, {}, { goingAs: 9 })).toEqual({ ...going, sentBytes: 0 });
  expect((await told({ ...DUE, sentAtClock: 5 })).sentBytes).toBe(12);
});
