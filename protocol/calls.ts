/**
 * The calls: all that the screens ask of this device's capture and its recordings, each with what it
 * asks. Every program on the way makes its part of them from these lists. For a new call the compiler
 * then asks who answers it, what reads what it asks, and what a browser's own capture does with it.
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

/** Everything that a call can ask, by the name under which it goes from process to process. */
export type Asked = {
  broadcast: BroadcastToPrepare;
  to: PublishTo;
  leavingOutTheUnconfirmed: boolean;
  askedFrom: StopAskedFrom;
  recording: string;
  vorbelsAddress: string;
  input: number;
  /** vorbels began the meeting again as a broadcast of its own. */
  startedAgain: boolean;
  seconds: number;
  council: string;
  what: NetworkCheckRequest;
  addresses: FinishWithAddresses;
  /** Null when it is not known. */
  percent: number | null;
  because: OverBecause | null;
  by: WhoDecided;
  meeting: MeetingChosen;
  /** The meeting was chosen knowing that it has a recording, whose place this one takes. */
  release: boolean;
};

type Asks = readonly (keyof Asked)[];

/** The capture process answers these. */
export const CAPTURE_CALLS = {
  prepare: ['broadcast'],
  /** The screens are asking vorbels to start the meeting. */
  startAsked: [],
  /** vorbels has started the meeting, the screens say. */
  goLive: [],
  stop: ['leavingOutTheUnconfirmed', 'askedFrom'],
  /** Takes up the recording of a meeting that a capture was lost in. Nothing is sent yet. */
  resume: ['recording', 'vorbelsAddress'],
  /** vorbels still has the meeting that is being carried on. */
  connect: ['to'],
  /** The officer's answer to the question whether the meeting is still going on. */
  carryOnAfterTheQuestion: ['to'],
  /** The meeting that is being carried on is over. */
  giveUp: [],
  chooseInput: ['input'],
  pause: [],
  endThePause: ['startedAgain'],
  /** Asked every half second for as long as the button is held. */
  holdMute: [],
  letGoOfMute: [],
  adjournmentSoundOn: [],
  adjournmentSoundOff: [],
  checkTheNetwork: ['what'],
  sendATest: ['seconds'],
  endTheTest: [],
  /** The room alone, for a council whose vorbels does not answer. */
  recordOnly: ['council'],
} as const satisfies Record<string, Asks>;

/** The finishing process answers these. */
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

/** The main process answers these itself. */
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

/** An operation for each call, all made alike. */
export function everyCall<Name extends CallName, Operation>(
  calls: Readonly<Record<Name, Asks>>,
  make: (name: Name) => Operation,
): Record<Name, Operation> {
  const names = Object.keys(calls) as Name[];
  return Object.fromEntries(names.map((name) => [name, make(name)])) as Record<Name, Operation>;
}

/** The records that leave the page with these fields alone, whatever else the screens' objects hold. */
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

/** What a call gives of the arguments with which the screens made it. */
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
