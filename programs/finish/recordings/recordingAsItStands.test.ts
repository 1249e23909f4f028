/*
 * Checks what one reading of a recording's folder says: whether it is over, which parts Stop
 * confirmed, and how long the joined file is. The folders are real temporary ones, as the answers
 * come from marker files, file times and file lengths as well as from the notes.
 */
import { utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { addPart } from '../../recordings/noteOperations.ts';
import { realNotesClocks } from '../../recordings/notesClocks.ts';
import { lastSoundAt, whenThePartsWereWritten } from '../../recordings/recordingTimes.ts';
import { newNotes } from '../../../testing/newNotes.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { whatIsJoined } from '../joining/joinPlan.ts';
import { decideItIsOver } from '../notes/whyItIsOver.ts';
import { asItStands } from './recordingAsItStands.ts';

test.each([
  [null, false, 1, 2],
  ['stopped-leaving-out', true, 1, 2],
  ['stopped', true, 3, 0],
])('with the marker %s, Stop confirmed what it says', async (marker, isOver, joined, leftOut) => {
  const folder = temporaryFolder();
  const asWritten = newNotes();
  // Only the first part is confirmed in the notes. What becomes of the other two depends on the
  // marker alone.
  for (const [index, confirmed] of [true, false, false].entries()) {
    const file = `part-${index + 1}.aac`;
    addPart(asWritten, file, realNotesClocks('a'), confirmed);
    writeFileSync(join(folder, file), '');
    // Part n is given a file time of n seconds, so the time of the last sound tells which part was
    // the last one joined: 1000 ms for part 1, 3000 ms for part 3.
    utimesSync(join(folder, file), index + 1, index + 1);
  }
  if (marker !== null) writeFileSync(join(folder, marker), '');
  const recording = await asItStands({ id: 'a', folder, notes: asWritten });
  const { notes } = recording;
  expect(recording.isOver).toBe(isOver);
  const { parts, partsLeftOut } = whatIsJoined(notes);
  expect([parts.length, partsLeftOut]).toEqual([joined, leftOut]);
  const written = await whenThePartsWereWritten(folder, notes);
  expect(lastSoundAt(notes, written)).toBe(joined * 1000);
  // The Stop goes into the notes that the reading gives back. Those passed in keep their parts as
  // they were.
  expect(asWritten.parts.map(({ confirmed }) => confirmed)).toEqual([true, false, false]);
});

test('what is decided after a reading is in the next one', async () => {
  const folder = temporaryFolder();
  const before = await asItStands({ id: 'a', folder, notes: newNotes() });
  expect(before).toMatchObject({ isOver: false, why: null, joinedBytes: null });
  await decideItIsOver(folder, 'broadcastAgain', 2);
  writeFileSync(join(folder, 'recording.mp4'), 'twelve bytes');
  const after = { isOver: true, why: 'broadcastAgain', joinedBytes: 12 };
  // An earlier reading can be passed in again, because only its id, folder and notes are used. The
  // rest is read from the disk anew.
  expect(await asItStands(before)).toMatchObject(after);
});
