/** The lines of the stopped summary, and whether each is confirmed. */
import type { Recording } from '../../../protocol/finishProtocol.ts';
import type { StoppedSummaryFacts, Witness } from '../controller/controllerState.ts';
import {
  MESSAGE_LOOKING_FOR_THE_RECORDING,
  MESSAGE_NO_RECORDING_HERE,
  MESSAGE_RECORDING_NOT_LISTED,
  recordingSavedLine,
  soundLostLine,
  STOPPED_SUMMARY_WORDS as WORDS,
  stoppedHeading,
} from '../words/stopping.ts';
import { meetingName } from '../../words/names.ts';

export function stoppedMeetingHeading({ meetingId, meetingTitle }: StoppedSummaryFacts): string {
  // The id decides, not the title: with an id of 0 the heading gets no name, even if there is a
  // title.
  return stoppedHeading(meetingId > 0 ? meetingName(meetingTitle, meetingId) : null);
}

export type SummaryLine = { says: string; witness: Witness };

export function summaryLines(
  stopped: StoppedSummaryFacts,
  recording: Recording | null,
  holdsNoRecording: boolean,
): SummaryLine[] {
  const { stopTaken, nothingArriving, playerFinished, relayCopy, relayCopyStopped } = stopped;
  const lines: SummaryLine[] = [];
  if (!stopped.recordedOnly) {
    // Each witness picks both the words and the mark, so the two can't disagree.
    lines.push(
      { says: WORDS.stop[stopTaken], witness: stopTaken },
      { says: WORDS.stream[nothingArriving], witness: nothingArriving },
      { says: WORDS.player[playerFinished], witness: playerFinished },
    );
  }
  // At most one line about the sound follows. In a browser, lost sound comes first, then a stopped
  // relay copy, then the copy's own state, so with 2460 seconds lost even a confirmed copy is not
  // mentioned. Zero lost seconds count as none.
  if (!holdsNoRecording) {
    if (!stopped.fromAnotherSystem) lines.push(recordingLine(stopped, recording));
  } else if (stopped.lostSeconds) {
    lines.push({ says: soundLostLine(stopped.lostSeconds), witness: 'notConfirmed' });
  } else if (relayCopyStopped) {
    lines.push({ says: WORDS.relayCopyStopped, witness: 'notConfirmed' });
  } else if (relayCopy) {
    lines.push({ says: WORDS.relayCopy[relayCopy], witness: relayCopy });
  }
  return lines;
}

function recordingLine(stopped: StoppedSummaryFacts, listed: Recording | null): SummaryLine {
  const { recording, recordingSaved, recordedSeconds } = stopped;
  // This comes before recordingSaved is looked at, so without a recording the line is never
  // confirmed.
  if (recording === null) return { says: MESSAGE_NO_RECORDING_HERE, witness: 'notConfirmed' };
  // The length measured at the stop goes before the listed one. A measured 0 is kept, as only a
  // missing value falls through.
  const says = {
    confirmed: recordingSavedLine(recordedSeconds ?? listed?.lengthSeconds ?? null),
    waiting: MESSAGE_LOOKING_FOR_THE_RECORDING,
    notConfirmed: MESSAGE_RECORDING_NOT_LISTED,
  };
  return { says: says[recordingSaved], witness: recordingSaved };
}
