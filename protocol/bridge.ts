/**
 * The bridge: all that a window's page can ask of the computer. Each operation is one request over a
 * channel of its own, and each listener one push from the main process; both sides take the
 * channels' names from here.
 */
import type {
  BroadcastToPrepare,
  CaptureAnswer,
  CaptureLevel,
  CaptureStatus,
  NetworkCheckRequest,
  PublishTo,
  StopAskedFrom,
} from './captureProtocol.ts';
import type { DesktopFacts } from './desktopFacts.ts';
import type {
  ImportRefused,
  LogToSupport,
  MeetingChosen,
  OverBecause,
  Recording,
  WhoDecided,
} from './finishProtocol.ts';
import { PRESS_CHANNELS, type Press } from './presses.ts';

/** What the window's page finds as `ondravalDesktop`. A refused request throws "Refused: …". */
export type OndravalDesktop = DesktopFacts & {
  readSessionToken(): Promise<string | null>;
  keepSessionToken(token: string): Promise<void>;
  forgetSessionToken(): Promise<void>;
  /** Gives the address on this computer to which Microsoft is to return. */
  listenForMicrosoft(): Promise<string>;
  askMicrosoft(address: string): Promise<MicrosoftOutcome>;
  cancelMicrosoft(): Promise<void>;
  postToMicrosoft(address: string, form: string): Promise<MicrosoftTokenAnswer>;
  screenReaderOn(): Promise<boolean>;
  capture: DesktopCapture;
};

export type DesktopCapture = Record<Press, () => Promise<CaptureAnswer>> & {
  prepare(broadcast: BroadcastToPrepare): Promise<CaptureAnswer>;
  stop(leavingOutTheUnconfirmed: boolean, askedFrom: StopAskedFrom): Promise<CaptureAnswer>;
  status(): Promise<StatusAsKept>;
  stopNotWanted(): Promise<void>;
  stopFinished(): Promise<void>;
  onStatus(listener: (status: CaptureStatus) => void): StopListening;
  onLevel(listener: (level: CaptureLevel) => void): StopListening;
  onStopAsked(listener: () => void): StopListening;
  resume(recording: string, vorbelsAddress: string): Promise<CaptureAnswer>;
  connect(to: PublishTo): Promise<CaptureAnswer>;
  carryOnAfterTheQuestion(to: PublishTo): Promise<CaptureAnswer>;
  recordings(): Promise<RecordingsAnswer>;
  finish(recording: string, because: OverBecause | null): Promise<PlainAnswer>;
  onRecordingsChanged(listener: () => void): StopListening;
  onWaking(listener: () => void): StopListening;
  startTheCaptureAgain(): Promise<PlainAnswer>;
  finishWith(addresses: FinishWithAddresses): Promise<PlainAnswer>;
  vorbelsHasTheStop(recording: string): Promise<PlainAnswer>;
  chooseInput(input: number): Promise<CaptureAnswer>;
  checkTheNetwork(what: NetworkCheckRequest): Promise<CaptureAnswer>;
  tellTheBattery(percent: number | null): Promise<void>;
  endThePause(startedAgain: boolean): Promise<CaptureAnswer>;
  broadcastPressed(): Promise<PlainAnswer>;
  recordOnly(council: string): Promise<CaptureAnswer>;
  release(recording: string, by: WhoDecided): Promise<PlainAnswer>;
  chooseMeeting(
    recording: string,
    meeting: MeetingChosen,
    by: WhoDecided,
    release: boolean,
  ): Promise<PlainAnswer>;
  chooseCouncil(recording: string, council: string, by: WhoDecided): Promise<PlainAnswer>;
  setAside(recording: string, by: WhoDecided): Promise<PlainAnswer>;
  importRecording(council: string): Promise<ImportAnswer>;
  sendTheLog(): Promise<PlainAnswer>;
  logToSupport(): Promise<LogToSupportAnswer>;
  sendATest(seconds: number): Promise<CaptureAnswer>;
};

export type StopListening = () => void;

/** `returned` is the query with which Microsoft returned, its "?" included. */
export type MicrosoftOutcome =
  | { kind: 'returned'; returned: string }
  | { kind: 'timedOut' }
  | { kind: 'givenUp' };
export type MicrosoftTokenAnswer = { status: number; body: string };

/** The message is a finished sentence for the officer. */
export type Refusal = { ok: false; message: string };
export type PlainAnswer = { ok: true } | Refusal;
export type RecordingsAnswer = { ok: true; recordings: Recording[] } | Refusal;
/** Both null when no file was chosen. */
export type ImportAnswer =
  | { ok: true; recording: string | null; refused: ImportRefused | null }
  | Refusal;
export type LogToSupportAnswer = ({ ok: true } & LogToSupport) | Refusal;
/** The age is by the monotonic clock. */
export type StatusAsKept = { status: CaptureStatus; ageMilliseconds: number };

/** Where recordings are finished: vorbels, and ve-zevoda for their files. */
export type FinishWithAddresses = { vorbelsAddress: string; uploadAddress: string };

type Listener = 'onStatus' | 'onLevel' | 'onStopAsked' | 'onRecordingsChanged' | 'onWaking';
export type CaptureOperation = Exclude<keyof DesktopCapture, Listener>;

export const CAPTURE_CHANNELS: Readonly<Record<CaptureOperation, string>> = {
  ...PRESS_CHANNELS,
  prepare: 'capture:prepare',
  stop: 'capture:stop',
  status: 'capture:status',
  stopNotWanted: 'capture:stop-not-wanted',
  stopFinished: 'capture:stop-finished',
  resume: 'capture:resume',
  connect: 'capture:connect',
  carryOnAfterTheQuestion: 'capture:carry-on-after-the-question',
  recordings: 'capture:recordings',
  finish: 'capture:finish',
  startTheCaptureAgain: 'capture:start-again',
  finishWith: 'capture:finish-with',
  vorbelsHasTheStop: 'capture:vorbels-has-the-stop',
  chooseInput: 'capture:choose-input',
  checkTheNetwork: 'capture:check-the-network',
  tellTheBattery: 'capture:battery',
  endThePause: 'capture:end-the-pause',
  broadcastPressed: 'capture:broadcast-pressed',
  recordOnly: 'capture:record-only',
  release: 'capture:release',
  chooseMeeting: 'capture:choose-meeting',
  chooseCouncil: 'capture:choose-council',
  setAside: 'capture:set-aside',
  importRecording: 'capture:import-recording',
  sendTheLog: 'capture:send-the-log',
  logToSupport: 'capture:log-to-support',
  sendATest: 'capture:send-a-test',
};

/** Asked when a page begins to listen for a Stop: one raised while it was loading is told again. */
export const LISTENING_FOR_STOP_CHANNEL = 'capture:listening-for-stop';

export const DESKTOP_CHANNELS = {
  readSessionToken: 'session-token:read',
  keepSessionToken: 'session-token:keep',
  forgetSessionToken: 'session-token:forget',
  listenForMicrosoft: 'microsoft:listen',
  askMicrosoft: 'microsoft:ask',
  cancelMicrosoft: 'microsoft:cancel',
  postToMicrosoft: 'microsoft:post',
  screenReaderOn: 'screen-reader:on',
} as const;

/** What the main process pushes to the page. */
export const PUSHES = {
  onStatus: 'capture:status-changed',
  onLevel: 'capture:level',
  onStopAsked: 'capture:stop-asked',
  onRecordingsChanged: 'capture:recordings-changed',
  onWaking: 'capture:waking',
} as const satisfies Record<Listener, string>;

/** What a request over the bridge comes back with; a failure is thrown again in the page. */
export type BridgeReply = { value: unknown } | { failed: string };
