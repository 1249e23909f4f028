/*
 * Checks how a recording's id is built, recognised and sorted, and how its times and its end are
 * told from its parts, notes and markers. The tests use real files in temporary folders, with file
 * times set by hand so that exact milliseconds can be expected. Notes and files are changed step
 * by step within a test, so the later expectations rest on the steps before them.
 */
import { mkdirSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { newNotes } from '../../testing/newNotes.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { addPart, noteThatStopWasPressed } from './noteOperations.ts';
import { realNotesClocks } from './notesClocks.ts';
import { isOver } from './recordingIsOver.ts';
import {
  lastRecordedAt,
  lastSoundAt,
  recordedAt,
  whenThePartsWereWritten,
} from './recordingTimes.ts';
import { everyRecordingIn, isAnId, recordingId, stampedAtClock } from './recordingsFolder.ts';
import { markTheStop } from './markers.ts';

const ID = 'abc-1234-20261014T090507Z';

function notesWithParts(confirmed: boolean[]) {
  const clocks = realNotesClocks('a');
  const notes = newNotes(clocks);
  for (const [index, isConfirmed] of confirmed.entries()) {
    addPart(notes, `part-${index + 1}.aac`, clocks, isConfirmed);
  }
  return notes;
}

test('an id names its recording, to the second in which it went live', () => {
  // Months count from 0 here, so 9 is October. The 999 milliseconds show that a stamp is cut to
  // its second, not rounded up to 08.
  const wentLive = Date.UTC(2026, 9, 14, 9, 5, 7, 999);
  expect(recordingId('abc', 1234, wentLive)).toBe(ID);
  expect(stampedAtClock(ID)).toBe(wentLive - 999);
  // Month 13 and day 99 fit the stamp's pattern of digits but parse to NaN, which becomes 0.
  expect(stampedAtClock('abc-1234-20261399T090507Z')).toBe(0);
  expect(stampedAtClock('recording-5')).toBe(0);
});

test.each([
  [ID, true],
  [`abc-${'9'.repeat(19)}-20261014T090507Z`, true],
  [`abc-${'9'.repeat(20)}-20261014T090507Z`, false],
  ['Abc-0-20261014T090507Z', false],
  [`${ID}/`, false],
  [`${ID}\n`, false],
  [`../${ID}`, false],
  [null, false],
])('%j as an id: %s', (text, is) => {
  expect(isAnId(text)).toBe(is);
});

test('only folders named as ids are recordings, oldest first', async () => {
  const recordings = temporaryFolder();
  // Listed in the expected order: b comes first by its older stamp, and the two with equal stamps
  // are ordered by the whole id.
  const ids = ['b-1-20250101T000000Z', 'a-0-20260101T000000Z', 'a-9-20260101T000000Z'];
  for (const id of [...ids, 'c-1-20240101T000000Z.removing']) mkdirSync(join(recordings, id));
  // This file and the link below have valid names, but neither counts as a directory: the entry
  // describes the link, not the folder it leads to.
  writeFileSync(join(recordings, 'd-1-20240101T000000Z'), '');
  symlinkSync(recordings, join(recordings, 'e-1-20240101T000000Z'));
  expect(await everyRecordingIn(recordings)).toEqual(ids.map((id) => join(recordings, id)));
  expect(await everyRecordingIn(join(recordings, 'missing'))).toEqual([]);
  await expect(everyRecordingIn(join(recordings, 'd-1-20240101T000000Z'))).rejects.toThrow(
    'ENOTDIR',
  );
});

test('the last sound leaves out what nobody has vouched for', async () => {
  const folder = join(temporaryFolder(), ID);
  mkdirSync(folder);
  // The fourth part gets no file, so its time below is null.
  const notes = notesWithParts([true, true, false, false]);
  for (const [part, seconds] of [5, 4, 6.7899].entries()) {
    const file = join(folder, `part-${part + 1}.aac`);
    writeFileSync(file, '');
    utimesSync(file, seconds, seconds);
  }
  const written = await whenThePartsWereWritten(folder, notes);
  expect(written).toEqual([5000, 4000, expect.closeTo(6789.9), null]);
  // Part 3 is newer but not confirmed. Of the confirmed 5000 and 4000 the later time counts, not
  // the later part.
  expect(lastSoundAt(notes, written)).toBe(5000);
  expect(lastRecordedAt(written)).toBe(6789);
  expect(recordedAt(ID, notes, written)).toBe(6789);
  expect(recordedAt(ID, notesWithParts([]), [])).toBe(stampedAtClock(ID));
  noteThatStopWasPressed(notes, 9000, true);
  expect(recordedAt(ID, notes, written)).toBe(9000);
});

test('a recording is over by its notes, a Stop marker or a reason of the finishing', async () => {
  const folder = temporaryFolder();
  const notes = notesWithParts([]);
  const finishing = join(folder, 'finishing.json');
  expect(await isOver(folder, notes)).toBe(false);
  writeFileSync(finishing, '{"why":5}');
  expect(await isOver(folder, notes)).toBe(false);
  writeFileSync(finishing, '{"why":"abandoned"}');
  expect(await isOver(folder, notes)).toBe(true);
  writeFileSync(finishing, '{"why":"aband');
  expect(await isOver(folder, notes)).toBe(false);
  // The finishing file is still cut short, so the marker alone makes the recording over.
  await markTheStop(folder, false, () => {});
  expect(await isOver(folder, notes)).toBe(true);

  // Looking into a link to itself fails with ELOOP, which must not pass for a recording that goes
  // on. Notes with a stop settle the answer without that failure.
  const loop = join(folder, 'loop');
  symlinkSync(loop, loop);
  await expect(isOver(loop, notes)).rejects.toThrow('ELOOP');
  noteThatStopWasPressed(notes, 1, true);
  expect(await isOver(loop, notes)).toBe(true);
});
