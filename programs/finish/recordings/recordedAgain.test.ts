/*
 * Checks when a later recording counts as its meeting recorded again. Each case adds one recording
 * to the same five, then asks three times: with no answered hold, and with one answered at two
 * different moments.
 */
import { expect, test } from 'vitest';
import type { NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { writeARecording } from '../../../testing/recordingOnDisk.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { wasRecordedAgain } from './recordedAgain.ts';

const BEGAN = Date.UTC(2026, 0, 1);
const WITHOUT_A_MEETING = { meetingId: 0, made: 'recordedWithoutOndraval' } as const;
const IMPORTED = { meetingId: 0, made: 'imported' } as const;

test.each<[number, Partial<NotesOfARecording>, boolean]>([
  [0, { meetingId: 1 }, true],
  [1, { meetingId: 1 }, false],
  [0, { meetingId: 2 }, false],
  [0, WITHOUT_A_MEETING, false],
  [0, IMPORTED, false],
])('%i s after the first, the meeting of %j was recorded again later: %s', async (...given) => {
  const [seconds, changed, is] = given;
  const runFolder = temporaryFolder();
  const write = (after: number, notes: object) =>
    writeARecording(runFolder, BEGAN + after * 1000, { council: 'a', ...notes });
  write(1, { meetingId: 1 });
  // Shares the meeting number but not the council. Both must match, so this one never makes the
  // answer true.
  write(2, { council: 'b', meetingId: 1 });
  write(3, WITHOUT_A_MEETING);
  write(4, IMPORTED);
  write(0, { meetingId: 2 });
  const recording = write(seconds, changed);
  expect(await wasRecordedAgain(runFolder, recording)).toBe(is);
  expect(await wasRecordedAgain(runFolder, recording, BEGAN)).toBe(is);
  // Only a first part that began after the answer counts. The one at 1 s began at that very
  // moment, so it drops out.
  expect(await wasRecordedAgain(runFolder, recording, BEGAN + 1000)).toBe(false);
});
