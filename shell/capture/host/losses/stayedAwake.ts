/** Whether the computer stayed up and awake since the capture last ran. */
import type { AnswerWantedBecause } from '../../../shared/protocol/captureProtocol.ts';
import type { NotesOfARecording } from '../../recording/recordingNotes.ts';
import type { LastWoke, PowerEventsAfter } from '../captureHostParts.ts';

export type ComputerShows = {
  readonly nowClock: number;
  readonly sinceBootMilliseconds: number;
  readonly powerEvents: PowerEventsAfter;
  readonly lastWoke: LastWoke;
};

export type AnswerWantedReason = {
  readonly because: AnswerWantedBecause;
  readonly lostAtClock: number;
  readonly inWords: string;
};

export function whyAnAnswerIsWanted(
  _notes: NotesOfARecording,
  _shows: ComputerShows,
): AnswerWantedReason | null {
  return null;
}
