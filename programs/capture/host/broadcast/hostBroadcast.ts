/**
 * Everything the capture host knows of the one broadcast under way. Each start makes the record
 * anew and the end lets it go whole, so that nothing of one broadcast reaches the next.
 *
 * Every module may read the whole record, but each concern in it is written by one module alone,
 * which takes it as a type that can be written. Most of these modules are in this folder; the
 * others are named beside their type below.
 *
 * Ticks are seconds that this process ran. A name that ends in AtClock is a time by the calendar
 * clock, in milliseconds since 1970, where 0 stands for no time.
 */
import type { CaptureWarning, ComputerCondition } from '../../../../protocol/captureProtocol.ts';
import type { BroadcastCoreStatus } from '../../core/broadcastCoreParts.ts';
import type { VorbelsWatch } from '../../onAir/vorbelsWatch.ts';
import type { RoomReplacement } from '../../sound/soundPath.ts';
import {
  createLowLevelCount,
  createZeroCount,
  type LowLevelCount,
  type ZeroCount,
} from '../../warnings/soundCounts.ts';
import type { BroadcastInputs } from './broadcastInputs.ts';
import { noConnectionYet, type ConnectionAsTold } from './connectionAsTold.ts';
import { nothingHeardYet, type HeardFromVorbels } from './heardFromVorbels.ts';
import { noSleepYet, type LastSleep } from './lastSleep.ts';
import { nothingRecordedYet, type Recorded } from './recordingUnderWay.ts';
import { nothingSeenYet, type SeenSinceGoingLive } from './seenSinceGoingLive.ts';
import { standingFrom, type BroadcastPhase, type Standing } from './standing.ts';

/** `Standing` and `Recorded` are not nested, as nearly every rule asks for their fields. */
export type HostBroadcast = Standing &
  Recorded & {
    readonly meeting: MeetingUnderWay;
    readonly watch: VorbelsWatch;
    readonly start: Readonly<StartWatched>;
    readonly connection: ConnectionAsTold;
    readonly heard: HeardFromVorbels;
    readonly sinceGoingLive: SeenSinceGoingLive;
    readonly sleep: LastSleep;
    readonly inputs: BroadcastInputs;
    readonly sound: Readonly<SoundCounted>;
    readonly warned: Readonly<Warned>;
    readonly instead: Readonly<InsteadOfTheRoom>;
    readonly ending: Readonly<Ending>;
    /** Settled once the last status is told. */
    readonly over: Promise<void>;
    readonly whenOver: () => void;
  };

export type MeetingUnderWay = {
  readonly vorbelsAddress: string;
  readonly council: string;
  /** 0 for the room alone. */
  readonly meetingId: number;
  readonly meetingTitle: string | null;
  /** The address given to prepare, from which a test's is made. A meeting carried on has none. */
  readonly publishAddressGiven: string | null;
};

/** Written by `takingLive.ts`. */
export type StartWatched = {
  /** Null unless vorbels's control row is being watched for the start. */
  ticksSinceAsked: number | null;
  /** How long the meeting had been going on when this capture took it live. */
  silenceBeforeMilliseconds: number;
};

/** The sound as the ticks count it. Written by `soundAndWarnings.ts`. */
export type SoundCounted = {
  readonly lowLevel: LowLevelCount;
  readonly zeros: ZeroCount;
  /** Told since the last tick, in decibels below full scale; null is digital silence. */
  peaks: (number | null)[];
  averages: (number | null)[];
  /** The core's counts at the last tick. */
  samplesRead: number;
  framesNotRecorded: number;
  roomFramesLeftOutInTheLastTick: boolean;
  /** Windows seems to keep the microphone from Ondraval. */
  readerBlockedOnWindows: boolean;
  freeBytes: number | null;
  ticksSinceTheFreeBytesWereRead: number;
  freeBytesNotReadSaid: boolean;
};

/** Written by `soundAndWarnings.ts`. */
export type Warned = {
  warnings: readonly CaptureWarning[];
  /** Read together with the warnings, so that the two never disagree. */
  battery: Pick<ComputerCondition, 'onBattery' | 'batteryPercent'>;
};

/** What stands in for the room. Written by `replacingTheRoom.ts`. */
export type InsteadOfTheRoom = {
  /** A pause carried on from the notes was not begun by this capture. */
  paused: {
    readonly ticksSince: number;
    readonly atClock: number;
    readonly byThisCapture: boolean;
  } | null;
  ticksSinceThePauseEnded: number | null;
  muted: boolean;
  /** Cancels the timer that lets go of Mute. */
  muteLetGo: (() => void) | null;
  muteHeld: { readonly lastAt: number; readonly largestGap: number | null } | null;
  adjournmentSound: boolean;
  /** What the core was last told. */
  replacement: RoomReplacement;
};

/** Written by `ending.ts`. */
export type Ending = {
  /** Set once, as the ending begins. */
  because: EndingReason | null;
  stopPressed: (StopPress & { readonly confirmsEveryPart: boolean }) | null;
  /** Settled once the disk has that Stop. */
  stopNoted: Promise<void> | null;
  /** The core's last status, with its last counts. Once set, the end is being dealt with. */
  lastOfTheCore: BroadcastCoreStatus | null;
};

export type StopPress = {
  readonly atClock: number;
  readonly atMonotonicMilliseconds: number;
  readonly leavingOutTheUnconfirmed: boolean;
};

export type EndingReason =
  | 'stopped'
  | 'refused'
  | 'sleptWhilePrepared'
  | 'theProcessIsEnding'
  | 'notCarriedOn'
  | 'questionLeftTwelveHours';

export function newBroadcast(
  meeting: MeetingUnderWay,
  phase: BroadcastPhase,
  inputs: BroadcastInputs,
  watch: VorbelsWatch,
): HostBroadcast {
  const { promise: over, resolve: whenOver } = Promise.withResolvers<void>();
  return {
    ...standingFrom(phase),
    ...nothingRecordedYet(),
    meeting,
    watch,
    start: { ticksSinceAsked: null, silenceBeforeMilliseconds: 0 },
    connection: noConnectionYet(),
    heard: nothingHeardYet(),
    sinceGoingLive: nothingSeenYet(),
    sleep: noSleepYet(),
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
    warned: { warnings: [], battery: { onBattery: null, batteryPercent: null } },
    instead: {
      paused: null,
      ticksSinceThePauseEnded: null,
      muted: false,
      muteLetGo: null,
      muteHeld: null,
      adjournmentSound: false,
      replacement: null,
    },
    ending: { because: null, stopPressed: null, stopNoted: null, lastOfTheCore: null },
    over,
    whenOver,
  };
}
