/**
 * A recording's notes, in the file journal.json beside its parts. They hold what must outlive a
 * crash, a sleep or a restart, so that the meeting can be carried on and its recording joined,
 * judged and sent. No password or token is ever put in them.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import {
  ANSWER_WANTED_BECAUSE,
  isACouncilName,
  type AnswerWanted,
} from '../../protocol/captureProtocol.ts';
import { RECORDING_MADE, type RecordingMade } from '../../protocol/finishProtocol.ts';
import { isARecord, isOneOf, recordFromJson } from '../../tools/records.ts';

export const NOTES_FILE_NAME = 'journal.json';

export const MADE_BY_A_BROADCAST = 'broadcast';
/** The room recorded alone for a council, with no meeting and nothing sent. */
export const MADE_WITHOUT_ONDRAVAL = 'recordedWithoutOndraval';
/** A file that the officer picked, copied in. */
export const MADE_BY_AN_IMPORT = 'imported';

const STATES = ['live', 'stopped'] as const;
export type RecordingState = (typeof STATES)[number];

/** What the capture may have been told of before it was lost. */
const TOLD_OF = ['sleep', 'computerGoingDown'] as const;
export type ToldOf = (typeof TOLD_OF)[number];

/** `startedAtMs` until vorbels has given the start. */
export const START_NOT_KNOWN = 0;
/** Stands for the meeting of a recording made without one, until a person chooses it. */
export const NO_MEETING = 0;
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
  /**
   * When the notes were last written; and when the computer had started, as worked out at that
   * time.
   */
  lastRanAtClock: number;
  lastRanBootedAtClock: number;
  /** The largest line number of the power-events file that the capture has applied. */
  powerEventsTakenIn: number;
  /** The last tick before the ticks were found stopped while the connection stayed up. */
  gapFoundAtClock: number | null;
  toldOf: { what: ToldOf; atClock: number } | null;
  /** Nothing more is sent until the officer has answered. */
  answerWanted: AnswerWanted | null;
  /** When vorbels started the broadcast, by its own clock. */
  startedAtMs: number;
  /** Null when no capture followed the meeting whole. */
  evidence: ComputerEvidence | null;
  /** When this device's pause began, null while it is not paused. */
  pausedAtClock: number | null;
  /** The latest start, by vorbels's own clock: a broadcast gets a new one as each pause ends. */
  lastStartedAtMs: number;
  /** The adjournment sound is switched on, in place of the room. */
  adjournmentSound: boolean;
  made: RecordingMade;
  /**
   * True for notes of the first version, which are never written any more. A person decides about
   * such a recording.
   */
  fromBeforeTheFinishingJob: boolean;
};

/**
 * A part has the time by three clocks: the process's own, the time since the computer started, and
 * the calendar. The gap between two parts is measured by the best one that both share.
 */
export type NotedPart = {
  file: string;
  beganAtClock: number;
  /** Milliseconds since the computer started, read at the same moment. */
  beganAtSinceBoot: number;
  bootedAtClock: number;
  /** The capture process that began it, and that process's monotonic clock at the time. */
  beganBy: { process: string; milliseconds: number };
  /**
   * True when the part is known to be the meeting's. After a loss, vorbels or the officer must say
   * so.
   */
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
  /** Writing a part's file failed, so the copy on the disk may be incomplete. */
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
  /** Milliseconds since the process began, with their fraction. */
  processMilliseconds(): number;
};

const VERSION = 2;
/** This version is still read, though it lacks what the finishing process needs to know. */
const VERSION_BEFORE_THE_FINISHING_JOB = 1;
/** A tablet writes notes of its own, which no computer reads. */
const DEVICE = 'computer';

/** Every rate that an ADTS header can name. */
export const RATES_A_RECORDING_CAN_HOLD: readonly number[] = [
  96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000, 7350,
];

const EVIDENCE_KINDS: Record<keyof ComputerEvidence, (value: unknown) => boolean> = {
  liveMilliseconds: isACount,
  linkLossesWhileLive: isACount,
  framesNotSentWhileLive: isACount,
  framesRecorded: isACount,
  framesNotRecorded: isACount,
  partFailed: isTrueOrFalse,
  timesVorbelsDroppedTheMeeting: isACount,
  wentOnAir: isTrueOrFalse,
  timesNotReachingAfterOnAir: isACount,
  wowzaAnsweredTheStop: isTrueOrFalse,
};

/** The keys that are written, in their order, of the notes and of every record within them. */
const KEYS_WRITTEN = [
  ['version', 'device', 'council', 'meetingId', 'meetingTitle', 'sampleRate', 'state'],
  ['silenceBeforeMilliseconds', 'stopPressedAtClock'],
  ['parts', 'file', 'beganAtClock', 'beganAtSinceBoot', 'bootedAtClock'],
  ['beganBy', 'process', 'milliseconds', 'confirmed', 'sentToWowza'],
  ['lastRanAtClock', 'lastRanBootedAtClock', 'powerEventsTakenIn', 'gapFoundAtClock'],
  ['toldOf', 'what', 'atClock'],
  ['answerWanted', 'because', 'lostAtClock', 'backAtClock'],
  ['startedAtMs', 'evidence', ...Object.keys(EVIDENCE_KINDS)],
  ['pausedAtClock', 'lastStartedAtMs', 'adjournmentSound', 'made'],
].flat();

export function notesToJson(notes: NotesOfARecording): string {
  return JSON.stringify({ version: VERSION, device: DEVICE, ...notes }, KEYS_WRITTEN);
}

/** "part-n.aac", counted from 1. */
export function partName(number: number): string {
  return `part-${number}.aac`;
}

/** The notes in a recording's folder, or null when they cannot be read or aren't whole. */
export async function readNotes(folder: string): Promise<NotesOfARecording | null> {
  try {
    return notesFromJson(await readFile(join(folder, NOTES_FILE_NAME), 'utf8'));
  } catch {
    return null;
  }
}

/**
 * Gives null for any text that breaks a rule: notes half understood could lose a part of a meeting.
 */
export function notesFromJson(text: string): NotesOfARecording | null {
  const record = recordFromJson(text);
  if (record === null) return null;
  try {
    return notesFrom(record);
  } catch (error) {
    if (error instanceof NotNotes) return null;
    throw error;
  }
}

class NotNotes extends Error {}

function notesFrom(record: Record<string, unknown>): NotesOfARecording {
  const version = wanted(record, 'version', isAVersionRead);
  const isFromBefore = version === VERSION_BEFORE_THE_FINISHING_JOB;
  const made =
    !isFromBefore && isOneOf(RECORDING_MADE, record['made']) ? record['made'] : MADE_BY_A_BROADCAST;
  wanted(record, 'device', (value) => value === DEVICE);
  const startedAtMs = isFromBefore ? START_NOT_KNOWN : wanted(record, 'startedAtMs', isACount);
  const lastStartedAtMs = record['lastStartedAtMs'];
  return {
    council: wanted(record, 'council', isACouncilName),
    meetingId: wanted(
      record,
      'meetingId',
      (value): value is number =>
        isACount(value) && (value !== NO_MEETING || made !== MADE_BY_A_BROADCAST),
    ),
    meetingTitle: wanted(record, 'meetingTitle', isTextOrNull),
    sampleRate: wanted(
      record,
      'sampleRate',
      (value): value is number =>
        isACount(value) &&
        (RATES_A_RECORDING_CAN_HOLD.includes(value) ||
          (value === RATE_NOT_KNOWN && made === MADE_BY_AN_IMPORT)),
    ),
    state: wanted(record, 'state', (value) => isOneOf(STATES, value)),
    silenceBeforeMilliseconds: wanted(record, 'silenceBeforeMilliseconds', isALength),
    stopPressedAtClock: wanted(record, 'stopPressedAtClock', isALength),
    parts: wanted(record, 'parts', isAList).map((part, index) =>
      partFrom(part, partName(index + 1), isFromBefore),
    ),
    lastRanAtClock: wanted(record, 'lastRanAtClock', isATime),
    lastRanBootedAtClock: wanted(record, 'lastRanBootedAtClock', isATime),
    powerEventsTakenIn: wanted(record, 'powerEventsTakenIn', isACount),
    gapFoundAtClock: wanted(record, 'gapFoundAtClock', isATimeOrNull),
    toldOf: toldOfFrom(wanted(record, 'toldOf', isARecordOrNull)),
    answerWanted: answerWantedFrom(wanted(record, 'answerWanted', isARecordOrNull)),
    startedAtMs,
    evidence: isFromBefore ? null : evidenceFrom(wanted(record, 'evidence', isThere)),
    // A value that is no time counts as no pause, so that no meeting is left paused by mistake.
    pausedAtClock: isATime(record['pausedAtClock']) ? record['pausedAtClock'] : null,
    lastStartedAtMs: (isACount(lastStartedAtMs) && lastStartedAtMs) || startedAtMs,
    adjournmentSound: record['adjournmentSound'] === true,
    made,
    fromBeforeTheFinishingJob: isFromBefore,
  };
}

function partFrom(value: unknown, name: string, isFromBefore: boolean): NotedPart {
  if (!isARecord(value)) throw new NotNotes();
  const beganBy = wanted(value, 'beganBy', isARecord);
  return {
    file: wanted(value, 'file', (file): file is string => file === name),
    beganAtClock: wanted(value, 'beganAtClock', isATime),
    beganAtSinceBoot: wanted(value, 'beganAtSinceBoot', isALength),
    bootedAtClock: wanted(value, 'bootedAtClock', isATime),
    beganBy: {
      process: wanted(beganBy, 'process', isAProcessId),
      milliseconds: wanted(beganBy, 'milliseconds', isALength),
    },
    confirmed: wanted(value, 'confirmed', isTrueOrFalse),
    sentToWowza: isFromBefore || wanted(value, 'sentToWowza', isTrueOrFalse),
  };
}

function toldOfFrom(record: Record<string, unknown> | null): NotesOfARecording['toldOf'] {
  if (record === null) return null;
  return {
    what: wanted(record, 'what', (value) => isOneOf(TOLD_OF, value)),
    atClock: wanted(record, 'atClock', isATime),
  };
}

function answerWantedFrom(record: Record<string, unknown> | null): AnswerWanted | null {
  if (record === null) return null;
  return {
    because: wanted(record, 'because', (value) => isOneOf(ANSWER_WANTED_BECAUSE, value)),
    lostAtClock: wanted(record, 'lostAtClock', isATime),
    backAtClock: wanted(record, 'backAtClock', isATime),
  };
}

/** Evidence that is not whole counts as none, and the notes are read all the same. */
function evidenceFrom(value: unknown): ComputerEvidence | null {
  if (!isARecord(value)) return null;
  const kinds = Object.entries(EVIDENCE_KINDS);
  if (!kinds.every(([name, isOfItsKind]) => isOfItsKind(value[name]))) return null;
  return Object.fromEntries(kinds.map(([name]) => [name, value[name]])) as ComputerEvidence;
}

function wanted<Kind>(
  record: Record<string, unknown>,
  key: string,
  isOfItsKind: (value: unknown) => value is Kind,
): Kind {
  const value = record[key];
  if (!isOfItsKind(value)) throw new NotNotes();
  return value;
}

function isAVersionRead(value: unknown): value is number {
  return value === VERSION || value === VERSION_BEFORE_THE_FINISHING_JOB;
}

function isAList(value: unknown): value is unknown[] {
  return Array.isArray(value);
}

function isATime(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

function isATimeOrNull(value: unknown): value is number | null {
  return value === null || isATime(value);
}

function isALength(value: unknown): value is number {
  return isATime(value) && value >= 0;
}

function isACount(value: unknown): value is number {
  return isALength(value) && Number.isSafeInteger(value);
}

function isTrueOrFalse(value: unknown): value is boolean {
  return typeof value === 'boolean';
}

function isTextOrNull(value: unknown): value is string | null {
  return value === null || typeof value === 'string';
}

function isAProcessId(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

function isARecordOrNull(value: unknown): value is Record<string, unknown> | null {
  return value === null || isARecord(value);
}

function isThere(value: unknown): value is {} | null {
  return value !== undefined;
}
