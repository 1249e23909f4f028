/**
 * The broadcast core as its user, the capture host, knows it: one broadcast at a time, from prepare
 * to its end. `createBroadcastCore` makes it.
 */
import type {
  PublishAddress,
  PublishCredential,
  TestBroadcast,
} from '../../../protocol/captureProtocol.ts';
import type { Timers } from '../../../tools/timers.ts';
import type { RecorderFileSystem } from '../recording/partFile.ts';
import type { RecorderCounts } from '../recording/recorder.ts';
import type { ReaderFailure } from '../sound/reading/readerSupervisor.ts';
import type { RoomReplacement, SoundPathCounts } from '../sound/soundPath.ts';
import type { SoundSource } from '../sound/soundSource.ts';
import type { SecondTicks } from '../sound/ticks.ts';
import type { Programs } from '../sound/programs.ts';
import type { MakePublisher } from '../sending/publisherThread.ts';
import type { LinkCounts, LinkState } from '../sending/wowzaLink.ts';

export type CorePhase = 'idle' | 'prepared' | 'live' | 'stopping';

export type BroadcastCoreSettings = {
  /** What is read first; null reads nothing. */
  readonly source: SoundSource | null;
  /** Null for a meeting carried on and for the room alone: nothing is sent until `connectTo`. */
  readonly address: PublishAddress | null;
  readonly credential: PublishCredential | null;
  /** 0 asks Wowza for no acknowledgements. */
  readonly acknowledgementWindowBytes: number;
  readonly firstFrameMilliseconds: number;
  /** Seconds of the input's raw samples kept in a file, for development. */
  readonly keepSamplesSeconds: number;
  /** Given only when the recording's folder is there already; else it is asked for at go live. */
  readonly recordingFolder?: string;
  readonly firstPartNumber?: number;
};

/** In decibels below full scale; null for silence. */
export type CoreLevel = { readonly peak: number | null; readonly average: number | null };

export type BroadcastCoreParts = {
  readonly runFolder: string;
  readonly ticks: SecondTicks;
  /** Called once at each prepare. If it throws, the broadcast is not prepared. */
  readonly programsFor: (source: SoundSource | null) => Programs;
  readonly makePublisher: MakePublisher;
  readonly log: (line: string) => void;
  /** Called from inside the operations too: `prepare` tells its status before it returns. */
  readonly tell: (status: BroadcastCoreStatus) => void;
  readonly tellLevel: (level: CoreLevel) => void;
  readonly monotonicMilliseconds: () => number;
  readonly memoryInUseBytes: () => number;
  readonly after: Timers['after'];
  /**
   * Names the folder of the recording, once, as the meeting goes live. Without it the core runs by
   * itself, and numbers folders of its own in the run folder.
   */
  readonly recordingFolderAtGoLive?: (() => string) | undefined;
  readonly partBegun?: (fileName: string, frameNumber: number) => void;
  /** A frame of that part went to Wowza live, for the first time. */
  readonly partSentToWowza?: (fileName: string) => void;
  /** When given, a reader that failed is started again only by a new `readFrom`. */
  readonly readerFailed?: (failure: ReaderFailure) => void;
  readonly retryWaitIsOver?: () => void;
  readonly recordingFileSystem?: Partial<RecorderFileSystem>;
  readonly adjournmentSamples?: Uint8Array | null;
};

export type BroadcastCoreStatus = {
  phase: CorePhase;
  link: LinkState;
  /** The reason told with the link's last change. */
  linkWhy: string;
  /** Since the link was last opened. */
  wowzaHasAccepted: boolean;
  secondsUnderWay: number;
  secondsLive: number;
  /** In the order in which they began. */
  troubles: string[];
  sound: SoundPathCounts | null;
  recording: RecorderCounts | null;
  sending: LinkCounts | null;
  recordingFolder: string | null;
  /** Set only in the last status of a broadcast that Wowza refused before its start. */
  ended: 'refused' | null;
  /** True only in the last status of a stop. */
  wowzaAnsweredTheStop: boolean;
  test: TestBroadcast | null;
};

export const NOT_BROADCASTING: BroadcastCoreStatus = {
  phase: 'idle',
  link: 'closed',
  linkWhy: '',
  wowzaHasAccepted: false,
  secondsUnderWay: 0,
  secondsLive: 0,
  troubles: [],
  sound: null,
  recording: null,
  sending: null,
  recordingFolder: null,
  ended: null,
  wowzaAnsweredTheStop: false,
  test: null,
};

/** An operation asked for in a phase where it does not act writes one log line and does nothing. */
export type BroadcastCore = {
  /** The phase says whether it was done. */
  prepare(settings: BroadcastCoreSettings): void;
  /** The phase says whether it was done: only a broadcast that Wowza has accepted goes live. */
  goLive(): void;
  /** Done once the broadcast is idle. */
  stop(): Promise<void>;
  status(): BroadcastCoreStatus;
  connectAgain(why: string): void;
  endThePart(): void;
  readFrom(source: SoundSource | null, asASwitch?: boolean): void;
  /**
   * Records a meeting that is carried on, without waiting for Wowza to accept it; or the room again
   * after `stopRecordingTheRoom`.
   */
  recordTheRoom(): boolean;
  stopRecordingTheRoom(): void;
  replaceTheRoom(replacement: RoomReplacement): void;
  /** Done once the link is closed; only `connectTo` opens it again. */
  stopSending(): Promise<void>;
  connectTo(address: PublishAddress, credential: PublishCredential | null): Promise<boolean>;
  sendATest(address: PublishAddress, seconds: number): Promise<boolean>;
  endTheTest(): void;
  /** True until the meeting's own address is connected again. */
  sendsToATest(): boolean;
};
