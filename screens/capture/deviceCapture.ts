/**
 * This device's own capture, whatever does the work behind it: the desktop's capture process, a
 * tablet's native capture, or the browser itself. An operation that a back end lacks is undefined;
 * a refusal is a failure with a text.
 */
import type { StopListening } from '../../protocol/bridge.ts';
import type { CallName, Given } from '../../protocol/calls.ts';
import type {
  BroadcastEnded,
  BroadcastToPrepare,
  CaptureLevel,
  CaptureStatus,
  NetworkCheckRequest,
  NetworkCheckResult,
  OfferedInput,
  StopAskedFrom,
} from '../../protocol/captureProtocol.ts';
import type { Imported, LogToSupport, Recording } from '../../protocol/finishProtocol.ts';

/** As one calls it here: what it asks, and done once it is taken. */
type Taken<Name extends CallName> = { [Each in Name]: (...given: Given<Each>) => Promise<void> };

/** The calls that not every back end has. */
type Lacking =
  | 'carryOnAfterTheQuestion'
  | 'startTheCaptureAgain'
  | 'stopNotWanted'
  | 'stopFinished'
  | 'tellTheBattery';

/** The calls with an answer, or with arguments, of their own. */
type OfTheirOwn =
  | 'prepare'
  | 'stop'
  | 'status'
  | 'checkTheNetwork'
  | 'recordings'
  | 'importRecording'
  | 'logToSupport';

export type DeviceCapture = DeviceCaptureFacts &
  Taken<Exclude<CallName, Lacking | OfTheirOwn>> &
  Partial<Taken<Lacking>> & {
    prepare(broadcast: BroadcastToPrepare & Partial<CaptureFormat>): Promise<void>;
    stop(leaveOutTheUnconfirmed?: boolean, askedFrom?: StopAskedFrom): Promise<void>;
    status(): Promise<DeviceCaptureStatus>;
    /** With its age by the monotonic clock. */
    statusAndAge?(): Promise<{ status: DeviceCaptureStatus; ageMilliseconds: number }>;
    onStatus(listener: (status: DeviceCaptureStatus) => void): Promise<StopListening>;
    onLevel(listener: (level: DeviceCaptureLevel) => void): Promise<StopListening>;
    /** A Stop asked outside the page: by a notification, the tray or a quit. */
    onStopAsked(listener: () => void): Promise<StopListening>;
    onRecordingsChanged(listener: () => void): Promise<StopListening>;
    onWaking?(listener: () => void): Promise<StopListening>;

    checkTheNetwork(what: NetworkCheckRequest): Promise<NetworkCheckResult[]>;
    recordings(): Promise<Recording[]>;
    importRecording(council: string): Promise<Imported>;
    logToSupport(): Promise<LogToSupport>;

    /** The browser's own capture alone, which speaks to the relay as the person signed in. */
    useSession?(token: string): void;
    rejoin?(token: string, council: string): Promise<void>;
    /** The page before left a broadcast, which `rejoin` takes up once somebody is signed in. */
    hasOneToRejoin?(): boolean;
    letAReloadThrough?(): void;
    /** Null while nothing is known of it. */
    stopKeptByTheRelay?(): boolean | null;
    relayCopyStopped?(): boolean;
    /** Of the last broadcast's sound, what never reached the relay. */
    lostSeconds?(): number;
    /** When the last Stop was pressed, if that is long ago: the meeting may have begun anew from elsewhere. */
    lateStopPressedAt?(): number | null;
  };

/** One that is left out is false, except `testsTheNetwork`. */
export type DeviceCaptureFacts = {
  /** So a silence means that the capture isn't answering. */
  readonly sendsAStatusEverySecond?: boolean;
  /** True unless it is false. */
  readonly testsTheNetwork?: boolean;
  /** A refusal's text is a finished sentence, and may be shown as it is. */
  readonly refusalsAreForTheOfficer?: boolean;
  /** A Stop from outside the page can come while the capture is only prepared. */
  readonly asksToStopBeforeStart?: boolean;
  readonly sendsATest?: boolean;
  readonly sendsOnlyWhileOpen?: boolean;
  /** The page reads no publish credential: the relay holds it. */
  readonly relayHoldsTheCredential?: boolean;
};

/** The last four are a browser's own. */
export type DeviceCaptureStatus = Omit<CaptureStatus, 'inputs' | 'ended'> & {
  inputs: (OfferedInput & { maxChannels?: number })[];
  ended: BroadcastEnded | 'noLongerLive' | 'noMicrophone' | 'notAllowed' | null;
  sleptAt?: number;
  soundNotTaken?: boolean;
  soundTakenNothingArriving?: boolean;
  /** The officer has stopped it, and it isn't over before the relay has this and knows of the stop. */
  toSendAfterTheStopSeconds?: number;
};

/** A tablet adds its recent values. */
export type DeviceCaptureLevel = CaptureLevel & { peaks?: number[]; averages?: number[] };

/** In bits a second, as they are offered. */
export const CAPTURE_BIT_RATES = [65_536, 131_072, 196_608] as const;
export type CaptureFormat = { channels: 1 | 2; bitRate: (typeof CAPTURE_BIT_RATES)[number] };
export const DEFAULT_CAPTURE_FORMAT: CaptureFormat = { channels: 1, bitRate: 65_536 };

const TEST_SECONDS = 30;

/** How long a test broadcast sends, whatever was asked for. */
export function wholeTestSeconds(asked: number): number {
  return Number.isFinite(asked) ? Math.round(asked) : TEST_SECONDS;
}

/** A broadcast or its farewell is just over. */
export function captureJustWentIdle(
  earlier: DeviceCaptureStatus,
  later: DeviceCaptureStatus,
): boolean {
  const wasBusy = earlier.phase !== 'idle' || earlier.ended !== null;
  return wasBusy && later.phase === 'idle' && later.ended === null;
}

/** Which sound formats the input that would be read allows. */
export function formatChoiceFor(status: DeviceCaptureStatus): 'any' | 'monoAt64Only' | 'notKnown' {
  const input = status.inputInUse || status.inputChosen;
  if (input === 0) return status.inputs.some(isStereo) ? 'notKnown' : 'monoAt64Only';
  return status.inputs.some((listed) => listed.id === input && isStereo(listed))
    ? 'any'
    : 'monoAt64Only';
}

function isStereo({ maxChannels = 1 }: { maxChannels?: number }): boolean {
  return maxChannels >= 2;
}
