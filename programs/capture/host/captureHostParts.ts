/** What the capture host is given and what it offers: the calls of the screens, and the computer. */
import type { PowerEventsAfter } from '../../shared/files/powerEventsFile.ts';
import type {
  CaptureAnswer,
  CaptureLevel,
  CaptureStatus,
  ComputerCondition,
  NetworkCheckRequest,
  NetworkCheckResult,
  PowerEvent,
} from '../../../protocol/captureProtocol.ts';
import type { CaptureCallName, Given } from '../../../protocol/calls.ts';
import type { BroadcastCoreParts } from '../core/broadcastCoreParts.ts';
import type { Programs } from '../sound/programs.ts';
import type { SoundInput } from '../inputs/soundInputs.ts';
import type { VorbelsWatch, VorbelsWatchListener } from '../onAir/vorbelsWatch.ts';
import type { NotesFileSystem } from '../recording/notesWriter.ts';
import type { NotesClocks } from '../../recordings/recordingNotes.ts';
import type { SoundSource } from '../sound/soundSource.ts';

export type CaptureHostParts = Pick<
  BroadcastCoreParts,
  | 'runFolder'
  | 'ticks'
  | 'makePublisher'
  | 'log'
  | 'monotonicMilliseconds'
  | 'memoryInUseBytes'
  | 'after'
  | 'recordingFileSystem'
> & {
  /** "win32" turns on the rule that Windows can keep the microphone. */
  readonly platform: string;
  chooseTheSource(): Promise<SourceChoice>;
  listTheInputs(): Promise<InputsListed>;
  /** The free bytes on the run folder's disk. */
  freeBytes(): Promise<number>;
  condition(): ComputerCondition;
  /** The reader's own lines go to the second argument. Throws when there is no ffmpeg. */
  programsFor(source: SoundSource | null, readerLog: (line: string) => void): Programs;
  watchVorbels(
    vorbelsAddress: string,
    council: string,
    listener: VorbelsWatchListener,
  ): VorbelsWatch;
  tell(status: CaptureStatus): void;
  tellLevel(level: CaptureLevel): void;
  /** The calendar clock: milliseconds since 1970. */
  wallClockMilliseconds(): number;
  readonly notesClocks: NotesClocks;
  lastWokeAtClock(): Promise<LastWoke>;
  /** The lines of the power-events file that are numbered above the one given. */
  powerEventsAfter(takenIn: number): Promise<PowerEventsAfter>;
  readonly powerEventsTakenInAtTheStart: number;
  /** Asked before a recording is carried on, so that two capture processes never write it. */
  writerMayStillBeRunning(processIds: readonly string[], recording: string): boolean;
  /** Notes in running.json which recording this process holds. */
  noteTheRecording(recording: string | null): void;
  showTheWindow(): void;
  /** Null when the adjournment sound could not be read. */
  readonly adjournmentSamples: Uint8Array | null;
  checkTheNetwork(what: NetworkCheckRequest): Promise<NetworkCheckResult[]>;
  readonly notesFileSystem?: NotesFileSystem;
};

/** `why` is empty when there are inputs. */
export type InputsListed = { inputs: readonly SoundInput[] | null; why: string };

/** What there is to read: nothing, with the sentence for the officer; the tone; or inputs. */
export type SourceChoice =
  | { readonly refusal: string }
  | { readonly source: SoundSource }
  | {
      /** The name that the environment setting puts in place of the choice kept. */
      readonly setting: string | null;
      readonly whyTheSettingCannotChoose: string | null;
    };

/** When the computer last woke, by the calendar clock; 0 when it has not woken since it started. */
export type LastWoke = number | 'cannotTell';

/** A call that is turned away is answered at once. */
export type Answered = CaptureAnswer | Promise<CaptureAnswer>;

/** The table in `operations.ts` says in which phase each of them acts. */
export type CaptureHost = {
  [Name in CaptureCallName]: (
    ...given: Given<Name>
  ) => Name extends AnsweredLater ? Answered : CaptureAnswer;
} & {
  status(): CaptureStatus;
  /** Called when the question whether the meeting is still going on has waited twelve hours. */
  letTheRecordingGo(): CaptureAnswer;
  power(event: PowerEvent, atClock: number, number: number): void;
  /** Done once nothing runs any more. A meeting can be carried on after it. */
  stopEverything(why: string): Promise<void>;
};

type AnsweredLater =
  | 'prepare'
  | 'resume'
  | 'connect'
  | 'carryOnAfterTheQuestion'
  | 'checkTheNetwork'
  | 'recordOnly'
  | 'sendATest';
