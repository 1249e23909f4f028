/** What this capture saw of a meeting, kept in the recording's notes for the finishing side. */
import type { BroadcastCoreStatus } from '../../core/broadcastCoreParts.ts';
import type { ComputerEvidence } from '../../../recordings/recordingNotes.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import type { RecordingUnderWay } from '../broadcast/recordingUnderWay.ts';
import type { Host } from '../host.ts';

/** Null unless this capture held the whole meeting from going live to Stop, in one part. */
export function evidenceOf(
  host: Host,
  broadcast: HostBroadcast,
  { notes }: RecordingUnderWay,
  coreStatus: BroadcastCoreStatus,
): ComputerEvidence | null {
  const seen = broadcast.sinceGoingLive;
  const none = (because: string) => {
    host.parts.log(`what this capture saw of the meeting is not kept: ${because}`);
    return null;
  };
  if (!broadcast.heldFromGoingLive) {
    return none('this capture did not hold the meeting from going live to the end');
  }
  if (broadcast.ending.stopPressed === null) return none('Stop was not pressed on this broadcast');
  if (broadcast.ending.because !== 'stopped')
    return none('Stop was pressed when the broadcast was already ending');
  const parts = coreStatus.recording?.parts ?? [];
  const [part] = parts;
  if (!coreStatus.recording || !part || parts.length > 1 || notes.parts.length !== 1) {
    return none(
      `the recording is in ${notes.parts.length} parts by its notes, and ${parts.length} by the recorder`,
    );
  }
  const framesNotSent = framesNotSentBy(coreStatus);
  if (framesNotSent === null || seen.framesNotSentBefore === null) {
    return none("the sending's counts are not known");
  }
  const evidence: ComputerEvidence = {
    liveMilliseconds: Math.round(
      broadcast.ending.stopPressed.atMonotonicMilliseconds - seen.atMonotonicMilliseconds,
    ),
    linkLossesWhileLive: seen.linkLosses,
    framesNotSentWhileLive: framesNotSent - seen.framesNotSentBefore,
    framesRecorded: part.frames,
    framesNotRecorded: coreStatus.recording.framesNotRecorded,
    partFailed: part.failed,
    timesVorbelsDroppedTheMeeting: seen.timesVorbelsDroppedTheMeeting,
    wentOnAir: seen.wentOnAir,
    timesNotReachingAfterOnAir: seen.timesNotReachingAfterOnAir,
    wowzaAnsweredTheStop: coreStatus.wowzaAnsweredTheStop,
  };
  host.parts.log(evidenceInWords(evidence));
  for (const left of seen.onAirLeft) {
    host.parts.log(`on air left for ${left.judgement} at ${left.secondsLive} s live`);
  }
  return evidence;
}

/** Frames that a slow connection left out, and frames made while there was no connection. */
export function framesNotSentBy({ sending }: BroadcastCoreStatus): number | null {
  return sending && sending.framesNotSent + sending.framesWithNoConnection;
}

function evidenceInWords(evidence: ComputerEvidence): string {
  return [
    `what this capture saw of the meeting: live for ${evidence.liveMilliseconds} ms`,
    `${evidence.linkLossesWhileLive} losses of the connection`,
    `${evidence.framesNotSentWhileLive} frames not sent`,
    `${evidence.framesRecorded} frames recorded`,
    `${evidence.framesNotRecorded} not recorded`,
    `its part ${evidence.partFailed ? 'failed' : 'did not fail'}`,
    `vorbels dropped the meeting ${evidence.timesVorbelsDroppedTheMeeting} times`,
    `${evidence.wentOnAir ? 'went' : 'never went'} On air`,
    `not reaching Wowza or listeners ${evidence.timesNotReachingAfterOnAir} times after On air`,
    `Wowza ${evidence.wowzaAnsweredTheStop ? 'answered' : 'did not answer'} the stop`,
  ].join(', ');
}
