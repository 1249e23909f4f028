/*
 * Tests how a recording comes to be over and which of its parts are then joined. Each test works
 * on a fresh temporary folder, since the answers come from two places: the notes passed in, and
 * the files beside them, which are the finishing file and the stop marker.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { addPart } from '../../recordings/noteOperations.ts';
import { realNotesClocks } from '../../recordings/notesClocks.ts';
import { newNotes } from '../../../testing/newNotes.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { readFinishingFile } from '../notes/finishingFile.ts';
import {
  decideItIsOver,
  isOver,
  partsStopLeftOut,
  theOfficerEndedIt,
  whatIsJoined,
} from './recordingOver.ts';

test('the first reason for which a recording is over is kept, and must be a word', async () => {
  const folder = temporaryFolder();
  // The last of these has 41 letters, one more than a reason may have.
  for (const odd of [null, '', 'stop-pressed', 'a'.repeat(41)]) {
    const decided = decideItIsOver(folder, odd, 1);
    await expect(decided).rejects.toThrow('no reason given for ending the recording');
  }
  // A refused reason throws before the record is changed, so nothing is kept.
  expect(await readFinishingFile(folder)).toBeNull();
  expect(await isOver(folder, newNotes())).toBe(false);

  await decideItIsOver(folder, 'broadcastAgain', 2);
  await decideItIsOver(folder, 'stopPressed', 3);
  // Null is refused above but passes here, because a reason is already kept and the new one isn't
  // looked at.
  await decideItIsOver(folder, null, 4);
  const kept = { version: 1, why: 'broadcastAgain', decidedAtClock: 2 };
  expect(await readFinishingFile(folder)).toEqual(kept);
  expect(await isOver(folder, newNotes())).toBe(true);
  expect(await theOfficerEndedIt(folder, newNotes())).toBe(false);
});

// Parts are confirmed as true, false, false. Only the marker `stopped` confirms the last two, so
// all 3 are joined; otherwise 1 is joined and 2 are left out.
test.each([
  [null, false, 1, 2],
  ['stopped-leaving-out', true, 1, 2],
  ['stopped', true, 3, 0],
])('with the marker %s, Stop confirmed what it says', async (marker, ended, joined, leftOut) => {
  const folder = temporaryFolder();
  const notes = newNotes();
  for (const [index, confirmed] of [true, false, false].entries()) {
    addPart(notes, `part-${index + 1}.aac`, realNotesClocks('a'), confirmed);
  }
  if (marker !== null) writeFileSync(join(folder, marker), '');
  expect(await theOfficerEndedIt(folder, notes)).toBe(ended);
  const { parts, partsLeftOut } = await whatIsJoined(folder, notes);
  expect([parts.length, partsLeftOut]).toEqual([joined, leftOut]);
  expect(await partsStopLeftOut(folder, notes)).toBe(leftOut);
  // Stop's confirmation is applied to a copy, so the caller's notes must stay as they were.
  expect(notes.parts.map(({ confirmed }) => confirmed)).toEqual([true, false, false]);
});
