/**
 * The words and records that the main process, the capture process and the screens share: plain
 * data. Each list is in the order in which its words are shown or judged.
 */

export const STOP_ASKED_FROM = [
  'broadcastPage',
  'notification',
  'signedOutScreen',
  'anotherCouncil',
  'appItself',
] as const;
export type StopAskedFrom = (typeof STOP_ASKED_FROM)[number];

/** A computer always says "other": its input names say nothing of the connection. */
export const INPUT_KINDS = ['builtIn', 'usb', 'wired', 'bluetooth', 'other'] as const;
export type InputKind = (typeof INPUT_KINDS)[number];

/** At most one of the first four is given at a time. */
export const CAPTURE_WARNINGS = [
  'noInputChosen',
  'inputUnplugged',
  'microphoneBlocked',
  'silenced',
  'lowLevel',
  'notRecording',
  'storageLow',
  'batteryLow',
  'hot',
] as const;
export type CaptureWarning = (typeof CAPTURE_WARNINGS)[number];

/** Why the officer is asked whether the meeting is still going on. */
export const ANSWER_WANTED_BECAUSE = [
  'slept',
  'computerWentDown',
  'computerRestarted',
  'wokeWhileNotRunning',
  'couldNotTell',
] as const;
export type AnswerWantedBecause = (typeof ANSWER_WANTED_BECAUSE)[number];

export const TEST_STAGES = ['connecting', 'sending', 'over'] as const;
export type TestStage = (typeof TEST_STAGES)[number];

export const TEST_ENDED = ['done', 'endedByTheScreens', 'refused', 'notConnected', 'lost'] as const;
export type TestEnded = (typeof TEST_ENDED)[number];

/** The steps of a network check, in the order in which they run. */
export const NETWORK_CHECK_STEPS = ['vorbels', 'upload', 'ingest', 'publish'] as const;
export type NetworkCheckStep = (typeof NETWORK_CHECK_STEPS)[number];

export const NETWORK_CHECK_OUTCOMES = ['passed', 'failed', 'refused', 'notTried'] as const;
export type NetworkCheckOutcome = (typeof NETWORK_CHECK_OUTCOMES)[number];

export const NETWORK_CHECK_WAYS = ['direct', 'proxy'] as const;
export type NetworkCheckWay = (typeof NETWORK_CHECK_WAYS)[number];

export const NETWORK_CHECK_BECAUSE = [
  'proxyRefused',
  'proxySignIn',
  'authorityNotTrusted',
] as const;
export type NetworkCheckBecause = (typeof NETWORK_CHECK_BECAUSE)[number];

/** "sessionEnding" is Windows' question before a log off, which another program may still refuse. */
export const POWER_EVENTS = ['suspend', 'resume', 'shutdown', 'sessionEnding'] as const;
export type PowerEvent = (typeof POWER_EVENTS)[number];

export const THERMAL_STATES = ['nominal', 'fair', 'serious', 'critical'] as const;
export type ThermalState = (typeof THERMAL_STATES)[number];

export const CAPTURE_PHASES = ['idle', 'prepared', 'live', 'resuming', 'recordingOnly'] as const;
export type CapturePhase = (typeof CAPTURE_PHASES)[number];

export type LinkAsTold = 'connecting' | 'connected' | 'retrying';

export const ON_AIR_JUDGEMENTS = [
  'onAir',
  'starting',
  'notConfirmed',
  'notReaching',
  'notReachingListeners',
  'paused',
  'noLongerLive',
] as const;
export type OnAirJudgement = (typeof ON_AIR_JUDGEMENTS)[number];

export type BroadcastEnded = 'stopped' | 'refused' | 'notCarriedOn';

/** The input id that means none; the ids of offered inputs count from 1. */
export const NO_INPUT = 0;

/**
 * After a longer loss the room isn't recorded until someone answers whether the meeting is still
 * going on.
 */
export const RECORDED_AT_ONCE_WITHIN_MILLISECONDS = 600_000;

/** The arguments of the child processes, each followed directly by its value. */
export const RUN_FOLDER_ARGUMENT = '--run-folder=';
export const RESOURCES_FOLDER_ARGUMENT = '--resources-folder=';
export const PACKED_FFMPEG_ARGUMENT = '--packed-ffmpeg=';
export const SOUNDS_FOLDER_ARGUMENT = '--sounds-folder=';

/** 16-bit mono PCM at 48 kHz, in the sounds folder. */
export const ADJOURNMENT_SOUND_FILE = 'adjournment48.wav';

export type OfferedInput = { id: number; kind: InputKind; name: string };

/** The question that the officer has yet to answer. Its times are in calendar milliseconds. */
export type AnswerWanted = {
  because: AnswerWantedBecause;
  lostAtClock: number;
  backAtClock: number;
};

export type TestBroadcast = {
  stage: TestStage;
  sendingForSeconds: number;
  ended: TestEnded | null;
};

/** Calendar times are in milliseconds since 1970, and 0 stands for no time. */
export type CaptureStatus = {
  phase: CapturePhase;
  link: LinkAsTold;
  /** Judged each second while live, null in every other phase. */
  onAir: OnAirJudgement | null;
  council: string | null;
  /** 0 for a recording of no meeting. */
  meetingId: number;
  meetingTitle: string | null;
  /** How long the status has said what it says. */
  forSeconds: number;
  /** Set only in a broadcast's last status. */
  ended: BroadcastEnded | null;
  recording: string | null;
  /** When the recording before a loss stopped. */
  stoppedAt: number;
  /** When the room began to be recorded again after a loss. */
  beganAgainAt: number;
  /**
   * While resuming: when the first part that may not be the meeting's began. The moments just before
   * a sleep are none.
   */
  unconfirmedSince: number;
  inputs: OfferedInput[];
  inputChosen: number;
  inputInUse: number;
  /** In the order of CAPTURE_WARNINGS. */
  warnings: CaptureWarning[];
  liveForSeconds: number;
  answerWanted: AnswerWanted | null;
  sendingToWowza: boolean;
  onBattery: boolean | null;
  batteryPercent: number | null;
  paused: boolean;
  pausedForSeconds: number;
  muted: boolean;
  adjournmentSound: boolean;
  lostAt: number;
  /** How many times connecting has been tried since the loss, this try included. */
  attempt: number;
  backOnAirAt: number;
  lostForSeconds: number;
  /** Counted from the frames written, never from the time since going live. */
  recordedSeconds: number;
  /** Told only while prepared. */
  test: TestBroadcast | null;
};

/** The status while no broadcast runs. */
export const NOT_CAPTURING: CaptureStatus = {
  phase: 'idle',
  link: 'connecting',
  onAir: null,
  council: null,
  meetingId: 0,
  meetingTitle: null,
  forSeconds: 0,
  ended: null,
  recording: null,
  stoppedAt: 0,
  beganAgainAt: 0,
  unconfirmedSince: 0,
  inputs: [],
  inputChosen: NO_INPUT,
  inputInUse: NO_INPUT,
  warnings: [],
  liveForSeconds: 0,
  answerWanted: null,
  sendingToWowza: false,
  onBattery: null,
  batteryPercent: null,
  paused: false,
  pausedForSeconds: 0,
  muted: false,
  adjournmentSound: false,
  lostAt: 0,
  attempt: 0,
  backOnAirAt: 0,
  lostForSeconds: 0,
  recordedSeconds: 0,
  test: null,
};

/** What a network check is to reach, as the screens give it. */
export type NetworkCheckRequest = {
  vorbelsAddress: string;
  uploadAddress: string;
  council: string;
  /** The meeting's own address, from which that of the test's stream is made. */
  publishAddress: string | null;
  publishUser: string | null;
  publishPassword: string | null;
};

/** One step's result. A check answers with four, in the order of NETWORK_CHECK_STEPS. */
export type NetworkCheckResult = {
  what: NetworkCheckStep;
  outcome: NetworkCheckOutcome;
  milliseconds: number;
  /** Given only when the step's connection opened. */
  way?: NetworkCheckWay;
  /** Given only for a failed step whose cause the computer can tell. */
  because?: NetworkCheckBecause;
};

/** The meeting that prepare makes ready, and where its sound is published. */
export type BroadcastToPrepare = {
  vorbelsAddress: string;
  council: string;
  meetingId: number;
  /** Empty when vorbels gave none. */
  meetingTitle: string;
} & PublishTo;

/** Where the sound of a meeting carried on is published. */
export type PublishTo = {
  publishAddress: string;
  publishUser: string | null;
  publishPassword: string | null;
};

/** Null stands for what is not known. */
export type ComputerCondition = {
  onBattery: boolean | null;
  /** A whole number from 0 to 100. */
  batteryPercent: number | null;
  thermalState: ThermalState | null;
};

/** The message is a finished sentence for the officer. */
export type CaptureAnswer =
  | { ok: true; status?: CaptureStatus; results?: NetworkCheckResult[] }
  | { ok: false; message: string };

/** Peak and average are in decibels below full scale, never below SILENCE_DECIBELS. */
export type CaptureLevel = { peak: number; average: number };

export const SILENCE_DECIBELS = -100;

const A_COUNCILS_NAME = /^[a-z0-9]{1,32}$/;

export function isACouncilName(given: unknown): given is string {
  return typeof given === 'string' && A_COUNCILS_NAME.test(given);
}

/** Where a broadcast is published. */
export type PublishAddress = {
  readonly host: string;
  readonly port: number;
  readonly insideTls: boolean;
  readonly application: string;
  readonly streamName: string;
};

/**
 * The name and password with which a broadcast is published. They are kept in memory only, and
 * never logged.
 */
export type PublishCredential = { readonly user: string; readonly password: string };
