import { expect, test } from 'vitest';
import type { NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { newNotes } from '../../../testing/newNotes.ts';
import { sendingNotesIn } from './sendingNotes.ts';
import { whatItIsOf } from './whatItIsOf.ts';

const IMPORTED: NotesOfARecording = { ...newNotes(), made: 'imported', meetingId: 0 };
const BROADCAST: NotesOfARecording = { ...newNotes(), meetingTitle: 'Council' };

function isOf(notes: NotesOfARecording, finishing = {}) {
  const { council, meetingId, meetingTitle } = whatItIsOf(notes, sendingNotesIn(finishing));
  return [council, meetingId, meetingTitle];
}

test('a meeting chosen counts only where there was none, and a council chosen always', () => {
  const chosen = {
    meetingChosen: { meetingId: 77, meetingTitle: 'Planning' },
    councilChosen: { council: 'xyz' },
  };
  expect(isOf(BROADCAST)).toEqual(['abc', 1234, 'Council']);
  expect(isOf(BROADCAST, chosen)).toEqual(['xyz', 1234, 'Council']);
  expect(isOf(IMPORTED)).toEqual(['abc', 0, null]);
  expect(isOf(IMPORTED, chosen)).toEqual(['xyz', 77, 'Planning']);
  const untitled = { meetingChosen: { meetingId: 77, meetingTitle: 5 } };
  expect(isOf(IMPORTED, untitled)).toEqual(['abc', 77, null]);
});

test.each([
  { meetingChosen: [77] },
  ...[0, -4, 12.5, '77', 2 ** 53].map((meetingId) => ({ meetingChosen: { meetingId } })),
  ...['Xyz', '', 'x'.repeat(33), 5].map((council) => ({ councilChosen: { council } })),
])('%j is no choice', (finishing) => {
  expect(isOf(IMPORTED, finishing)).toEqual(['abc', 0, null]);
});
