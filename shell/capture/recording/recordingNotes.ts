/**
 * A recording's notes, the file journal.json beside its parts: what must outlive a crash, a sleep
 * or a restart, so that the meeting can be carried on and its recording joined, judged and sent.
 * No password or token is ever put in them.
 */
import type { AnswerWanted } from '../../shared/protocol/captureProtocol.ts';

export const MADE_BY_A_BROADCAST = 'broadcast';
/** The room recorded alone for a council, with no meeting and nothing sent. */
export const MADE_WITHOUT_ONDRAVAL = 'recordedWithoutOndraval';
/** A file that the officer picked, copied in. */
export const MADE_BY_AN_IMPORT = 'imported';
export const MADE = [MADE_BY_A_BROADCAST, MADE_WITHOUT_ONDRAVAL, MADE_BY_AN_IMPORT] as const;
export type Made = (typeof MADE)[number];

export const STATES = ['live', 'stopped'] as const;
export type RecordingState = (typeof STATES)[number];

/** What the capture can be told of before it is lost. */
export const TOLD_OF = ['sleep', 'computerGoingDown'] as const;
export type ToldOf = (typeof TOLD_OF)[number];

/** `startedAtMs` until vorbels has given the start. */
export const START_NOT_KNOWN = 0;
/** `meetingId` of a recording that is not a broadcast's while no meeting is chosen for it. */
export const NO_MEETING_YET = 0;
/** `sampleRate` of an imported file. */
export const RATE_NOT_KNOWN = 0;

/**
 * Times named AtClock are by the calendar clock, in milliseconds since 1970. The fields stand in
 * the order in which journal.json gives them.
 */
export type NotesOfARecording = {
  council: string;
  meetingId: number;
  meetingTitle: string | null;
  sampleRate: number;
  state: RecordingState;
  /** How long the meeting had been going on at vorbels when the capture went live. */
  silenceBeforeMilliseconds: number;
  /** 0 until Stop is pressed. */
  stopPressedAtClock: number;
  /** Every part begun, in order: the n-th is part-n.aac. */
  parts: NotedPart[];
  /** When the notes were last written, and when the computer had started, reckoned then. */
  lastRanAtClock: number;
  lastRanBootedAtClock: number;
  /** The largest line number of the power-events file that the capture has applied. */
  powerEventsTakenIn: number;
  /** The last tick before the ticks were found stopped while the connection stayed up. */
  gapFoundAtClock: number | null;
  toldOf: { what: ToldOf; atClock: number } | null;
  /** Nothing more is sent until the officer has answered. */
  answerWanted: AnswerWanted | null;
  /** By vorbels's own clock. */
  startedAtMs: number;
  /** Null when no capture followed the meeting whole. */
  evidence: ComputerEvidence | null;
  /** When this device's pause began, null while it is not paused. */
  pausedAtClock: number | null;
  made: Made;
  /** Never written: such a recording is left for a person to decide about. */
  fromBeforeTheFinishingJob: boolean;
};

/**
 * Three clocks, so that two neighbouring parts can be set apart by the best one that both carry: a
 * process's own, the time since the computer started, or the calendar.
 */
export type NotedPart = {
  file: string;
  beganAtClock: number;
  /** Milliseconds since the computer started, read at the same moment. */
  beganAtSinceBoot: number;
  bootedAtClock: number;
  /** The capture process that began it, and that process's monotonic clock at the time. */
  beganBy: { process: string; milliseconds: number };
  /** Known to be the meeting's: vorbels or the officer vouches for what follows a loss. */
  confirmed: boolean;
  sentToWowza: boolean;
};

/** What the capture saw of a meeting between going live and the Stop press. */
export type ComputerEvidence = {
  liveMilliseconds: number;
  linkLossesWhileLive: number;
  framesNotSentWhileLive: number;
  framesRecorded: number;
  framesNotRecorded: number;
  /** The part's file met a write failure, so the copy on the disk may be incomplete. */
  partFailed: boolean;
  timesVorbelsDroppedTheMeeting: number;
  wentOnAir: boolean;
  timesNotReachingAfterOnAir: number;
  wowzaAnsweredTheStop: boolean;
};

/** The clocks with which the notes and the parts are stamped. */
export type NotesClocks = {
  clockMilliseconds(): number;
  sinceBootMilliseconds(): number;
  /** The id of the capture process. */
  readonly processId: string;
  /** Since the process began, with its fraction. */
  processMilliseconds(): number;
};
