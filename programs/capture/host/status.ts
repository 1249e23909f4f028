/** The capture status, worked out afresh each time from the broadcast and the core's own status. */
import { inputsAsTold } from './broadcast/broadcastInputs.ts';
import {
  NO_INPUT,
  type BroadcastEnded,
  type CaptureStatus,
  type LinkAsTold,
} from '../../../protocol/captureProtocol.ts';
import { SAMPLES_IN_A_FRAME, SAMPLE_RATE } from '../../shared/sound/soundFormat.ts';
import type { BroadcastCoreStatus } from '../core/broadcastCoreParts.ts';
import type { LinkState } from '../sending/wowzaLink.ts';
import { unconfirmedEnd } from '../../recordings/noteOperations.ts';
import type { NotedPart } from '../../recordings/recordingNotes.ts';
import type { EndingReason, HostBroadcast } from './broadcast/hostBroadcast.ts';
import type { PartLength } from './broadcast/recordingUnderWay.ts';
import type { Host } from './host.ts';

const FRAMES_IN_A_MINUTE = (60 * SAMPLE_RATE) / SAMPLES_IN_A_FRAME;

const LINKS_THAT_SEND: readonly LinkState[] = ['connecting', 'connected'];

const NOTHING_REPLACES_THE_ROOM = {
  paused: false,
  pausedForSeconds: 0,
  muted: false,
  adjournmentSound: false,
};
const NO_LOSS = { lostAt: 0, attempt: 0, backOnAirAt: 0, lostForSeconds: 0 };

/** While no broadcast is under way nothing is told: the end of the last one has said so. */
export function tellTheScreens(host: Host): void {
  if (host.broadcast !== null) host.parts.tell(statusOf(host, host.broadcast));
}

export function statusOf(host: Host, broadcast: HostBroadcast): CaptureStatus {
  const coreStatus = broadcast.ending.lastOfTheCore ?? host.core.status();
  const { phase, recording } = broadcast;
  return {
    phase,
    link: broadcast.connection.link,
    onAir: phase === 'live' ? broadcast.onAir : null,
    council: broadcast.meeting.council,
    meetingId: broadcast.meeting.meetingId,
    meetingTitle: broadcast.meeting.meetingTitle,
    forSeconds: broadcast.ticksAsItIs,
    ended: null,
    recording: recording?.id ?? null,
    stoppedAt: broadcast.stoppedAtClock,
    beganAgainAt: broadcast.beganAgainAtClock,
    unconfirmedSince: phase === 'resuming' ? unconfirmedSinceOf(broadcast, coreStatus) : 0,
    ...inputsAsTold(broadcast.inputs, host.inputIds, broadcast.sound.readerBlockedOnWindows),
    warnings: [...broadcast.warned.warnings],
    liveForSeconds: liveForSecondsOf(host, broadcast),
    answerWanted: recording?.notes.answerWanted ? { ...recording.notes.answerWanted } : null,
    sendingToWowza: sendsToWowza(coreStatus.link),
    ...broadcast.warned.battery,
    ...(phase === 'live' || phase === 'resuming'
      ? replacingTheRoom(host, broadcast)
      : NOTHING_REPLACES_THE_ROOM),
    ...(phase === 'live' ? lossOf(broadcast, coreStatus) : NO_LOSS),
    recordedSeconds: recordedSecondsOf(broadcast, coreStatus),
    test: phase === 'prepared' ? coreStatus.test : null,
  };
}

/** The last status of a broadcast, and the only one that says how it ended. */
export function lastStatusOf(
  host: Host,
  broadcast: HostBroadcast,
  reason: EndingReason,
): CaptureStatus {
  return {
    ...statusOf(host, broadcast),
    phase: 'idle',
    onAir: null,
    ended: endedForTheScreens(reason),
    inputs: [],
    inputChosen: NO_INPUT,
    inputInUse: NO_INPUT,
    warnings: [],
    liveForSeconds: 0,
    sendingToWowza: false,
    onBattery: null,
    batteryPercent: null,
    ...NOTHING_REPLACES_THE_ROOM,
    ...NO_LOSS,
    test: null,
  };
}

/** A try to send is under way, or the room goes to Wowza. */
export function sendsToWowza(link: LinkState): boolean {
  return LINKS_THAT_SEND.includes(link);
}

/** Null for a link that is refused or closed, which leaves the word that the screens have. */
export function linkForTheScreens(link: LinkState): LinkAsTold | null {
  return link === 'refused' || link === 'closed' ? null : link;
}

function endedForTheScreens(reason: EndingReason): BroadcastEnded {
  return reason === 'refused' || reason === 'notCarriedOn' ? reason : 'stopped';
}

/**
 * The moments between the word of a sleep and the sleep itself are a part of their own. The meeting
 * was still going on then, so the officer is asked only about what came after.
 */
function unconfirmedSinceOf(broadcast: HostBroadcast, coreStatus: BroadcastCoreStatus): number {
  if (broadcast.recording === null) return 0;
  const unconfirmed = unconfirmedEnd(broadcast.recording.notes);
  const lengths = lengthsOfTheParts(broadcast, coreStatus);
  const isLong = ({ file }: NotedPart) =>
    lengths.some(({ fileName, frames }) => fileName === file && frames >= FRAMES_IN_A_MINUTE);
  const isSinceTheLoss = ({ beganAtClock }: NotedPart) =>
    broadcast.recordingTheRoom && beganAtClock >= broadcast.beganAgainAtClock;
  return unconfirmed.find((part) => isLong(part) || isSinceTheLoss(part))?.beganAtClock ?? 0;
}

function lengthsOfTheParts(
  { earlierParts }: HostBroadcast,
  { recording }: BroadcastCoreStatus,
): readonly PartLength[] {
  return [...earlierParts, ...(recording?.parts ?? [])];
}

/** A meeting carried on began before this capture did, so only the calendar knows how long ago. */
function liveForSecondsOf(host: Host, broadcast: HostBroadcast): number {
  if (broadcast.phase !== 'live') return 0;
  if (broadcast.heldFromGoingLive) return broadcast.ticksLive;
  const firstPart = broadcast.recording?.notes.parts[0];
  return firstPart === undefined ? 0 : secondsSince(host, firstPart.beganAtClock);
}

function replacingTheRoom(host: Host, broadcast: HostBroadcast): typeof NOTHING_REPLACES_THE_ROOM {
  const { paused, muted, adjournmentSound } = broadcast.instead;
  const pausedForSeconds = paused?.byThisCapture
    ? paused.ticksSince
    : paused && secondsSince(host, paused.atClock);
  return {
    paused: paused !== null,
    pausedForSeconds: pausedForSeconds ?? 0,
    muted,
    adjournmentSound,
  };
}

function lossOf(broadcast: HostBroadcast, coreStatus: BroadcastCoreStatus): typeof NO_LOSS {
  const { lost, backOnAir, link } = broadcast.connection;
  return {
    lostAt: lost?.atClock ?? 0,
    attempt:
      lost === null || link === 'connected'
        ? 0
        : attemptSince(lost.attemptsBefore, link, coreStatus),
    backOnAirAt: backOnAir?.atClock ?? 0,
    lostForSeconds: backOnAir?.lostForSeconds ?? 0,
  };
}

/** The try under way, or the one that is due while the link waits. */
function attemptSince(before: number, link: LinkAsTold, coreStatus: BroadcastCoreStatus): number {
  const made = (coreStatus.sending?.attempts ?? 0) - before;
  return Math.max(link === 'retrying' ? made + 1 : made, 1);
}

/** Counted by the frames written: the time since going live would count what was never recorded. */
function recordedSecondsOf(broadcast: HostBroadcast, coreStatus: BroadcastCoreStatus): number {
  if (broadcast.recording === null) return 0;
  const parts = lengthsOfTheParts(broadcast, coreStatus);
  const frames = parts.reduce((sum, part) => sum + part.frames, 0);
  return Math.floor((frames * SAMPLES_IN_A_FRAME) / SAMPLE_RATE);
}

/** Never below 0: the calendar clock may have been moved back since. */
function secondsSince(host: Host, atClock: number): number {
  return Math.max(Math.floor((host.parts.wallClockMilliseconds() - atClock) / 1000), 0);
}
