/**
 * This device's own capture: the desktop's capture process, a tablet's native capture, or the
 * browser itself. An operation that one of them lacks is undefined. A refusal is a failure with a
 * text.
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

/** Calls as the screens make them: with the call's arguments, and settled once it is accepted. */
type Taken<Name extends CallName> = { [Each in Name]: (...given: Given<Each>) => Promise<void> };

/** Calls that not every capture has. */
type NotInEveryCapture =
  | 'carryOnAfterTheQuestion'
  | 'stillGoingOn'
  | 'startTheCaptureAgain'
  | 'stopNotWanted'
  | 'stopFinished'
  | 'tellTheBattery';

/** Calls with an answer or with arguments that differ from the protocol's. */
type WithTheirOwnTypes =
  | 'prepare'
  | 'stop'
  | 'status'
  | 'checkTheNetwork'
  | 'sendATest'
  | 'recordings'
  | 'importRecording'
  | 'logToSupport';

export type DeviceCapture = DeviceCaptureFacts &
  Taken<Exclude<CallName, NotInEveryCapture | WithTheirOwnTypes>> &
  Partial<Taken<NotInEveryCapture>> & {
    prepare(broadcast: BroadcastToPrepare & Partial<CaptureFormat>): Promise<void>;
    stop(leaveOutTheUnconfirmed?: boolean, askedFrom?: StopAskedFrom): Promise<void>;
    status(): Promise<DeviceCaptureStatus>;
    /** The last status and its age, measured with the monotonic clock. */
    statusAndAge?(): Promise<{ status: DeviceCaptureStatus; ageMilliseconds: number }>;
    onStatus(listener: (status: DeviceCaptureStatus) => void): Promise<StopListening>;
    onLevel(listener: (level: DeviceCaptureLevel) => void): Promise<StopListening>;
    /**
     * Somebody asked for a Stop outside the page: on a notification, in the tray or by quitting.
     */
    onStopAsked(listener: () => void): Promise<StopListening>;
    onRecordingsChanged(listener: () => void): Promise<StopListening>;
    onWaking?(listener: () => void): Promise<StopListening>;

    checkTheNetwork(what: NetworkCheckRequest): Promise<NetworkCheckResult[]>;
    sendATest(): Promise<void>;
    recordings(): Promise<Recording[]>;
    importRecording(council: string): Promise<Imported>;
    logToSupport(): Promise<LogToSupport>;

    /**
     * Only the browser's own capture has this and what follows, as it speaks to the relay for the
     * signed-in person.
     */
    useSession?(token: string): void;
    rejoin?(token: string, council: string): Promise<void>;
    /**
     * True when an earlier page left a broadcast, which `rejoin` takes up once somebody is signed
     * in.
     */
    hasOneToRejoin?(): boolean;
    letAReloadThrough?(): void;
    /** Whether the relay has all sound up to the last Stop. Null while that isn't known. */
    stopKeptByTheRelay?(): boolean | null;
    relayCopyStopped?(): boolean;
    /** How many seconds of the last broadcast never reached the relay. */
    lostSeconds?(): number;
  };

/** What this capture can do. A fact that is left out is false, except for `testsTheNetwork`. */
export type DeviceCaptureFacts = {
  /** If it does, a silence means that the capture isn't answering. */
  readonly sendsAStatusEverySecond?: boolean;
  /** True when it is left out. */
  readonly testsTheNetwork?: boolean;
  /** True when a refusal's text is a finished sentence for the officer. */
  readonly refusalsAreForTheOfficer?: boolean;
  /** True when a Stop from outside the page can come while the capture is only prepared. */
  readonly asksToStopBeforeStart?: boolean;
  readonly sendsATest?: boolean;
  readonly sendsOnlyWhileOpen?: boolean;
  /**
   * True when the relay has the name and password for publishing, so that the page needn't read
   * them.
   */
  readonly relayHoldsTheCredential?: boolean;
};

/** Of these, only a browser has the last four. */
export type DeviceCaptureStatus = Omit<CaptureStatus, 'inputs' | 'ended'> & {
  inputs: (OfferedInput & { maxChannels?: number })[];
  ended: BroadcastEnded | 'noLongerLive' | 'noMicrophone' | 'notAllowed' | null;
  sleptAt?: number;
  soundNotTaken?: boolean;
  soundTakenNothingArriving?: boolean;
  /**
   * How much sound is still to be sent after the officer's Stop. The broadcast is over only once
   * the relay has it and knows of the Stop.
   */
  toSendAfterTheStopSeconds?: number;
};

/** A tablet adds the values of the last moments. */
export type DeviceCaptureLevel = CaptureLevel & { peaks?: number[]; averages?: number[] };

/** In bits a second, in the order in which they are offered. */
export const CAPTURE_BIT_RATES = [65_536, 131_072, 196_608] as const;
export type CaptureFormat = { channels: 1 | 2; bitRate: (typeof CAPTURE_BIT_RATES)[number] };
export const DEFAULT_CAPTURE_FORMAT: CaptureFormat = { channels: 1, bitRate: 65_536 };

/** How long a test broadcast sends. */
export const TEST_SECONDS = 30;

/**
 * Stops as the officer has answered. Where something recorded is unconfirmed, each Stop is an answer
 * about that, which the capture doesn't see in a Stop while it asks a question of its own.
 */
export function stopAsAnswered(
  capture: Pick<DeviceCapture, 'stop' | 'stillGoingOn'>,
  { answerWanted, unconfirmedSince }: DeviceCaptureStatus,
  leaveOutTheUnconfirmed: boolean,
  askedFrom: StopAskedFrom,
): Promise<void> {
  if (answerWanted !== null && unconfirmedSince > 0 && !leaveOutTheUnconfirmed) {
    // The Stop doesn't wait for this.
    capture.stillGoingOn?.(true).catch(() => {});
  }
  return capture.stop(leaveOutTheUnconfirmed, askedFrom);
}

/** True when a broadcast has just ended, and what was said about its end too. */
export function captureJustWentIdle(
  earlier: DeviceCaptureStatus,
  later: DeviceCaptureStatus,
): boolean {
  const wasBusy = earlier.phase !== 'idle' || earlier.ended !== null;
  return wasBusy && later.phase === 'idle' && later.ended === null;
}

/** Which sound formats can be offered for the chosen input. */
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
