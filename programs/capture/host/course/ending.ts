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
import { markTheStop } from '../../../recordings/markers.ts';
import { moveAside } from '../../recording/strayParts.ts';
import { TAKEN } from '../answers.ts';
import type { Ending, EndingReason, HostBroadcast, StopPress } from '../broadcast/hostBroadcast.ts';
import { partsInDoubt } from '../broadcast/lastSleep.ts';
import { writeTheNotes, type RecordingUnderWay } from '../broadcast/recordingUnderWay.ts';
import { stateInWords, type Host } from '../host.ts';
import { cancelTheLetGo } from '../sound/replacingTheRoom.ts';
import { lastStatusOf, tellTheScreens } from '../status.ts';
import { evidenceOf } from './evidence.ts';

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
  // A Stop counts during any other ending too: the officer was told that the meeting is stopped.
  if (broadcast.recording !== null && broadcast.ending.stopPressed === null) {
    noteTheStop(host, broadcast, broadcast.recording, press);
  }
  endBecause(host, broadcast, 'stopped');
  return TAKEN;
}

/** The Stop is written before the core stops: a capture lost in between must not undo it. */
function noteTheStop(
  host: Host,
  broadcast: HostBroadcast,
  recording: RecordingUnderWay,
  press: StopPress,
): void {
  // Nothing is in doubt any more once the officer has said that the meeting is still going on.
  const aQuestionWaits =
    recording.notes.answerWanted !== null && partsInDoubt(broadcast.sleep) !== null;
  const leavesOut = press.leavingOutTheUnconfirmed && broadcast.phase === 'resuming';
  const ending: Ending = broadcast.ending;
  const confirmsEveryPart = !aQuestionWaits && !leavesOut && ending.because !== 'notCarriedOn';
  ending.stopPressed = { ...press, confirmsEveryPart };
  noteThatStopWasPressed(recording.notes, press.atClock, confirmsEveryPart);
  if (aQuestionWaits) {
    host.parts.log('a question is waiting, so the Stop confirms nothing recorded since the loss');
  }
  ending.stopNoted = writeTheStop(host, recording, confirmsEveryPart);
}

/**
 * For a Stop that came while a resume was still choosing what to read: the recording is over,
 * though no broadcast was made of it. Done once the disk has the Stop.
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

/**
 * When the notes cannot be written, as on a full disk, an empty file says at once that Stop was
 * pressed: the capture may be lost before it can write again.
 */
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
  // An input chosen a moment ago may still be on its way to the disk.
  await host.choicesInTurn(async () => {});
}

export function endBecause(host: Host, broadcast: HostBroadcast, reason: EndingReason): void {
  const ending: Ending = broadcast.ending;
  if (ending.because !== null) return;
  host.repeatedFailures.over();
  ending.because = reason;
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
  const ending: Ending = broadcast.ending;
  if (host.broadcast !== broadcast || ending.lastOfTheCore !== null) return;
  ending.lastOfTheCore = coreStatus;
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

/** The end waits for this: at "idle", the finishing process reads the notes. */
async function writeTheEnd(
  host: Host,
  broadcast: HostBroadcast,
  recording: RecordingUnderWay,
  coreStatus: BroadcastCoreStatus,
): Promise<void> {
  if (broadcast.ending.because === 'notCarriedOn')
    await setAsideWhatWasRecordedSinceTheLoss(host, broadcast, recording);
  noteWhatTheCaptureSaw(recording.notes, evidenceOf(host, broadcast, recording, coreStatus));
  const { stopPressed } = broadcast.ending;
  if (stopPressed === null) await writeTheNotes(broadcast);
  else await writeTheStop(host, recording, stopPressed.confirmsEveryPart);
  // A Stop that came during that write is in the next one.
  await broadcast.ending.stopNoted;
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
  for (const file of (partsInDoubt(broadcast.sleep) ?? []).toReversed()) {
    if (notes.parts.at(-1)?.file !== file) return;
    dropLastPart(notes);
    try {
      await moveAside(folder, file, fileSystem, host.parts.wallClockMilliseconds());
      host.parts.log(`moved aside ${file}, recorded after the meeting was over`);
    } catch (error) {
      host.parts.log(
        `dropped ${file} from the notes; its file could not be moved aside (${messageOf(error)}), and will be when the meeting is next carried on`,
      );
    }
  }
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
