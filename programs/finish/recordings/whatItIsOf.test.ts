/*
 * Checks how the choices in finishing.json combine with a recording's own notes. The helper asks
 * for the council, meeting and title one by one, and makes sure that the combined answer agrees
 * with them.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { newNotes } from '../../../testing/newNotes.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { councilOf, meetingOf, titleOf, whatItIsOf } from './whatItIsOf.ts';

const IMPORTED: NotesOfARecording = { ...newNotes(), made: 'imported', meetingId: 0 };
const BROADCAST: NotesOfARecording = { ...newNotes(), meetingTitle: 'Council' };

async function isOf(notes: NotesOfARecording, finishing?: object) {
  const folder = temporaryFolder();
  if (finishing) writeFileSync(join(folder, 'finishing.json'), JSON.stringify(finishing));
  const found = {
    council: await councilOf(folder, notes),
    meetingId: await meetingOf(folder, notes),
  };
  const imported = notes.made === 'imported';
  expect(await whatItIsOf(folder, async () => notes)).toEqual({ ...found, imported });
  return [found.council, found.meetingId, await titleOf(folder, notes)];
}

test('a meeting chosen counts only where there was none, and a council chosen always', async () => {
  const chosen = {
    meetingChosen: { meetingId: 77, meetingTitle: 'Planning' },
    councilChosen: { council: 'xyz' },
  };
  expect(await isOf(BROADCAST)).toEqual(['abc', 1234, 'Council']);
  // The broadcast meeting 1234 stays although 77 was chosen, while the council changes from abc to
  // xyz.
  expect(await isOf(BROADCAST, chosen)).toEqual(['xyz', 1234, 'Council']);
  expect(await isOf(IMPORTED)).toEqual(['abc', 0, null]);
  expect(await isOf(IMPORTED, chosen)).toEqual(['xyz', 77, 'Planning']);
  // A title that is not text is dropped, but the meeting's number still counts.
  const untitled = { meetingChosen: { meetingId: 77, meetingTitle: 5 } };
  expect(await isOf(IMPORTED, untitled)).toEqual(['abc', 77, null]);
  expect(await whatItIsOf(temporaryFolder(), async () => null)).toBeNull();
});

// A meeting's number must be a whole number from 1 up that JavaScript holds exactly; 2 ** 53 is
// the first one past that range. A choice that fails its check is treated as if none had been
// made, so the notes' own values come back.
test.each([
  { meetingChosen: [77] },
  ...[0, -4, 12.5, '77', 2 ** 53].map((meetingId) => ({ meetingChosen: { meetingId } })),
  ...['Xyz', '', 'x'.repeat(33), 5].map((council) => ({ councilChosen: { council } })),
])('%j is no choice', async (finishing) => {
  expect(await isOf(IMPORTED, finishing)).toEqual(['abc', 0, null]);
});
