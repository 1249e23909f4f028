/** A broadcast's notes as it goes live, and what the capture says of one without trouble. */
import { newRecordingNotes } from '../programs/recordings/noteOperations.ts';
import { realNotesClocks } from '../programs/recordings/notesClocks.ts';
import type {
  ComputerEvidence,
  NotesClocks,
  NotesOfARecording,
} from '../programs/recordings/recordingNotes.ts';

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

export const NO_TROUBLE_SEEN: Omit<ComputerEvidence, 'liveMilliseconds' | 'framesRecorded'> = {
  linkLossesWhileLive: 0,
  framesNotSentWhileLive: 0,
  framesNotRecorded: 0,
  partFailed: false,
  timesVorbelsDroppedTheMeeting: 0,
  wentOnAir: true,
  timesNotReachingAfterOnAir: 0,
  wowzaAnsweredTheStop: true,
};

/** What an upload begins with when nobody chose a meeting or a council for the recording. */
export const NOTHING_CHOSEN = { meetingChosenId: 0, councilChosen: null };
