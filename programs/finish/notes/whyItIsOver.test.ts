import { expect, test } from 'vitest';
import { newNotes } from '../../../testing/newNotes.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { readFinishingFile } from './finishingFile.ts';
import { decideItIsOver, theOfficerEndedIt } from './whyItIsOver.ts';

test('the first reason for which a recording is over is kept, and must be a word', async () => {
  const folder = temporaryFolder();
  for (const odd of [null, '', 'stop-pressed', 'a'.repeat(41)]) {
    const decided = decideItIsOver(folder, odd, 1);
    await expect(decided).rejects.toThrow('no reason given for ending the recording');
  }
  expect(await readFinishingFile(folder)).toBeNull();

  await decideItIsOver(folder, 'broadcastAgain', 2);
  await decideItIsOver(folder, 'stopPressed', 3);
  await decideItIsOver(folder, null, 4);
  const kept = { version: 1, why: 'broadcastAgain', decidedAtClock: 2 };
  expect(await readFinishingFile(folder)).toEqual(kept);
});

test.each([
  ['live', 'broadcastAgain', false],
  ['live', 'meetingEnded', true],
  ['stopped', null, true],
] as const)('the officer ended one that is %s, over for %s: %s', (state, why, is) => {
  expect(theOfficerEndedIt({ ...newNotes(), state }, why)).toBe(is);
});
