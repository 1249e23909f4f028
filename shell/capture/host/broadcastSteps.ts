/** The small steps on the broadcast under way that more than one of the host's rules takes. */
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import { QuietConnectionRule } from '../onAir/quietConnectionRule.ts';
import type { VorbelsWatch } from '../onAir/vorbelsWatch.ts';
import { confirmEveryPart } from '../../recordings/noteOperations.ts';
import { createNotesWriter } from '../recording/notesWriter.ts';
import type { NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { recordingFolder } from '../../recordings/recordingsFolder.ts';
import type { RoomReplacement } from '../sound/soundPath.ts';
import { createLowLevelCount, createZeroCount } from '../warnings/soundCounts.ts';
import type {
  BroadcastPhase,
  HostBroadcast,
  MeetingUnderWay,
  RecordingUnderWay,
  SeenSinceGoingLive,
} from './broadcast/hostBroadcast.ts';
import type { Host } from './host.ts';
import { judgeWhatTheOfficerIsTold } from './onAir/onAirAsTold.ts';
import type { BroadcastInputs } from './broadcast/broadcastInputs.ts';
import { tellTheScreens } from './status.ts';

/** Lost for less, the room is recorded while the question waits: it may be the meeting's. */
const RECORDED_AT_ONCE_WITHIN_MILLISECONDS = 600_000;

export function newBroadcast(
  meeting: MeetingUnderWay,
  phase: BroadcastPhase,
  inputs: BroadcastInputs,
  watch: VorbelsWatch,
): HostBroadcast {
  const { promise: over, resolve: whenOver } = Promise.withResolvers<void>();
  return {
    meeting,
    watch,
    phase,
    link: NOT_CAPTURING.link,
    ticksConnected: 0,
    connectionCameUpOrFailed: false,
    lost: null,
    backOnAir: null,
    onAir: null,
    ticksAsItIs: 0,
    ticksLive: 0,
    warnings: [],
    battery: { onBattery: null, batteryPercent: null },
    testTold: JSON.stringify(null),
    ticksSinceStartAsked: null,
    streamQuestion: null,
    lastStreamAnswer: null,
    ticksSinceLastStreamAnswer: 0,
    vorbelsStillHasTheMeeting: true,
    rowQuestionsBeforeGoingLive: 0,
    rowQuestionsBeforeThePauseEnded: 0,
    ticksUntilTheStartIsAskedAgain: null,
    quietConnectionRule: new QuietConnectionRule(),
    recording: null,
    ticksSinceTheNotesWereWritten: 0,
    recordingTheRoom: false,
    silenceBeforeMilliseconds: 0,
    framesInEarlierParts: 0,
    firstPartBeganAtClock: 0,
    heldFromGoingLive: false,
    sinceGoingLive: nothingSeenYet(0, null, 0),
    sleep: null,
    stoppedAtClock: 0,
    beganAgainAtClock: 0,
    inputs,
    sound: {
      lowLevel: createLowLevelCount(),
      zeros: createZeroCount(),
      peaks: [],
      averages: [],
      samplesRead: 0,
      framesNotRecorded: 0,
      roomFramesLeftOutInTheLastTick: false,
      readerBlockedOnWindows: false,
      freeBytes: null,
      ticksSinceTheFreeBytesWereRead: 0,
      freeBytesNotReadSaid: false,
    },
    paused: null,
    ticksSinceThePauseEnded: null,
    muted: false,
    muteLetGo: null,
    muteHeld: null,
    adjournmentSound: false,
    replacement: null,
    publishAddressGiven: null,
    stopPressed: null,
    stopNoted: null,
    givingUp: false,
    endingBecause: null,
    lastOfTheCore: null,
    over,
    whenOver,
  };
}

/** Of a broadcast that records the room alone, and that no server knows of. */
export const A_WATCH_THAT_ASKS_NOTHING: VorbelsWatch = {
  watchTheControlRow() {},
  watchTheStream() {},
  askForTheControlRowOnce() {},
  askWhenTheBroadcastStarted() {},
  stopWatching() {},
  shutDown() {},
  rowQuestionsAsked: () => 0,
};

export function nothingSeenYet(
  atMonotonicMilliseconds: number,
  framesNotSentBefore: number | null,
  linkLosses: number,
): SeenSinceGoingLive {
  return {
    atMonotonicMilliseconds,
    framesNotSentBefore,
    linkLosses,
    timesVorbelsDroppedTheMeeting: 0,
    wentOnAir: false,
    timesNotReachingAfterOnAir: 0,
    onAirLeft: [],
  };
}

export function recordingWith(
  { parts }: Host,
  id: string,
  notes: NotesOfARecording,
): RecordingUnderWay {
  const { runFolder, notesClocks: clocks, log, notesFileSystem: fileSystem } = parts;
  const folder = recordingFolder(runFolder, id);
  return {
    id,
    folder,
    notes,
    writer: createNotesWriter(folder, notes, { clocks, log, fileSystem }),
  };
}

/** The recording is this broadcast's, and this process's, from now on. */
export function keepTheRecording(
  host: Host,
  broadcast: HostBroadcast,
  recording: RecordingUnderWay,
): void {
  broadcast.recording = recording;
  host.parts.noteTheRecording(recording.id);
}

/** Whether they were written. Only the end of a broadcast waits for it. */
export async function writeTheNotes(broadcast: HostBroadcast): Promise<boolean> {
  if (broadcast.recording === null) return true;
  broadcast.ticksSinceTheNotesWereWritten = 0;
  return broadcast.recording.writer.write();
}

/** So that the join sets what is recorded from now by the clocks. */
export function endThePart(host: Host, broadcast: HostBroadcast): void {
  if (broadcast.recordingTheRoom) host.core.endThePart();
}

export function recordTheRoom(host: Host, broadcast: HostBroadcast, atClock: number): void {
  if (broadcast.recordingTheRoom || !host.core.recordTheRoom()) return;
  broadcast.recordingTheRoom = true;
  broadcast.beganAgainAtClock = atClock;
}

export function stopRecordingTheRoom(host: Host, broadcast: HostBroadcast): void {
  if (!broadcast.recordingTheRoom) return;
  host.core.stopRecordingTheRoom();
  broadcast.recordingTheRoom = false;
  broadcast.beganAgainAtClock = 0;
}

/** A calendar clock moved back, which gives less than no time, makes no loss recent. */
export function lostRecently(lostAtClock: number, backAtClock: number): boolean {
  const lostFor = backAtClock - lostAtClock;
  return lostFor >= 0 && lostFor < RECORDED_AT_ONCE_WITHIN_MILLISECONDS;
}

/** vorbels or the officer has said that it goes on, or the connection lived through the gap. */
export function vouchForTheMeeting(broadcast: HostBroadcast): void {
  if (broadcast.recording !== null) confirmEveryPart(broadcast.recording.notes);
  if (broadcast.sleep !== null) broadcast.sleep.state = 'settled';
}

/** Begun since a sleep that is not settled: null while there is none. */
export function partsInDoubt({ sleep }: HostBroadcast): string[] | null {
  return sleep === null || sleep.state === 'settled' ? null : sleep.partsBegun;
}

export function replacementFor(broadcast: HostBroadcast): RoomReplacement {
  if (broadcast.paused !== null || broadcast.muted) return 'silence';
  return broadcast.adjournmentSound ? 'adjournmentSound' : null;
}

export function replaceTheRoomAsTheFlagsSay(host: Host, broadcast: HostBroadcast): void {
  const replacement = replacementFor(broadcast);
  if (replacement === broadcast.replacement) return;
  broadcast.replacement = replacement;
  host.core.replaceTheRoom(replacement);
}

/** After a change of the pause, Mute or the adjournment sound. */
export function flagsChanged(host: Host, broadcast: HostBroadcast): void {
  replaceTheRoomAsTheFlagsSay(host, broadcast);
  if (broadcast.phase === 'live') judgeWhatTheOfficerIsTold(host, broadcast);
  tellTheScreens(host);
}

export function cancelTheLetGo(broadcast: HostBroadcast): void {
  broadcast.muteLetGo?.();
  broadcast.muteLetGo = null;
}
