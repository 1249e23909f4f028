/**
 * The only ways in which a recording's notes are made and changed. None of them writes anything:
 * whoever changes the notes asks their writer for a write.
 */
import type { AnswerWanted, AnswerWantedBecause } from '../../protocol/captureProtocol.ts';
import type { RecordingMade } from '../../protocol/finishProtocol.ts';
import { bootedAtClock } from './notesClocks.ts';
import {
  MADE_BY_A_BROADCAST,
  START_NOT_KNOWN,
  partName,
  type ComputerEvidence,
  type NotedPart,
  type NotesClocks,
  type NotesOfARecording,
  type ToldOf,
} from './recordingNotes.ts';

export type MeetingToRecord = {
  council: string;
  meetingId: number;
  meetingTitle: string | null;
  sampleRate: number;
  silenceBeforeMilliseconds: number;
  made?: RecordingMade;
};

export function newRecordingNotes(
  meeting: MeetingToRecord,
  clocks: NotesClocks,
  powerEventsTakenIn: number,
): NotesOfARecording {
  const now = clocks.clockMilliseconds();
  return {
    council: meeting.council,
    meetingId: meeting.meetingId,
    meetingTitle: meeting.meetingTitle,
    sampleRate: meeting.sampleRate,
    state: 'live',
    silenceBeforeMilliseconds: meeting.silenceBeforeMilliseconds,
    stopPressedAtClock: 0,
    parts: [],
    lastRanAtClock: now,
    lastRanBootedAtClock: bootedAtClock(now, clocks.sinceBootMilliseconds()),
    powerEventsTakenIn,
    gapFoundAtClock: null,
    toldOf: null,
    answerWanted: null,
    startedAtMs: START_NOT_KNOWN,
    evidence: null,
    pausedAtClock: null,
    lastStartedAtMs: START_NOT_KNOWN,
    adjournmentSound: false,
    made: meeting.made ?? MADE_BY_A_BROADCAST,
    fromBeforeTheFinishingJob: false,
  };
}

export function isLive(notes: NotesOfARecording): boolean {
  return notes.state === 'live';
}

export function copyOf(notes: NotesOfARecording): NotesOfARecording {
  return structuredClone(notes);
}

export function nextPartName(notes: NotesOfARecording): string {
  return partName(notes.parts.length + 1);
}

/**
 * Notes nothing and gives null for a part that is not the next, as notes with a hole could not be
 * read.
 */
export function addPart(
  notes: NotesOfARecording,
  fileName: string,
  clocks: NotesClocks,
  confirmed: boolean,
): NotedPart | null {
  if (fileName !== nextPartName(notes)) return null;
  const beganAtClock = clocks.clockMilliseconds();
  const beganAtSinceBoot = clocks.sinceBootMilliseconds();
  const part: NotedPart = {
    file: fileName,
    beganAtClock,
    beganAtSinceBoot,
    bootedAtClock: bootedAtClock(beganAtClock, beganAtSinceBoot),
    beganBy: { process: clocks.processId, milliseconds: clocks.processMilliseconds() },
    confirmed,
    sentToWowza: false,
  };
  notes.parts.push(part);
  return part;
}

/** Gives whether that was news. */
export function noteThatThePartWentToWowza(notes: NotesOfARecording, fileName: string): boolean {
  const part = notes.parts.find(({ file }) => file === fileName);
  if (part === undefined || part.sentToWowza) return false;
  part.sentToWowza = true;
  return true;
}

/** The next part noted gets its number. */
export function dropLastPart(notes: NotesOfARecording): void {
  notes.parts.pop();
}

export function confirmEveryPart(notes: NotesOfARecording): void {
  for (const part of notes.parts) part.confirmed = true;
}

/**
 * The parts recorded since the meeting was lost, for which nobody has vouched yet. A part with a
 * confirmed one after it is not among them.
 */
export function unconfirmedEnd(notes: NotesOfARecording): NotedPart[] {
  return notes.parts.slice(notes.parts.findLastIndex((part) => part.confirmed) + 1);
}

export function unconfirmedPartsAtTheEnd(notes: NotesOfARecording): number {
  return unconfirmedEnd(notes).length;
}

export function unconfirmedPartsAtTheEndSentToWowza(notes: NotesOfARecording): number {
  return unconfirmedEnd(notes).filter((part) => part.sentToWowza).length;
}

/** A copy of the notes with only the parts to join. */
export function withoutUnconfirmedEnd(notes: NotesOfARecording): NotesOfARecording {
  const copy = copyOf(notes);
  copy.parts.length -= unconfirmedPartsAtTheEnd(notes);
  return copy;
}

export function noteThatStopWasPressed(
  notes: NotesOfARecording,
  pressedAtClock: number,
  stopConfirmsEveryPart: boolean,
): void {
  notes.state = 'stopped';
  notes.stopPressedAtClock = pressedAtClock;
  if (stopConfirmsEveryPart) confirmEveryPart(notes);
}

export function noteWhatTheCaptureWasToldOf(
  notes: NotesOfARecording,
  what: ToldOf,
  atClock: number,
): void {
  notes.toldOf = { what, atClock };
}

export function notePowerEventsTakenIn(notes: NotesOfARecording, number: number): void {
  notes.powerEventsTakenIn = Math.max(notes.powerEventsTakenIn, number);
}

/** The earliest gap stays: what is in doubt begins with it. */
export function noteAGapInTheTicks(notes: NotesOfARecording, ticksStoppedAtClock: number): void {
  notes.gapFoundAtClock = Math.min(notes.gapFoundAtClock ?? Infinity, ticksStoppedAtClock);
}

export function noteThatTheGapWasLivedThrough(notes: NotesOfARecording): void {
  notes.gapFoundAtClock = null;
}

/** Gives the question now in force: one that waits already is not replaced by a later loss. */
export function askForAnAnswer(
  notes: NotesOfARecording,
  because: AnswerWantedBecause,
  lostAtClock: number,
  backAtClock: number,
): AnswerWanted {
  notes.answerWanted ??= {
    because,
    lostAtClock: Math.min(lostAtClock, notes.gapFoundAtClock ?? Infinity),
    backAtClock,
  };
  return notes.answerWanted;
}

/** A sleep's question is asked while the computer is still away, so its waking is noted later. */
export function noteTheComputerIsBack(notes: NotesOfARecording, backAtClock: number): void {
  const question = notes.answerWanted;
  if (question?.because !== 'slept') return;
  question.backAtClock = Math.max(question.backAtClock, backAtClock);
}

/** Notes that the meeting is still going on: one answer settles every loss since the question. */
export function noteTheAnswer(notes: NotesOfARecording): void {
  notes.answerWanted = null;
  notes.toldOf = null;
  notes.gapFoundAtClock = null;
}

/** Keeps the first start beside the last. Gives false for a value that is no time. */
export function noteWhenVorbelsStartedTheBroadcast(
  notes: NotesOfARecording,
  startedAtMs: number,
): boolean {
  if (!Number.isSafeInteger(startedAtMs) || startedAtMs < 1) return false;
  if (notes.startedAtMs === START_NOT_KNOWN) notes.startedAtMs = startedAtMs;
  notes.lastStartedAtMs = startedAtMs;
  return true;
}

/** `atClock` is null when the pause is over. */
export function notePause(notes: NotesOfARecording, atClock: number | null): void {
  notes.pausedAtClock = atClock;
}

export function noteTheAdjournmentSound(notes: NotesOfARecording, isOn: boolean): void {
  notes.adjournmentSound = isOn;
}

export function noteWhatTheCaptureSaw(
  notes: NotesOfARecording,
  evidence: ComputerEvidence | null,
): void {
  notes.evidence = evidence && { ...evidence };
}
