/**
 * Every call that the screens can make about this device's capture and its recordings, with its
 * arguments. Each program that answers a call or passes it on builds its part from these lists, so
 * the compiler says what a new call still lacks: who answers it, what checks its arguments, and
 * what a browser's own capture does with it.
 */
import type {
  BroadcastToPrepare,
  NetworkCheckRequest,
  PublishTo,
  StopAskedFrom,
} from './captureProtocol.ts';
import type {
  FinishWithAddresses,
  MeetingChosen,
  OverBecause,
  WhoDecided,
} from './finishProtocol.ts';

/** The arguments of all calls, by the names under which they go from process to process. */
export type Asked = {
  broadcast: BroadcastToPrepare;
  to: PublishTo;
  leavingOutTheUnconfirmed: boolean;
  askedFrom: StopAskedFrom;
  recording: string;
  vorbelsAddress: string;
  input: number;
  /** True when vorbels began the meeting again as a new broadcast. */
  startedAgain: boolean;
  /** True when the capture is about to end, so that it doesn't record the room again. */
  isEnding: boolean;
  seconds: number;
  council: string;
  what: NetworkCheckRequest;
  addresses: FinishWithAddresses;
  /** Null when it is not known. */
  percent: number | null;
  because: OverBecause | null;
  by: WhoDecided;
  meeting: MeetingChosen;
  /**
   * True when the officer knew that the meeting has a recording already, whose place this one
   * takes.
   */
  release: boolean;
};

type Asks = readonly (keyof Asked)[];

/** The calls that the capture process answers. */
export const CAPTURE_CALLS = {
  prepare: ['broadcast'],
  /** The screens are asking vorbels to start the meeting. */
  startAsked: [],
  /** vorbels has started the meeting, the screens say. */
  goLive: [],
  stop: ['leavingOutTheUnconfirmed', 'askedFrom'],
  /** Goes on recording a meeting during which the capture process was lost. Nothing is sent yet. */
  resume: ['recording', 'vorbelsAddress'],
  /** Sends the sound again, as vorbels still has the meeting that is being carried on. */
  connect: ['to'],
  /** The officer's answer to the question whether the meeting is still going on. */
  carryOnAfterTheQuestion: ['to'],
  /**
   * The officer's word that the meeting still goes on, where it can't go on air: vorbels doesn't
   * answer, or the capture is about to end.
   */
  stillGoingOn: ['isEnding'],
  /** Stops carrying a meeting on, because it is over. */
  giveUp: [],
  chooseInput: ['input'],
  pause: [],
  endThePause: ['startedAgain'],
  /** Repeated every half second for as long as the button is held. */
  holdMute: [],
  letGoOfMute: [],
  adjournmentSoundOn: [],
  adjournmentSoundOff: [],
  checkTheNetwork: ['what'],
  sendATest: ['seconds'],
  endTheTest: [],
  /** Records the room without a broadcast, for a council whose vorbels does not answer. */
  recordOnly: ['council'],
} as const satisfies Record<string, Asks>;

/** The calls that the finishing process answers. */
export const RECORDING_CALLS = {
  recordings: [],
  finish: ['recording', 'because'],
  vorbelsHasTheStop: ['recording'],
  broadcastPressed: [],
  release: ['recording', 'by'],
  chooseMeeting: ['recording', 'meeting', 'by', 'release'],
  chooseCouncil: ['recording', 'council', 'by'],
  setAside: ['recording', 'by'],
  importRecording: ['council'],
  sendTheLog: [],
  logToSupport: [],
} as const satisfies Record<string, Asks>;

/** The calls that the main process answers itself. */
const MAIN_PROCESS_CALLS = {
  status: [],
  stopNotWanted: [],
  stopFinished: [],
  startTheCaptureAgain: [],
  finishWith: ['addresses'],
  tellTheBattery: ['percent'],
} as const satisfies Record<string, Asks>;

export const CALLS = { ...CAPTURE_CALLS, ...RECORDING_CALLS, ...MAIN_PROCESS_CALLS };

export type CaptureCallName = keyof typeof CAPTURE_CALLS;
export type RecordingCallName = keyof typeof RECORDING_CALLS;
export type CallName = keyof typeof CALLS;

/** The arguments with which the screens make a call. */
export type Given<Name extends CallName> = ArgumentsFor<(typeof CALLS)[Name]>;
type ArgumentsFor<Names extends Asks> = { -readonly [Place in keyof Names]: Asked[Names[Place]] };

/** A call as one process passes it to the next. */
export type Call<Name extends CallName> = {
  [Each in Name]: { call: Each } & Pick<Asked, (typeof CALLS)[Each][number]>;
}[Name];

/** Makes one operation for each call. */
export function everyCall<Name extends CallName, Operation>(
  calls: Readonly<Record<Name, Asks>>,
  make: (name: Name) => Operation,
): Record<Name, Operation> {
  const names = Object.keys(calls) as Name[];
  return Object.fromEntries(names.map((name) => [name, make(name)])) as Record<Name, Operation>;
}

/**
 * Arguments that are records leave the page with these fields only, whatever else the screens'
 * objects hold.
 */
const FIELDS = {
  to: { publishAddress: true, publishUser: true, publishPassword: true },
  what: {
    vorbelsAddress: true,
    uploadAddress: true,
    council: true,
    publishAddress: true,
    publishUser: true,
    publishPassword: true,
  },
  addresses: { vorbelsAddress: true, uploadAddress: true },
  by: { person: true, name: true },
  meeting: { meetingId: true, meetingTitle: true },
} satisfies { [Name in keyof Asked]?: Record<keyof Asked[Name], true> };

/** The arguments as they leave the page, without the fields that the call does not need. */
export function whatLeavesThePage(call: CallName, given: readonly unknown[]): unknown[] {
  return CALLS[call].map((asked: keyof Asked, place) => {
    if (!isARecordOfFields(asked)) return given[place];
    const record = given[place] as Record<string, unknown>;
    return Object.fromEntries(Object.keys(FIELDS[asked]).map((field) => [field, record[field]]));
  });
}

function isARecordOfFields(asked: keyof Asked): asked is keyof typeof FIELDS {
  return asked in FIELDS;
}
