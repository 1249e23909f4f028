/**
 * Which council and meeting a recording is of. One that no broadcast made begins without a meeting,
 * in a folder that keeps its name for good, and a person chooses its meeting, and its council where
 * need be, later. Each question reads finishing.json afresh, as a choice can be made at any time.
 */
import {
  MADE_BY_AN_IMPORT,
  NO_MEETING,
  type NotesOfARecording,
} from '../../capture/recording/recordingNotes.ts';
import type { WhatARecordingIsOf } from '../../capture/recording/recordingsFolder.ts';
import { isACouncilName } from '../../shared/protocol/captureProtocol.ts';
import type { MeetingChosen } from '../../shared/protocol/finishProtocol.ts';
import { isARecord } from '../../shared/records.ts';
import { readFinishingFile, type FinishingRecord } from '../notes/finishingFile.ts';

/** The keys of finishing.json that hold the choices. */
export const MEETING_CHOSEN = 'meetingChosen';
export const COUNCIL_CHOSEN = 'councilChosen';

export function meetingChosenIn(kept: FinishingRecord | null): MeetingChosen | null {
  const chosen = kept?.[MEETING_CHOSEN];
  if (!isARecord(chosen)) return null;
  const { meetingId, meetingTitle } = chosen;
  if (!Number.isSafeInteger(meetingId) || Number(meetingId) < 1) return null;
  return {
    meetingId: Number(meetingId),
    meetingTitle: typeof meetingTitle === 'string' ? meetingTitle : null,
  };
}

export function councilChosenIn(kept: FinishingRecord | null): string | null {
  const chosen = kept?.[COUNCIL_CHOSEN];
  const council = isARecord(chosen) ? chosen['council'] : null;
  return isACouncilName(council) ? council : null;
}

export async function councilOf(folder: string, notes: NotesOfARecording): Promise<string> {
  return councilChosenIn(await readFinishingFile(folder)) ?? notes.council;
}

/** NO_MEETING until one is chosen. */
export async function meetingOf(folder: string, notes: NotesOfARecording): Promise<number> {
  return meetingIn(await readFinishingFile(folder), notes)?.meetingId ?? NO_MEETING;
}

export async function titleOf(folder: string, notes: NotesOfARecording): Promise<string | null> {
  return meetingIn(await readFinishingFile(folder), notes)?.meetingTitle ?? null;
}

/** Null for a folder whose notes cannot be read. */
export async function whatItIsOf(
  folder: string,
  readNotes: (folder: string) => Promise<NotesOfARecording | null>,
): Promise<WhatARecordingIsOf | null> {
  const notes = await readNotes(folder);
  if (notes === null) return null;
  const kept = await readFinishingFile(folder);
  return {
    council: councilChosenIn(kept) ?? notes.council,
    meetingId: meetingIn(kept, notes)?.meetingId ?? NO_MEETING,
    imported: notes.made === MADE_BY_AN_IMPORT,
  };
}

/** A choice never stands above the meeting that was broadcast. */
function meetingIn(kept: FinishingRecord | null, notes: NotesOfARecording): MeetingChosen | null {
  return notes.meetingId === NO_MEETING ? meetingChosenIn(kept) : notes;
}
