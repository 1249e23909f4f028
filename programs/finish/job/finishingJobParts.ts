/** What one run of the finishing job is given, and what it can be told while it goes. */
import type { FinishWithAddresses } from '../../../protocol/finishProtocol.ts';
import type { JoinParts, JoinTold } from '../joining/joinedRecording.ts';
import type { RunResult } from '../rules/finishQueue.ts';
import type {
  JoinsWantingDiskSpace,
  RecordingsBeingSent,
  RememberedSinceTheAppStarted,
} from '../rules/sinceTheAppStarted.ts';
import type { TusWire } from '../sending/uploadWire.ts';
import type { FinishingVorbelsClient } from '../vorbels/finishingVorbels.ts';

export type FinishingJobParts = {
  readonly runFolder: string;
  /** Where vorbels and ve-zevoda are. Null until the screens have said. */
  readonly addresses: FinishWithAddresses | null;
  readonly vorbelsAt: (address: string) => FinishingVorbelsClient;
  /** Makes the client of ve-zevoda for one run. */
  readonly newWire: () => TusWire;
  /** The session token as it is now. */
  readonly token: () => string | null;
  /** The line is the meeting's: the capture broadcasts, or is about to. */
  readonly broadcasting: () => boolean;
  readonly captureHasNotSaid: () => boolean;
  /** The recordings that a capture holds now. */
  readonly untouchable: () => Promise<readonly string[]>;
  /** The calendar clock. */
  readonly clock: () => number;
  readonly joinParts: JoinParts;
  /** Who is told of the join of a recording. */
  readonly joinTold: (id: string) => JoinTold;
  readonly remembered: RememberedSinceTheAppStarted;
  readonly wantingDiskSpace: JoinsWantingDiskSpace;
  readonly sendingNow: RecordingsBeingSent;
  /**
   * The recordings at which a run has met silence, the last one last. Later runs take them in that
   * order after all others, so that a recording that always meets silence can't keep the others
   * waiting for good.
   */
  readonly metSilence: Set<string>;
  /** When each broadcast was first seen to be over, by its council and its start at vorbels. */
  readonly seenOverAtClock: Map<string, number>;
  readonly log: (line: string) => void;
  readonly sendingChanged: (onlyTheBytesSent: boolean) => void;
  /** Told that a recording's last bytes wait for Wowza's recording, and until when at most. */
  readonly lastBytesWait: (untilClock: number) => void;
  /** The recordings that an import is being copied into. */
  readonly importsInProgress: () => ReadonlySet<string>;
  /** Sends the log that support is to get. True when a run has to come back for it. */
  readonly sendTheLogOwed: (
    vorbels: FinishingVorbelsClient,
    wire: TusWire,
    stopping: () => boolean,
  ) => Promise<boolean>;
};

/** Made for one run, and dropped after it. */
export type FinishingRun = {
  run(): Promise<RunResult>;
  /**
   * True when nothing that is due was left for a later run. False also after a run that did not get
   * to every recording.
   */
  leftNothingDueToComeBackTo(): boolean;
  /**
   * Sends nothing more to ve-zevoda in this run, which otherwise goes on. If the capture
   * broadcasts, vorbels is asked nothing more either.
   */
  cutTheSend(): void;
  /** Cuts the send and ends the run at its next step. */
  stopNow(): void;
};
