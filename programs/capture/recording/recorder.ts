/**
 * Keeps the room's sound of one broadcast on the computer, in numbered part files. A part is one
 * unbroken stretch of the room's frames, each behind its ADTS header: whatever breaks the stretch
 * begins the next part.
 */
import { join } from 'node:path';
import { messageOf } from '../../shared/errors.ts';
import { ADTS_HEADER_BYTES, adtsHeaderFor } from '../../shared/sound/adts.ts';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import { startSecondTicks, type SecondTicks } from '../sound/ticks.ts';
import { createTroubles, type TroublesListener } from '../sound/troubles.ts';
import {
  createPartFile,
  realFileSystem,
  type PartFile,
  type RecorderFileSystem,
} from './partFile.ts';
import { markThatSoundIsMissing } from '../../recordings/markers.ts';
import { partName } from '../../recordings/recordingNotes.ts';
import { moveStraysAside } from './strayParts.ts';

export type RecorderTrouble = 'recordingCannotBeWritten' | 'recorderFallingBehind';

export type Recorder = {
  /** Never waits for the disk. Only the room's frames are recorded. */
  frame(frame: SoundFrame, sentToWowza?: boolean): void;
  /** The next room frame begins a new part. */
  endThePart(): void;
  /** Done once every part's file is closed. */
  stop(): Promise<void>;
  counts(): RecorderCounts;
};

export type PartCounts = {
  fileName: string;
  /** Frames handed to the part, less those that it lost as it failed. */
  frames: number;
  /** Bytes handed to the part, headers included. */
  bytes: number;
  failed: boolean;
};

export type RecorderCounts = {
  parts: PartCounts[];
  /** Room frames that came while no part could be written, or that a part lost as it failed. */
  framesNotRecorded: number;
  bytesWaiting: number;
};

export type RecorderListener = TroublesListener<RecorderTrouble> & {
  log(line: string): void;
  /** Told before the part's file is known to open. */
  partBegun?: (fileName: string, frameNumber: number) => void;
  /** Once for each part, at its first room frame that went to Wowza live. */
  partSentToWowza?: (fileName: string) => void;
};

export type RecorderOptions = {
  /** Left out, the recorder makes its own. */
  ticks?: SecondTicks | undefined;
  /** Given for a folder that may hold parts already; left out, the folder is taken as clear. */
  firstPartNumber?: number | undefined;
  fileSystem?: Partial<RecorderFileSystem> | undefined;
  clockMilliseconds?: (() => number) | undefined;
};

/** Some two minutes of sound. */
export const RECORDER_BYTES_THAT_MAY_WAIT = 1_048_576;
/** A power cut can take this much sound at most. The notes are written at least as often. */
export const TICKS_BETWEEN_SYNCS = 5;

type Part = { counts: PartCounts; sentToWowza: boolean; file: PartFile };
type FrameHeld = { frame: SoundFrame; sentToWowza: boolean };

export function createRecorder(
  folder: string,
  listener: RecorderListener,
  options: RecorderOptions = {},
): Recorder {
  const { firstPartNumber = 1, clockMilliseconds = Date.now } = options;
  if (!Number.isInteger(firstPartNumber) || firstPartNumber < 1) {
    throw new Error(
      `a recorder's first part must be numbered from 1 up, not ${String(firstPartNumber)}`,
    );
  }
  const fileSystem = { ...realFileSystem, ...options.fileSystem };
  const ticks = options.ticks ?? startSecondTicks();
  const troubles = createTroubles(listener);

  const parts: Part[] = [];
  let openPart: Part | null = null;
  let lastFrame: SoundFrame | null = null;
  let framesNotRecorded = 0;
  /**
   * After a failure the next part waits: a full disk would else collect an empty part file for
   * every frame.
   */
  let waitingToTryAgain = false;
  /**
   * Whether Wowza got sound live that no part holds. A file marks it, as a full disk may refuse the
   * notes.
   */
  let missingSound: 'none' | 'notYetMarked' | 'marked' = 'none';
  let marking: Promise<void> | null = null;
  let ticksSinceTheSync = 0;
  let stopping: Promise<void> | null = null;

  let folderState: 'ready' | 'lookingForStrays' | 'straysInTheWay' = 'ready';
  let look: Promise<void> = Promise.resolve();
  /** What came while the folder was looked through: frames, and null where a part was ended. */
  let held: (FrameHeld | null)[] = [];
  let heldBytes = 0;
  const saidToBeInTheWay = new Set<string>();

  async function lookInTheFolder(): Promise<void> {
    folderState = 'lookingForStrays';
    const isClear = await moveStraysAside(folder, firstPartNumber, fileSystem, clockMilliseconds, {
      log: (line) => listener.log(line),
      inTheWay(what, line) {
        if (!saidToBeInTheWay.has(what)) listener.log(line);
        saidToBeInTheWay.add(what);
      },
    });
    folderState = isClear ? 'ready' : 'straysInTheWay';
    if (!isClear) troubles.begin('recordingCannotBeWritten');
    const items = held;
    held = [];
    heldBytes = 0;
    for (const item of items) {
      if (item === null) endThePart();
      else take(item.frame, item.sentToWowza);
    }
  }

  function take(frame: SoundFrame, sentToWowza: boolean): void {
    const before = lastFrame;
    lastFrame = frame;
    if (frame.from !== 'room') return;
    if (waitingToTryAgain || folderState === 'straysInTheWay') {
      soundIsLost(1, sentToWowza);
      return;
    }
    const part =
      openPart !== null && followsStraightOn(before, frame) ? openPart : beginPart(frame.number);
    const bytes = Buffer.concat([adtsHeaderFor(frame.sound.length), frame.sound]);
    part.counts.frames += 1;
    part.counts.bytes += bytes.length;
    part.file.write(bytes);
    if (sentToWowza && !part.sentToWowza) {
      part.sentToWowza = true;
      listener.partSentToWowza?.(part.counts.fileName);
    }
    judgeTheBytesWaiting();
  }

  function beginPart(frameNumber: number): Part {
    openPart?.file.end();
    const fileName = partName(firstPartNumber + parts.length);
    listener.log(`recording to ${fileName}`);
    const file = createPartFile(join(folder, fileName), fileSystem, {
      opened: () => listener.log(`${fileName} is open`),
      written() {
        troubles.end('recordingCannotBeWritten');
        if (bytesWaiting() <= RECORDER_BYTES_THAT_MAY_WAIT) troubles.end('recorderFallingBehind');
      },
      notSynced: (error) =>
        listener.log(`${fileName} could not be put on the disk: ${messageOf(error)}`),
      failed: (error, framesLost) => partFailed(part, error, framesLost),
    });
    const part: Part = {
      counts: { fileName, frames: 0, bytes: 0, failed: false },
      sentToWowza: false,
      file,
    };
    parts.push(part);
    openPart = part;
    listener.partBegun?.(fileName, frameNumber);
    return part;
  }

  function partFailed(part: Part, error: unknown, framesLost: number): void {
    part.counts.failed = true;
    // The officer is told by this count how much is recorded.
    part.counts.frames -= framesLost;
    soundIsLost(framesLost, part.sentToWowza);
    listener.log(`${part.counts.fileName} could not be written: ${messageOf(error)}`);
    troubles.begin('recordingCannotBeWritten');
    if (part !== openPart) return;
    openPart = null;
    waitingToTryAgain = true;
  }

  function soundIsLost(frames: number, wentToWowza: boolean): void {
    framesNotRecorded += frames;
    if (!wentToWowza || missingSound !== 'none') return;
    missingSound = 'notYetMarked';
    void markTheMissingSound();
  }

  /** One at a time: a disk that hangs would otherwise take every thread that file work has. */
  async function markTheMissingSound(): Promise<void> {
    if (missingSound === 'notYetMarked') {
      marking ??= markItOnce().finally(() => (marking = null));
    }
    await marking;
  }

  async function markItOnce(): Promise<void> {
    try {
      await markThatSoundIsMissing(folder);
      missingSound = 'marked';
    } catch (error) {
      listener.log(`the recording could not be marked as lacking sound: ${messageOf(error)}`);
    }
  }

  function endThePart(): void {
    if (openPart === null) return;
    openPart.file.end();
    listener.log(`${openPart.counts.fileName} is ended: the next room frame begins a new part`);
    openPart = null;
  }

  function bytesWaiting(): number {
    return parts.reduce((bytes, part) => bytes + part.file.bytesWaiting(), heldBytes);
  }

  function judgeTheBytesWaiting(): void {
    if (bytesWaiting() > RECORDER_BYTES_THAT_MAY_WAIT) troubles.begin('recorderFallingBehind');
    else troubles.end('recorderFallingBehind');
  }

  function tick(): void {
    if (stopping !== null) return;
    ticksSinceTheSync += 1;
    if (ticksSinceTheSync < TICKS_BETWEEN_SYNCS) return;
    ticksSinceTheSync = 0;
    waitingToTryAgain = false;
    void markTheMissingSound();
    if (folderState === 'straysInTheWay') look = lookInTheFolder();
    openPart?.file.sync();
  }

  async function closeEveryPart(): Promise<void> {
    if (options.ticks === undefined) ticks.stop();
    await look;
    openPart?.file.end();
    await Promise.all(parts.map((part) => part.file.closed));
    await markTheMissingSound();
    listener.log(`the recorder stopped: ${JSON.stringify(counts())}`);
  }

  function counts(): RecorderCounts {
    return {
      parts: parts.map((part) => ({ ...part.counts })),
      framesNotRecorded,
      bytesWaiting: bytesWaiting(),
    };
  }

  if (options.firstPartNumber !== undefined) look = lookInTheFolder();
  ticks.onTick(tick);
  return {
    frame(frame, sentToWowza = false) {
      if (stopping !== null) return;
      if (folderState !== 'lookingForStrays') {
        take(frame, sentToWowza);
        return;
      }
      held.push({ frame, sentToWowza });
      if (frame.from === 'room') heldBytes += ADTS_HEADER_BYTES + frame.sound.length;
      judgeTheBytesWaiting();
    },
    endThePart() {
      if (folderState === 'lookingForStrays') held.push(null);
      else endThePart();
    },
    stop: () => (stopping ??= closeEveryPart()),
    counts,
  };
}

function followsStraightOn(before: SoundFrame | null, frame: SoundFrame): boolean {
  return before?.from === 'room' && frame.number === before.number + 1;
}
