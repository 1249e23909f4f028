/**
 * When vorbels started the broadcast, by its own clock. The notes keep it, so that the finishing
 * side can tell this broadcast from a later one of the same meeting.
 */
import {
  NO_START_ANCHOR,
  isStreamingMeeting,
  type VorbelsControlRow,
} from '../../onAir/vorbelsAnswers.ts';
import { noteWhenVorbelsStartedTheBroadcast } from '../../../recordings/noteOperations.ts';
import { writeTheNotes } from '../broadcastSteps.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import type { Host } from '../host.ts';

const START_ANCHOR_ASKED_AGAIN_AFTER_TICKS = 5;

function startOfTheBroadcastIsWanted(under: BroadcastUnderWay): boolean {
  return (
    under.phase === 'live' &&
    under.endingBecause === null &&
    under.recording?.notes.startedAtMs === NO_START_ANCHOR
  );
}

export function askVorbelsWhenTheBroadcastStarted(under: BroadcastUnderWay): void {
  under.ticksUntilTheStartIsAskedAgain = null;
  if (startOfTheBroadcastIsWanted(under)) under.watch.askWhenTheBroadcastStarted();
}

/** Counted from an answer, so that questions never pile up behind a slow vorbels. */
export function askAgainForTheStartWhenDue(under: BroadcastUnderWay): void {
  if (under.ticksUntilTheStartIsAskedAgain === null) return;
  under.ticksUntilTheStartIsAskedAgain -= 1;
  if (under.ticksUntilTheStartIsAskedAgain <= 0) askVorbelsWhenTheBroadcastStarted(under);
}

export function noteWhenTheBroadcastStarted(
  host: Host,
  under: BroadcastUnderWay,
  row: VorbelsControlRow | null,
): void {
  if (under.recording === null || !startOfTheBroadcastIsWanted(under)) return;
  const saysIt =
    row !== null &&
    isStreamingMeeting(row, under.meeting.meetingId) &&
    noteWhenVorbelsStartedTheBroadcast(under.recording.notes, row.startedAtMs);
  if (!saysIt) {
    under.ticksUntilTheStartIsAskedAgain = START_ANCHOR_ASKED_AGAIN_AFTER_TICKS;
    return;
  }
  host.parts.log(`vorbels started this broadcast at ${row.startedAtMs} by its own clock: noted`);
  void writeTheNotes(under);
}
