/**
 * Learns when vorbels started the broadcast, by vorbels's own clock. The notes keep it, so that the
 * finishing side can tell this broadcast from a later one of the same meeting.
 */
import { isStreamingMeeting, type ControlRow } from '../../../../protocol/controlRow.ts';
import { noteWhenVorbelsStartedTheBroadcast } from '../../../recordings/noteOperations.ts';
import {
  askForTheStartAgainIn,
  hearOfTheStart,
  countATickToTheNextAsking,
} from '../broadcast/heardFromVorbels.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import { writeTheNotes } from '../broadcast/recordingUnderWay.ts';
import type { Host } from '../host.ts';

const START_ANCHOR_ASKED_AGAIN_AFTER_TICKS = 5;

/** Not during a pause: vorbels gives the broadcast a new start as the pause ends. */
function startOfTheBroadcastIsWanted(broadcast: HostBroadcast): boolean {
  return (
    broadcast.phase === 'live' &&
    broadcast.ending.because === null &&
    broadcast.instead.paused === null &&
    broadcast.heard.startIsWanted
  );
}

export function askVorbelsWhenTheBroadcastStarted(broadcast: HostBroadcast): void {
  askForTheStartAgainIn(broadcast.heard, null);
  if (startOfTheBroadcastIsWanted(broadcast)) broadcast.watch.askWhenTheBroadcastStarted();
}

/** The wait begins with an answer, so that questions never pile up behind a slow vorbels. */
export function askAgainForTheStartWhenDue(broadcast: HostBroadcast): void {
  if (countATickToTheNextAsking(broadcast.heard)) askVorbelsWhenTheBroadcastStarted(broadcast);
}

export function noteWhenTheBroadcastStarted(
  host: Host,
  broadcast: HostBroadcast,
  row: ControlRow | null,
): void {
  if (broadcast.recording === null || !startOfTheBroadcastIsWanted(broadcast)) return;
  const saysIt =
    row !== null &&
    isStreamingMeeting(row, broadcast.meeting.meetingId) &&
    row.startedAtMs !== null &&
    noteWhenVorbelsStartedTheBroadcast(broadcast.recording.notes, row.startedAtMs);
  if (!saysIt) {
    askForTheStartAgainIn(broadcast.heard, START_ANCHOR_ASKED_AGAIN_AFTER_TICKS);
    return;
  }
  hearOfTheStart(broadcast.heard);
  host.parts.log(`vorbels started this broadcast at ${row.startedAtMs} by its own clock: noted`);
  void writeTheNotes(broadcast);
}
