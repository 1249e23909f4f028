/**
 * Which council and meeting a recording is of. One that no broadcast made begins without a meeting,
 * in a folder that keeps its name for good, and a person chooses its meeting, and its council where
 * need be, later. Each question reads finishing.json afresh, as a choice can be made at any time.
 */
import {
  MADE_BY_AN_IMPORT,
  NO_MEETING,
  type NotesOfARecording,
} from '../../recordings/recordingNotes.ts';
import type { WhatARecordingIsOf } from '../../recordings/recordingsFolder.ts';
import { isACouncilName } from '../../../protocol/captureProtocol.ts';
import type { MeetingChosen } from '../../../protocol/finishProtocol.ts';
import { isARecord } from '../../../tools/records.ts';
import { readFinishingFile, type FinishingRecord } from '../notes/finishingFile.ts';

/** The keys of finishing.json that hold the choices. */
export const MEETING_CHOSEN = 'meetingChosen';
export const COUNCIL_CHOSEN = 'councilChosen';

type Choices = {
  readonly councilChosen: string | null;
  readonly meetingChosen: MeetingChosen | null;
};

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

/**
 * The recording's council and meeting, by choices that were read already. A choice never replaces
 * the meeting that was broadcast.
 */
export function isOfByTheChoices(
  notes: NotesOfARecording,
  { councilChosen, meetingChosen }: Choices,
): MeetingChosen & { council: string } {
  const meeting = notes.meetingId === NO_MEETING ? meetingChosen : notes;
  return {
    council: councilChosen ?? notes.council,
    meetingId: meeting?.meetingId ?? NO_MEETING,
    meetingTitle: meeting?.meetingTitle ?? null,
  };
}

export async function councilOf(folder: string, notes: NotesOfARecording): Promise<string> {
  return (await isOfNow(folder, notes)).council;
}

/** NO_MEETING until one is chosen. */
export async function meetingOf(folder: string, notes: NotesOfARecording): Promise<number> {
  return (await isOfNow(folder, notes)).meetingId;
}

export async function titleOf(folder: string, notes: NotesOfARecording): Promise<string | null> {
  return (await isOfNow(folder, notes)).meetingTitle;
}

/** Null for a folder whose notes cannot be read. */
export async function whatItIsOf(
  folder: string,
  readNotes: (folder: string) => Promise<NotesOfARecording | null>,
): Promise<WhatARecordingIsOf | null> {
  const notes = await readNotes(folder);
  if (notes === null) return null;
  const { council, meetingId } = await isOfNow(folder, notes);
  return { council, meetingId, imported: notes.made === MADE_BY_AN_IMPORT };
}

async function isOfNow(folder: string, notes: NotesOfARecording) {
  const kept = await readFinishingFile(folder);
  const choices = { councilChosen: councilChosenIn(kept), meetingChosen: meetingChosenIn(kept) };
  return isOfByTheChoices(notes, choices);
}
