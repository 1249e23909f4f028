/**
 * The state of a broadcast that this browser sends through the relay, and the status that the pages
 * are told.
 */
import {
  type CaptureStatus,
  type CaptureWarning,
  type LinkAsTold,
  NO_INPUT,
  ON_AIR_JUDGEMENTS,
  type OnAirJudgement,
} from '../../../protocol/captureProtocol.ts';
import { isOneOf } from '../../../tools/records.ts';
import type { DeviceCaptureStatus } from '../deviceCapture.ts';
import { A_STOPS_LAST_CHUNKS, type RelayLink } from '../relay/relayLink.ts';
import type { RelayStatus } from '../relay/relayMessages.ts';
import type { RoomSound } from '../roomSound/roomSound.ts';
import type { KeptBroadcast } from './keptBroadcast.ts';
import type { MicrophoneKeeper } from './microphoneKeeper.ts';

/** Times are calendar milliseconds, except where a comment says otherwise. */
export type RelayedBroadcast = {
  kept: KeptBroadcast;
  readonly sound: RoomSound;
  readonly microphone: MicrophoneKeeper;
  readonly link: RelayLink;
  /** How much sound earlier pages lost. */
  readonly lostBeforeSeconds: number;
  isConnected: boolean;
  relay: RelayStatus;
  /** When the meeting went live. Null while it is only prepared. */
  liveAt: number | null;
  pausedSince: number | null;
  isMuted: boolean;
  adjournmentSound: boolean;
  /**
   * What the pages were last told of the link and of being on air, and since when, on the monotonic
   * clock.
   */
  judged: { link: LinkAsTold; onAir: OnAirJudgement | null; since: number };
  lastTickAt: number;
  asleepSince: number | null;
  /** True while the relay's last status is from before the sleep. */
  isNewsOld: boolean;
  slept: { at: number; backAt: number; lostForSeconds: number } | null;
  stopping: Promise<void> | null;
  /**
   * True when a long stretch of sound is still sent after the stop, or when the stop was made
   * before the page was loaded.
   */
  isSendingAfterTheStop: boolean;
};

export type Clocks = { now(): number; monotonicNow(): number };

/**
 * Even a page in the background wakes within a minute, so after a longer silence the device itself
 * was asleep.
 */
const SLEPT_AFTER_MILLISECONDS = 65_000;

/**
 * More chunks than this without the relay's answer mean that nothing arrives. There is one chunk a
 * second, and a connection can be dead long before the browser reports it.
 */
const ON_THEIR_WAY_AT_MOST_CHUNKS = 5;

/**
 * A browser keeps no recording, doesn't know the battery and sends no tests. It leaves connecting
 * again to the relay.
 */
const NOT_TOLD_BY_A_BROWSER = {
  recording: null,
  stoppedAt: 0,
  beganAgainAt: 0,
  unconfirmedSince: 0,
  answerWanted: null,
  sendingToWowza: false,
  onBattery: null,
  batteryPercent: null,
  lostAt: 0,
  attempt: 0,
  recordedSeconds: 0,
  test: null,
} satisfies Partial<CaptureStatus>;

export function newRelayedBroadcast(
  begun: Pick<RelayedBroadcast, 'kept' | 'sound' | 'microphone' | 'link'>,
  clocks: Clocks,
): RelayedBroadcast {
  return {
    ...begun,
    lostBeforeSeconds: begun.kept.notSentSeconds ?? 0,
    isConnected: begun.link.isConnected(),
    relay: { link: null, onAir: null, copyKept: true, soundTaken: true },
    liveAt: null,
    // A pause that was made before a reload must still keep the room's sound back.
    pausedSince: begun.kept.pausedSince ?? null,
    isMuted: false,
    adjournmentSound: begun.kept.adjournmentSound === true,
    judged: { link: 'connecting', onAir: null, since: clocks.monotonicNow() },
    lastTickAt: clocks.now(),
    asleepSince: null,
    isNewsOld: false,
    slept: null,
    stopping: null,
    isSendingAfterTheStop: false,
  };
}

/**
 * How much sound would be lost if the page were closed now. A chunk is a second, and the last few
 * don't count, as they are always on their way.
 */
export function notSentSeconds({ kept, link, lostBeforeSeconds }: RelayedBroadcast): number {
  const waiting = link.chunksWaiting();
  const isALoss = kept.isStopped || waiting > A_STOPS_LAST_CHUNKS;
  return lostBeforeSeconds + (isALoss ? waiting : 0);
}

export function noteTheTick(broadcast: RelayedBroadcast, now: number): void {
  const { liveAt, pausedSince, asleepSince, lastTickAt } = broadcast;
  const isToBeHeard = liveAt !== null && pausedSince === null;
  if (isToBeHeard && asleepSince === null && now - lastTickAt > SLEPT_AFTER_MILLISECONDS) {
    broadcast.asleepSince = lastTickAt;
    broadcast.isNewsOld = true;
  }
  broadcast.lastTickAt = now;
}

/** Gives the status to tell, and notes what has changed since the last one. */
export function tellOf(
  broadcast: RelayedBroadcast,
  clocks: Clocks,
  numberOf: (deviceId: string) => number,
): DeviceCaptureStatus {
  const now = clocks.now();
  noteTheJudgement(broadcast, clocks.monotonicNow());
  noteTheEndOfASleep(broadcast, now);
  const { kept, judged, liveAt, pausedSince, slept, relay, isConnected } = broadcast;
  const { offered, chosen, inUse } = broadcast.microphone.now();
  const numbered = (deviceId: string | null) => (deviceId === null ? NO_INPUT : numberOf(deviceId));
  const { link, onAir } = judged;
  return {
    ...NOT_TOLD_BY_A_BROWSER,
    phase: liveAt === null ? 'prepared' : 'live',
    link,
    onAir,
    council: kept.council,
    meetingId: kept.meetingId,
    meetingTitle: kept.meetingTitle,
    forSeconds: wholeSeconds(clocks.monotonicNow() - judged.since),
    ended: null,
    inputs: offered.map(({ deviceId, name }) => ({ id: numberOf(deviceId), kind: 'other', name })),
    inputChosen: numbered(chosen),
    inputInUse: numbered(inUse),
    liveForSeconds: liveAt === null ? 0 : wholeSeconds(now - liveAt),
    paused: pausedSince !== null,
    pausedForSeconds: pausedSince === null ? 0 : wholeSeconds(now - pausedSince),
    muted: broadcast.isMuted,
    adjournmentSound: broadcast.adjournmentSound,
    warnings: warningsOf(broadcast),
    ...(slept && { sleptAt: slept.at }),
    backOnAirAt: slept?.backAt ?? 0,
    lostForSeconds: slept?.lostForSeconds ?? 0,
    soundNotTaken: liveAt !== null && isConnected && !relay.soundTaken,
    soundTakenNothingArriving: link === 'connected' && onAir === 'notReaching' && relay.soundTaken,
    ...(broadcast.isSendingAfterTheStop && {
      toSendAfterTheStopSeconds: broadcast.link.chunksWaiting(),
    }),
  };
}

function noteTheJudgement(broadcast: RelayedBroadcast, since: number): void {
  const link = linkOf(broadcast);
  const onAir = onAirOf(broadcast);
  const { judged } = broadcast;
  if (link !== judged.link || onAir !== judged.onAir) broadcast.judged = { link, onAir, since };
}

function linkOf({ isConnected, relay }: RelayedBroadcast): LinkAsTold {
  return isConnected ? (relay.link ?? 'connecting') : 'retrying';
}

function onAirOf(broadcast: RelayedBroadcast): OnAirJudgement | null {
  const { liveAt, pausedSince, isConnected, relay, link } = broadcast;
  if (liveAt === null) return null;
  if (pausedSince !== null) return relay.onAir === 'noLongerLive' ? 'noLongerLive' : 'paused';
  if (!isConnected || !relay.soundTaken) return 'notReaching';
  // Elsewhere, as by a colleague in Teams: this page goes on sending the room.
  if (relay.onAir === 'paused') return 'notConfirmed';
  const judgement = isOneOf(ON_AIR_JUDGEMENTS, relay.onAir) ? relay.onAir : 'starting';
  const isArriving = link.chunksWaiting() <= ON_THEIR_WAY_AT_MOST_CHUNKS;
  return judgement === 'onAir' && !isArriving ? 'notConfirmed' : judgement;
}

function noteTheEndOfASleep(broadcast: RelayedBroadcast, now: number): void {
  const { asleepSince, isNewsOld, judged } = broadcast;
  if (asleepSince === null || isNewsOld || judged.onAir !== 'onAir') return;
  const lostForSeconds = wholeSeconds(now - asleepSince);
  broadcast.slept = { at: asleepSince, backAt: now, lostForSeconds };
  broadcast.asleepSince = null;
}

function warningsOf({ microphone, relay }: RelayedBroadcast): CaptureWarning[] {
  const { isGone, state } = microphone.now();
  const warnings: CaptureWarning[] = [];
  if (isGone) warnings.push('inputUnplugged');
  else if (state !== 'open') warnings.push('silenced');
  if (!relay.copyKept) warnings.push('notRecording');
  return warnings;
}

/** Never below 0, as the calendar clock can be set back. */
function wholeSeconds(milliseconds: number): number {
  return Math.max(Math.floor(milliseconds / 1000), 0);
}
