/** The notes of a broadcast that has just gone live. */
import { newRecordingNotes } from '../capture/recording/noteOperations.ts';
import { realNotesClocks } from '../capture/recording/notesClocks.ts';
import type { NotesClocks, NotesOfARecording } from '../capture/recording/recordingNotes.ts';

export function newNotes(clocks: NotesClocks = realNotesClocks('a')): NotesOfARecording {
  return newRecordingNotes(
    {
      council: 'abc',
      meetingId: 1234,
      meetingTitle: null,
      sampleRate: 48_000,
      silenceBeforeMilliseconds: 0,
    },
    clocks,
    0,
  );
}
