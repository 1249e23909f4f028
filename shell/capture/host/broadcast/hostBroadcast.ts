/**
 * Everything the capture host knows of the one broadcast under way. Each start makes the record
 * anew and the end lets it go whole, so that nothing of one broadcast reaches the next.
 *
 * Ticks are seconds that this process ran. A name that ends in AtClock is a time by the calendar
 * clock, in milliseconds since 1970, where 0 stands for no time.
 */
import type {
  CapturePhase,
  CaptureWarning,
  ComputerCondition,
  LinkAsTold,
  OnAirJudgement,
} from '../../../../protocol/captureProtocol.ts';
import type { BroadcastCoreStatus } from '../../core/broadcastCoreParts.ts';
import type { QuietConnectionRule } from '../../onAir/quietConnectionRule.ts';
import type { VorbelsStreamAnswer } from '../../onAir/vorbelsAnswers.ts';
import type { VorbelsWatch } from '../../onAir/vorbelsWatch.ts';
import type { NotesWriter } from '../../recording/notesWriter.ts';
import type { NotesOfARecording } from '../../../recordings/recordingNotes.ts';
import type { RoomReplacement } from '../../sound/soundPath.ts';
import type { LowLevelCount, ZeroCount } from '../../warnings/soundCounts.ts';
import type { Clocks } from '../losses/clocks.ts';
import type { BroadcastInputs } from './broadcastInputs.ts';

export type BroadcastPhase = Exclude<CapturePhase, 'idle'>;

export type HostBroadcast = {
  readonly meeting: MeetingUnderWay;
  readonly watch: VorbelsWatch;
  phase: BroadcastPhase;

  // The link to Wowza, as the screens are told of it.
  link: LinkAsTold;
  ticksConnected: number;
  /** A try that was only stopped has not failed. */
  connectionCameUpOrFailed: boolean;
  /** The connection was lost while live, and the meeting has not been on air since. */
  lost: { readonly atClock: number; readonly attemptsBefore: number } | null;
  backOnAir: { readonly atClock: number; readonly lostForSeconds: number } | null;

  // What the officer is told.
  onAir: OnAirJudgement | null;
  /** Since the phase, the On air word or, outside live, the link changed. */
  ticksAsItIs: number;
  ticksLive: number;
  warnings: CaptureWarning[];
  /** Read together with the warnings, so that the two never disagree. */
  battery: Pick<ComputerCondition, 'onBattery' | 'batteryPercent'>;
  /** The test broadcast as last told, in JSON. */
  testTold: string;

  // vorbels: its questions and answers.
  /** Null unless its control row is being watched for the start. */
  ticksSinceStartAsked: number | null;
  /** The question in hand. */
  streamQuestion: { readonly askedAt: Clocks; readonly ticksMissedBefore: number } | null;
  lastStreamAnswer: {
    readonly answer: VorbelsStreamAnswer;
    readonly cameAt: Clocks;
    lateTicksSaid: boolean;
  } | null;
  ticksSinceLastStreamAnswer: number;
  vorbelsStillHasTheMeeting: boolean;
  /** Answers to control-row questions up to these numbers speak of the time before. */
  rowQuestionsBeforeGoingLive: number;
  rowQuestionsBeforeThePauseEnded: number;
  ticksUntilTheStartIsAskedAgain: number | null;
  readonly quietConnectionRule: QuietConnectionRule;

  // The recording.
  recording: RecordingUnderWay | null;
  ticksSinceTheNotesWereWritten: number;
  /** The core lets the room through to the recorder. */
  recordingTheRoom: boolean;
  /** How long the meeting had been going on when this capture took it live. */
  silenceBeforeMilliseconds: number;
  /** Frames in the parts that the notes named when the meeting was carried on. */
  framesInEarlierParts: number;
  firstPartBeganAtClock: number;
  /** This capture took the meeting live itself, and has held it since. */
  heldFromGoingLive: boolean;
  sinceGoingLive: SeenSinceGoingLive;

  // Losses: sleeps, gaps in the ticks, a capture that was lost.
  /** The last one found or suspected. A capture that was lost counts as one. */
  sleep: Sleep | null;
  /** When the room was last heard before the loss, and when it was recorded again. */
  stoppedAtClock: number;
  beganAgainAtClock: number;

  // The sound.
  readonly inputs: BroadcastInputs;
  readonly sound: SoundCounted;

  // What stands in for the room.
  /** A pause carried on from the notes was not begun by this capture. */
  paused: { ticksSince: number; readonly atClock: number; readonly byThisCapture: boolean } | null;
  ticksSinceThePauseEnded: number | null;
  muted: boolean;
  /** Cancels the timer that lets go of Mute. */
  muteLetGo: (() => void) | null;
  muteHeld: { readonly lastAt: number; readonly largestGap: number | null } | null;
  adjournmentSound: boolean;
  /** What the core was last told. */
  replacement: RoomReplacement;

  /** As prepare was given it: the address of a test is made from it. */
  publishAddressGiven: string | null;

  // The end.
  stopPressed: (StopPress & { readonly confirmsEveryPart: boolean }) | null;
  /** Settled once the disk has that Stop. */
  stopNoted: Promise<void> | null;
  /** What was recorded since the loss is not the meeting's. */
  givingUp: boolean;
  /** Set once, as the ending begins. */
  endingBecause: EndingReason | null;
  /** What the core said last, with its last counts. From then on the end is being dealt with. */
  lastOfTheCore: BroadcastCoreStatus | null;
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
};

export type RecordingUnderWay = {
  readonly id: string;
  readonly folder: string;
  readonly notes: NotesOfARecording;
  /** Nothing else writes the notes while the broadcast is under way. */
  readonly writer: NotesWriter;
};

/**
 * How far a sleep has come to be settled:
 *
 *     suspected  the ticks stopped, and the connection has lived through it so far
 *     asleep     the computer is not known to be back
 *     back       someone has yet to say whether the meeting is still going on
 *     settled    someone has said so, or the connection has lived through it
 */
export type SleepState = 'suspected' | 'asleep' | 'back' | 'settled';

export type Sleep = {
  state: SleepState;
  readonly lostAtClock: number;
  /** Null for one told before the computer was back. */
  readonly backAtClock: number | null;
  ticksSince: number;
  /** The main process tells of each waking, and has yet to tell of this one's. */
  wakingOwed: boolean;
  /** Until the sleep is settled these may not be the meeting's. */
  readonly partsBegun: string[];
};

/** From the latest going live on. It becomes the recording's evidence. */
export type SeenSinceGoingLive = {
  readonly atMonotonicMilliseconds: number;
  readonly framesNotSentBefore: number | null;
  linkLosses: number;
  timesVorbelsDroppedTheMeeting: number;
  wentOnAir: boolean;
  timesNotReachingAfterOnAir: number;
  readonly onAirLeft: { readonly judgement: OnAirJudgement; readonly secondsLive: number }[];
};

/** The sound as the ticks count it. */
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
  /** Windows is taken to be keeping the microphone. */
  readerBlockedOnWindows: boolean;
  freeBytes: number | null;
  ticksSinceTheFreeBytesWereRead: number;
  freeBytesNotReadSaid: boolean;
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
