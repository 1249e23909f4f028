/**
 * The bridge: everything that a window's page can ask of the computer. Each operation is one
 * request over a channel of its own, and each listener one push from the main process; both sides
 * take the channels' names from here.
 */
import type { CallName, CaptureCallName, Given } from './calls.ts';
import type { CaptureAnswer, CaptureLevel, CaptureStatus } from './captureProtocol.ts';
import type { ImportRefused, LogToSupport, Recording } from './finishProtocol.ts';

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

export type DesktopCapture = {
  [Name in CallName]: (...given: Given<Name>) => Promise<AnswerTo<Name>>;
} & {
  onStatus(listener: (status: CaptureStatus) => void): StopListening;
  onLevel(listener: (level: CaptureLevel) => void): StopListening;
  onStopAsked(listener: () => void): StopListening;
  onRecordingsChanged(listener: () => void): StopListening;
  onWaking(listener: () => void): StopListening;
};

export type AnswerTo<Name extends CallName> = Name extends keyof AnswersOfTheirOwn
  ? AnswersOfTheirOwn[Name]
  : Name extends CaptureCallName
    ? CaptureAnswer
    : PlainAnswer;

type AnswersOfTheirOwn = {
  status: StatusAsKept;
  stopNotWanted: void;
  stopFinished: void;
  tellTheBattery: void;
  recordings: RecordingsAnswer;
  importRecording: ImportAnswer;
  logToSupport: LogToSupportAnswer;
};

/** What the window's page is told about this computer. */
export type DesktopFacts = {
  platform: DesktopPlatform | null;
  device: string;
  vorbelsUrl: string;
  /** True when the application runs as a Windows Store package. */
  storePackage: boolean;
};
export type DesktopPlatform = 'mac' | 'windows';

/** The beginning of the window's extra argument, in which the facts follow. */
export const BRIDGE_ARGUMENT = '--ondraval-desktop=';

export type StopListening = () => void;

/** `returned` is the query with which Microsoft sent the browser back, with its "?". */
export type MicrosoftOutcome =
  | { kind: 'returned'; returned: string }
  | { kind: 'timedOut' }
  | { kind: 'givenUp' };
export type MicrosoftTokenAnswer = { status: number; body: string };

/** The message is a finished sentence for the officer. */
export type Refusal = { ok: false; message: string };
export type PlainAnswer = { ok: true } | Refusal;
export type RecordingsAnswer = { ok: true; recordings: Recording[] } | Refusal;
/** `recording` and `refused` are both null when no file was chosen. */
export type ImportAnswer =
  | { ok: true; recording: string | null; refused: ImportRefused | null }
  | Refusal;
export type LogToSupportAnswer = ({ ok: true } & LogToSupport) | Refusal;
/**
 * The age is the time since the status came, which a change of the calendar clock does not move.
 */
export type StatusAsKept = { status: CaptureStatus; ageMilliseconds: number };

export function channelOf(call: CallName): string {
  return `capture:${call}`;
}

/**
 * A page asks this when it begins to listen for a Stop: one that came while it was loading is told
 * again.
 */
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
} as const;

/** The answer to a request over the bridge. A failure is thrown again in the page. */
export type BridgeReply = { value: unknown } | { failed: string };
