/**
 * Every broadcast ends here, in two steps. First it is ending: the core stops, which takes seconds,
 * and nothing changes the broadcast any more. Once the core is idle it is over: the notes are
 * written a last time before the screens and the finishing side hear of the end.
 */
import { messageOf } from '../../../shared/errors.ts';
import {
  NOT_CAPTURING,
  type CaptureAnswer,
  type StopAskedFrom,
} from '../../../../protocol/captureProtocol.ts';
import type { BroadcastCoreStatus } from '../../core/broadcastCoreParts.ts';
import {
  dropLastPart,
  noteThatStopWasPressed,
  noteWhatTheCaptureSaw,
} from '../../../recordings/noteOperations.ts';
import { realFileSystem } from '../../recording/partFile.ts';
import type { ComputerEvidence } from '../../../recordings/recordingNotes.ts';
import { markTheStop } from '../../../recordings/stopMarkers.ts';
import { moveAside } from '../../recording/strayParts.ts';
import { TAKEN } from '../answers.ts';
import { cancelTheLetGo, partsInDoubt, writeTheNotes } from '../broadcastSteps.ts';
import type {
  HostBroadcast,
  EndingReason,
  RecordingUnderWay,
  StopPress,
} from '../broadcast/hostBroadcast.ts';
import { stateInWords, type Host } from '../host.ts';
import { lastStatusOf, tellTheScreens } from '../status.ts';

export function stop(
  host: Host,
  leavingOutTheUnconfirmed: boolean,
  askedFrom: StopAskedFrom,
): CaptureAnswer {
  const leavingOut = leavingOutTheUnconfirmed ? ', leaving out what is unconfirmed' : '';
  host.parts.log(`stop asked for from ${askedFrom}${leavingOut}, while ${stateInWords(host)}`);
  const press: StopPress = {
    atClock: host.parts.wallClockMilliseconds(),
    atMonotonicMilliseconds: host.parts.monotonicMilliseconds(),
    leavingOutTheUnconfirmed,
  };
  if (host.choosingTheSource) {
    host.stopWhileChoosing = press;
    void noteAStopWhileChoosing(host);
  }
  const { broadcast } = host;
  if (broadcast === null) return TAKEN;
  // During any other ending too: the officer was told that the meeting is stopped.
  if (broadcast.recording !== null && broadcast.stopPressed === null) {
    noteTheStop(host, broadcast, broadcast.recording, press);
  }
  endBecause(host, broadcast, 'stopped');
  return TAKEN;
}

/** On its way to the disk before the core is asked to stop: a capture lost meanwhile has stopped. */
function noteTheStop(
  host: Host,
  broadcast: HostBroadcast,
  recording: RecordingUnderWay,
  press: StopPress,
): void {
  const aQuestionWaits = recording.notes.answerWanted !== null;
  const leavesOut = press.leavingOutTheUnconfirmed && broadcast.phase === 'resuming';
  const confirmsEveryPart = !aQuestionWaits && !leavesOut && !broadcast.givingUp;
  broadcast.stopPressed = { ...press, confirmsEveryPart };
  noteThatStopWasPressed(recording.notes, press.atClock, confirmsEveryPart);
  if (aQuestionWaits) {
    host.parts.log('a question is waiting, so the Stop confirms nothing recorded since the loss');
  }
  broadcast.stopNoted = writeTheStop(host, recording, confirmsEveryPart);
}

/**
 * The recording that a resume was taking up is over, though no broadcast is made of it. Done once
 * the disk has it; nothing without a Stop.
 */
export async function noteAStopWhileChoosing(host: Host): Promise<void> {
  const { takenUp, stopWhileChoosing: press } = host;
  if (takenUp === null || press === null || press === 'theProcessIsEnding') return;
  const { answerWanted, toldOf, gapFoundAtClock } = takenUp.notes;
  const nothingInDoubt = answerWanted === null && toldOf === null && gapFoundAtClock === null;
  const confirmsEveryPart = nothingInDoubt && !press.leavingOutTheUnconfirmed;
  noteThatStopWasPressed(takenUp.notes, press.atClock, confirmsEveryPart);
  await writeTheStop(host, takenUp, confirmsEveryPart);
}

/** On a full disk at once as an empty file: the capture may be lost before it can write again. */
async function writeTheStop(
  host: Host,
  { folder, writer }: RecordingUnderWay,
  confirmsEveryPart: boolean,
): Promise<void> {
  if (!(await writer.write())) await markTheStop(folder, confirmsEveryPart, host.parts.log);
}

export async function stopEverything(host: Host, why: string): Promise<void> {
  host.parts.log(`stopping everything: ${why}`);
  if (host.choosingTheSource) host.stopWhileChoosing ??= 'theProcessIsEnding';
  const broadcast = host.broadcast;
  if (broadcast !== null) endBecause(host, broadcast, 'theProcessIsEnding');
  await host.core.stop();
  await broadcast?.over;
  // A choice of an input made a moment ago is still on its way to the disk.
  await host.choicesInTurn(async () => {});
}

export function endBecause(host: Host, broadcast: HostBroadcast, reason: EndingReason): void {
  if (broadcast.endingBecause !== null) return;
  host.repeatedFailures.over();
  broadcast.endingBecause = reason;
  broadcast.ticksSinceStartAsked = null;
  cancelTheLetGo(broadcast);
  broadcast.watch.shutDown();
  host.parts.log(`ending the broadcast: ${endingInWords(reason)}`);
  void host.core.stop();
  tellTheScreens(host);
}

export async function closeTheBroadcast(
  host: Host,
  broadcast: HostBroadcast,
  reason: EndingReason,
  coreStatus: BroadcastCoreStatus,
): Promise<void> {
  if (host.broadcast !== broadcast || broadcast.lastOfTheCore !== null) return;
  broadcast.lastOfTheCore = coreStatus;
  host.repeatedFailures.over();
  broadcast.watch.shutDown();
  if (broadcast.recording !== null)
    await writeTheEnd(host, broadcast, broadcast.recording, coreStatus);
  const lastStatus = lastStatusOf(host, broadcast, reason);
  cancelTheLetGo(broadcast);
  host.broadcast = null;
  host.parts.noteTheRecording(null);
  host.parts.log(`the broadcast is over: ${endingInWords(reason)}`);
  host.parts.tell(lastStatus);
  host.parts.tell(NOT_CAPTURING);
  broadcast.whenOver();
}

/** Waited for: the finishing side reads the notes as soon as it hears that the capture is idle. */
async function writeTheEnd(
  host: Host,
  broadcast: HostBroadcast,
  recording: RecordingUnderWay,
  coreStatus: BroadcastCoreStatus,
): Promise<void> {
  if (broadcast.givingUp) await setAsideWhatWasRecordedSinceTheLoss(host, broadcast, recording);
  noteWhatTheCaptureSaw(recording.notes, evidenceOf(host, broadcast, recording, coreStatus));
  const { stopPressed } = broadcast;
  if (stopPressed === null) await writeTheNotes(broadcast);
  else await writeTheStop(host, recording, stopPressed.confirmsEveryPart);
  // One that came during that write is in the next.
  await broadcast.stopNoted;
}

/**
 * The screens say that the meeting was over, so what came after the loss is no part of it. Its
 * files are kept under other names: should the screens be wrong, they are the only copy.
 */
async function setAsideWhatWasRecordedSinceTheLoss(
  host: Host,
  broadcast: HostBroadcast,
  { folder, notes }: RecordingUnderWay,
): Promise<void> {
  const fileSystem = { ...realFileSystem, ...host.parts.recordingFileSystem };
  for (const file of (partsInDoubt(broadcast) ?? []).toReversed()) {
    if (notes.parts.at(-1)?.file !== file) return;
    dropLastPart(notes);
    try {
      await moveAside(folder, file, fileSystem, host.parts.wallClockMilliseconds());
      host.parts.log(`moved aside ${file}, recorded after the meeting was over`);
    } catch (error) {
      host.parts.log(
        `dropped ${file} from the notes; its file could not be moved aside (${messageOf(error)}), and is when the meeting is next carried on`,
      );
    }
  }
}

/** Null unless this capture held the whole meeting, in one part, from going live to Stop. */
function evidenceOf(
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
  if (broadcast.stopPressed === null) return none('Stop was not pressed on this broadcast');
  if (broadcast.endingBecause !== 'stopped') return none('Stop came once it was ending already');
  const [part, ...others] = coreStatus.recording?.parts ?? [];
  if (
    notes.parts.length !== 1 ||
    !coreStatus.recording ||
    part === undefined ||
    others.length > 0
  ) {
    const counted = coreStatus.recording?.parts.length ?? 0;
    return none(
      `the recording is in ${notes.parts.length} parts by its notes, and ${counted} by the recorder`,
    );
  }
  const framesNotSent = framesNotSentBy(coreStatus);
  if (framesNotSent === null || seen.framesNotSentBefore === null) {
    return none("the sending's counts are not known");
  }
  const evidence: ComputerEvidence = {
    liveMilliseconds: Math.round(
      broadcast.stopPressed.atMonotonicMilliseconds - seen.atMonotonicMilliseconds,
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

/** Left out by a connection that was behind, or given while there was none. */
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

const ENDINGS_IN_WORDS: Partial<Record<EndingReason, string>> = {
  sleptWhilePrepared:
    'the computer slept while the broadcast was only prepared, so Broadcast this meeting begins it again',
  theProcessIsEnding:
    'the capture process is ending, and the meeting is not noted as stopped, so it can be carried on',
  questionLeftTwelveHours:
    "the question waited twelve hours with nothing recorded, and the meeting is left to the finishing job, as a lost capture's is",
};

function endingInWords(reason: EndingReason): string {
  return ENDINGS_IN_WORDS[reason] ?? reason;
}
