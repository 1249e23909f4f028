/**
 * Which council and meeting a recording is of. One that no broadcast made begins without a meeting,
 * in a folder that keeps its name for good, and a person chooses its meeting, and its council where
 * need be, later. The choices are kept in finishing.json.
 */
import { NO_MEETING, type NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { isACouncilName } from '../../../protocol/captureProtocol.ts';
import type { MeetingChosen } from '../../../protocol/finishProtocol.ts';
import { isARecord } from '../../../tools/records.ts';
import type { FinishingRecord } from './finishingFile.ts';

/** The keys of finishing.json that hold the choices. */
export const MEETING_CHOSEN = 'meetingChosen';
export const COUNCIL_CHOSEN = 'councilChosen';

type Choices = {
  readonly councilChosen: string | null;
  readonly meetingChosen: MeetingChosen | null;
};

export function meetingChosenIn(kept: FinishingRecord): MeetingChosen | null {
  const chosen = kept[MEETING_CHOSEN];
  if (!isARecord(chosen)) return null;
  const { meetingId, meetingTitle } = chosen;
  if (!Number.isSafeInteger(meetingId) || Number(meetingId) < 1) return null;
  return {
    meetingId: Number(meetingId),
    meetingTitle: typeof meetingTitle === 'string' ? meetingTitle : null,
  };
}

export function councilChosenIn(kept: FinishingRecord): string | null {
  const chosen = kept[COUNCIL_CHOSEN];
  const council = isARecord(chosen) ? chosen['council'] : null;
  return isACouncilName(council) ? council : null;
}

/**
 * The recording's council and meeting, which is NO_MEETING until one is chosen. A choice never
 * replaces the meeting that was broadcast.
 */
export function whatItIsOf(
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
