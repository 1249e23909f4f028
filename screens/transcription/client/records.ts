/** What the transcription service says about a council's transcripts. */

export type TranscriptMeeting = {
  /** The meeting's id at vorbels, as a text. */
  meetingId: string;
  title: string | null;
  live: boolean;
  /** Milliseconds since 1970 in digits, or an ISO 8601 time. */
  startedAt: string;
  lineCount: number;
  /** True while the summary is held back from the public. */
  summaryHeld: boolean;
};

export type TranscriptRecord = {
  /** True while the meeting is on air and new lines come in. */
  live: boolean;
  /**
   * When the broadcast began that this transcript is from. Every change is sent with it, so that
   * the service can refuse changes to an earlier broadcast.
   */
  startedAt: string;
  /** The names by the speaker's number. Some speakers have none. */
  speakerNames: ReadonlyMap<number, string>;
  lines: readonly TranscriptLine[];
};

export type TranscriptLine = {
  seq: number;
  /**
   * Where the line begins, in seconds of the original recording, whatever was cut from it since.
   */
  start: number;
  /** The speaker's number, counted from 0. */
  speaker: number;
  text: string;
  corrected: boolean;
};

export type TranscriptSummary = {
  text: string;
  /** True once the council has saved the summary. */
  councilSaved: boolean;
  /** True while the summary is held back from the public. */
  held: boolean;
};

export const JOB_STATES = ['running', 'done', 'failed'] as const;

/** The transcribing of a meeting's recording. */
export type TranscriptionJob = {
  state: (typeof JOB_STATES)[number];
  failure: string | null;
  /** The number of lines that the job made. */
  lines: number | null;
  /** A sentence that says why lines may have to be taken out before the public may see them. */
  heldBack: string | null;
};

/** A councillor whose name is offered for a speaker. */
export type TranscriptionRosterMember = {
  id: string;
  name: string;
  party: string | null;
  ward: string | null;
  /** The address of a photo in the council's archive; none from anywhere else. */
  photo: string | null;
};

export type SpeakerName = {
  speaker: number;
  name: string;
  /** The councillor's id, or null for a name that was typed. */
  rosterId: string | null;
};

export type TranscribableAnswer = { transcribable: boolean; reason: string | null };
