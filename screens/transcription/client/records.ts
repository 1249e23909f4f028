/** What the transcription service tells of a council's transcripts. */

export type TranscriptMeeting = {
  /** The meeting's id at vorbels, as a text. */
  meetingId: string;
  title: string | null;
  live: boolean;
  /** Milliseconds since 1970 in digits, or an ISO 8601 time. */
  startedAt: string;
  lineCount: number;
  /** The summary is held back from the public. */
  summaryHeld: boolean;
};

export type TranscriptRecord = {
  /** The meeting goes on, and new lines come in. */
  live: boolean;
  /**
   * Which broadcast of the meeting it is of. It goes with every change, so that the service can refuse
   * one that was made to an earlier broadcast.
   */
  startedAt: string;
  /** By the speaker's number, of those that have one. */
  speakerNames: ReadonlyMap<number, string>;
  lines: readonly TranscriptLine[];
};

export type TranscriptLine = {
  seq: number;
  /** In seconds of the original recording, whatever was cut from it since. */
  start: number;
  /** Counted from 0. */
  speaker: number;
  text: string;
  corrected: boolean;
};

export type TranscriptSummary = {
  text: string;
  /** The council has saved it at least once. */
  councilSaved: boolean;
  /** From the public. */
  held: boolean;
};

export const JOB_STATES = ['running', 'done', 'failed'] as const;

/** Of transcribing a meeting's recording. */
export type TranscriptionJob = {
  state: (typeof JOB_STATES)[number];
  failure: string | null;
  /** How many were made. */
  lines: number | null;
  /** A sentence that says why lines may have to be taken out before the public sees them. */
  heldBack: string | null;
};

/** A councillor, offered as a speaker's name. */
export type TranscriptionRosterMember = {
  id: string;
  name: string;
  party: string | null;
  ward: string | null;
  /** In the council's archive, and nowhere else. */
  photo: string | null;
};

export type SpeakerName = {
  speaker: number;
  name: string;
  /** The councillor's, or null for a name that was typed. */
  rosterId: string | null;
};

export type TranscribableAnswer = { transcribable: boolean; reason: string | null };
