/**
 * One broadcast's sound, from the moment the input delivers it to the moment it leaves as encoded
 * frames. Whatever happens to the input or the encoder, frames go on.
 */
import type { FrameOrigin, SoundFrame } from '../../shared/sound/soundFormat.ts';
import type { SoundLevel } from './meter.ts';
import type { ReaderFailure } from './reading/readerSupervisor.ts';
import type { SoundSource } from './soundSource.ts';
import type { SecondTicks } from './ticks.ts';
import type { TroublesListener } from './troubles.ts';

/** What stands in for the room once the gate is open; null gives the room as it is. */
export type RoomReplacement = 'silence' | 'adjournmentSound' | null;

/** A switch is a change of input whose gap is filled with zeros, as the room's, by the clock. */
export type SwitchEnding =
  | 'byTheNewReadersSamples'
  | 'byTheNewReaderGoingDown'
  | 'byAChangeThatIsNoSwitch'
  | 'byTheStop';

export type SoundPathListener = TroublesListener & {
  /** During the stop too, and never once the stop is over. */
  frame(frame: SoundFrame): void;
  level(level: SoundLevel): void;
  log(line: string): void;
  /** Told before the reader in use is ended. */
  switchBegins(): void;
  switchEnded(ending: SwitchEnding, samplesOfZeros: number): void;
  /**
   * Given together or not at all. With them a reader that failed is started again only when
   * `readFrom` asks for the same source once the retry wait is over; without them it is started
   * again on a schedule.
   */
  readerFailed?(failure: ReaderFailure): void;
  retryWaitIsOver?(): void;
};

export type SoundPathOptions = {
  ticks: SecondTicks;
  firstSource: SoundSource | null;
  monotonicMilliseconds(): number;
  adjournmentSamples: Uint8Array | null;
  /** A file for the reader's first samples, as they came. */
  keepSamplesIn: string | null;
  keepSamplesSeconds?: number;
};

/** Counts of samples but where the name says frames, bytes or restarts. */
export type SoundPathCounts = {
  samplesRead: number;
  samplesOfFiller: number;
  samplesOfSwitchZeros: number;
  samplesGivenToEncoders: number;
  samplesGivenAgain: number;
  samplesWaiting: number;
  samplesLetGo: number;
  samplesLostAtTheStop: number;
  bytesSkipped: number;
  framesOfAnotherFormat: number;
  encoderRestarts: number;
  framesOut: Record<FrameOrigin, number>;
  readerRestarts: number;
  readerRestartsForRunningAhead: number;
};

export type SoundPath = {
  /** Once only. */
  start(): void;
  openGate(): void;
  closeGate(): void;
  replaceTheRoom(replacement: RoomReplacement): void;
  readFrom(source: SoundSource | null, asASwitch?: boolean): void;
  /** Every call gives the same promise. */
  stop(): Promise<void>;
  /** At any time, after the stop too. */
  counts(): SoundPathCounts;
};
