/**
 * Joins a recording's parts into one MP4, copying every frame as it is. ffmpeg takes whole files
 * only, so the frames are first copied into one file by the plan and ffmpeg copies that into an MP4.
 * Parts are only ever read. What a join cut short leaves is removed by the next one.
 */
import { randomUUID } from 'node:crypto';
import { open, readdir, rename, rm, stat, type FileHandle } from 'node:fs/promises';
import { join } from 'node:path';
import { countThePart, readThePart } from '../../recordings/partContents.ts';
import { codeOf } from '../../shared/errors.ts';
import { freeBytesFor } from '../../shared/files/freeBytes.ts';
import { whenFree } from '../../shared/files/whenFree.ts';
import { describeExit, exitWithin, startProgram } from '../../shared/processes/runningProgram.ts';
import { ADTS_HEADER_BYTES, adtsHeaderFor, LONGEST_FRAME_BYTES } from '../../shared/sound/adts.ts';
import { SAMPLE_RATE } from '../../shared/sound/soundFormat.ts';
import {
  FfmpegCouldNotStart,
  FfmpegFailed,
  TooLittleDiskSpace,
  NoSound,
  NotTheComputersRate,
  PartChanged,
} from './joinFailures.ts';
import { planTheJoin, type JoinPlan, type WhatIsJoined } from './joinPlan.ts';

/** Holds every frame of the plan, each behind a header of its own. */
const BUILT_FILE_NAME = 'recording.aac.joining';
/** What ffmpeg has written, until the check has passed it. */
export const BEING_JOINED_FILE_NAME = 'recording.mp4.joining';

export type PlannedJoin = {
  readonly joined: WhatIsJoined;
  readonly plan: JoinPlan;
  /** The frame without its header. */
  readonly silentFrame: Uint8Array;
  /** The bytes of all frames of the joined file, without their headers. */
  readonly soundBytes: number;
  readonly bytesLeftUnread: number;
};

export type JoinOptions = {
  readonly log: (line: string) => void;
  readonly ffmpegMayTakeMilliseconds?: number;
  readonly freeBytes?: (folder: string) => Promise<number>;
};

const BYTES_GATHERED_BEFORE_A_WRITE = 262_144;
/**
 * ffmpeg joins twelve hours of sound in seconds: if it is still going after this time, it is stuck.
 */
const FFMPEG_MAY_TAKE_MILLISECONDS = 15 * 60 * 1000;
const THE_DISK_IS_FULL = /no space left on device/i;

/** In an MP4's index each frame has a length and at most a place of its own. */
const MP4_BYTES_BESIDE_EACH_FRAME = 8;
const MP4_HEADERS_BYTES = 65_536;

export async function planTheJoinOf(
  folder: string,
  joined: WhatIsJoined,
  silentFrame: Uint8Array,
): Promise<PlannedJoin> {
  if (joined.sampleRate !== SAMPLE_RATE) throw new NotTheComputersRate(joined.sampleRate);
  const framesInEachPart: number[] = [];
  let soundBytes = 0;
  let bytesLeftUnread = 0;
  for (const { file } of joined.parts) {
    const contents = await countThePart(folder, file);
    framesInEachPart.push(contents.frames);
    soundBytes += contents.soundBytes;
    bytesLeftUnread += contents.bytesLeftUnread;
  }
  if (framesInEachPart.every((frames) => frames === 0)) throw new NoSound();
  const plan = planTheJoin(joined, framesInEachPart);
  soundBytes += plan.silentFrames * silentFrame.length;
  return { joined, plan, silentFrame, soundBytes, bytesLeftUnread };
}

function builtFileBytes({ soundBytes, plan }: PlannedJoin): number {
  return soundBytes + ADTS_HEADER_BYTES * plan.frames;
}

function mp4BytesNeeded({ soundBytes, plan }: PlannedJoin): number {
  return soundBytes + MP4_BYTES_BESIDE_EACH_FRAME * plan.frames + MP4_HEADERS_BYTES;
}

/** Both files are on the disk while ffmpeg runs. */
function bytesNeededToJoin(planned: PlannedJoin): number {
  return builtFileBytes(planned) + mp4BytesNeeded(planned);
}

/** Gives the path of the joined file, which is not yet checked. */
export async function joinTheParts(
  ffmpegPath: string,
  folder: string,
  planned: PlannedJoin,
  options: JoinOptions,
): Promise<string> {
  // What a join cut short left takes up disk space that this one needs.
  await forgetAnEarlierJoin(folder);
  const freeBytes = await (options.freeBytes ?? freeBytesFor)(folder);
  const needed = bytesNeededToJoin(planned);
  if (freeBytes < needed) throw new TooLittleDiskSpace(freeBytes, needed);
  await buildTheJoinedFile(folder, planned, options);
  await copyIntoAnMp4(ffmpegPath, folder, planned, options);
  return join(folder, BEING_JOINED_FILE_NAME);
}

export async function forgetAnEarlierJoin(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    if (name.endsWith('.joining')) await rm(join(folder, name), { force: true });
  }
}

async function buildTheJoinedFile(
  folder: string,
  planned: PlannedJoin,
  options: JoinOptions,
): Promise<void> {
  const path = join(folder, BUILT_FILE_NAME);
  try {
    const file = await open(path, 'w');
    try {
      await writeEveryStep(file, folder, planned);
    } finally {
      await file.close();
    }
  } catch (error) {
    await rm(path, { force: true }).catch(() => {});
    if (codeOf(error) !== 'ENOSPC') throw error;
    throw new TooLittleDiskSpace(
      (await freeBytesIfKnown(folder, options)) ?? 0,
      bytesNeededToJoin(planned),
    );
  }
}

async function writeEveryStep(
  file: FileHandle,
  folder: string,
  { plan, silentFrame }: PlannedJoin,
): Promise<void> {
  const silence = Buffer.concat([adtsHeaderFor(silentFrame.length), silentFrame]);
  const framesInABatch = Math.max(Math.floor(BYTES_GATHERED_BEFORE_A_WRITE / silence.length), 1);
  const batch = Buffer.alloc(framesInABatch * silence.length, silence);
  for (const step of plan.steps) {
    if (step.kind === 'part') {
      await copyThePart(file, folder, step.part.file, step.frames);
      continue;
    }
    for (let left = step.frames; left > 0; left -= framesInABatch) {
      await writeAll(file, batch.subarray(0, left * silence.length));
    }
  }
}

async function copyThePart(
  file: FileHandle,
  folder: string,
  part: string,
  framesCounted: number,
): Promise<void> {
  const gathered = Buffer.alloc(BYTES_GATHERED_BEFORE_A_WRITE + LONGEST_FRAME_BYTES);
  let length = 0;
  const { frames } = await readThePart(folder, part, async (found) => {
    for (const frame of found) {
      gathered.set(adtsHeaderFor(frame.length), length);
      gathered.set(frame, length + ADTS_HEADER_BYTES);
      length += ADTS_HEADER_BYTES + frame.length;
      if (length < BYTES_GATHERED_BEFORE_A_WRITE) continue;
      await writeAll(file, gathered.subarray(0, length));
      length = 0;
    }
  });
  await writeAll(file, gathered.subarray(0, length));
  if (frames !== framesCounted) throw new PartChanged(part, framesCounted, frames);
}

async function writeAll(file: FileHandle, bytes: Uint8Array): Promise<void> {
  for (let left = bytes; left.length > 0;) {
    const { bytesWritten } = await file.write(left);
    if (bytesWritten === 0) throw new Error('the system wrote none of what it was given');
    left = left.subarray(bytesWritten);
  }
}

export function joinArguments(builtFile: string, mp4File: string): string[] {
  return [
    ...'-hide_banner -nostdin -loglevel error -y -f aac -i'.split(' '),
    builtFile,
    // The format is named, as ffmpeg cannot tell it from the file's name.
    ...'-c:a copy -bsf:a aac_adtstoasc -f mp4'.split(' '),
    mp4File,
  ];
}

async function copyIntoAnMp4(
  ffmpegPath: string,
  folder: string,
  planned: PlannedJoin,
  options: JoinOptions,
): Promise<void> {
  const builtFile = join(folder, BUILT_FILE_NAME);
  // Each join writes a file of its own. The ffmpeg of a process that was killed runs on, and may
  // only now open the file that it was given to write.
  const mp4File = join(folder, `${randomUUID()}-${BEING_JOINED_FILE_NAME}`);
  const { log, ffmpegMayTakeMilliseconds = FFMPEG_MAY_TAKE_MILLISECONDS } = options;
  try {
    const program = startProgram(ffmpegPath, joinArguments(builtFile, mp4File), false, (line) =>
      log(`ffmpeg, joining: ${line}`),
    );
    program.standardOutput.resume();
    const exit = await exitWithin(program.exited, ffmpegMayTakeMilliseconds);
    if (exit === null) {
      program.end();
      await program.exited;
    }
    if (exit?.couldNotStart !== undefined) throw new FfmpegCouldNotStart(exit.couldNotStart);
    if (exit?.code === 0) {
      await whenFree(() => rename(mp4File, join(folder, BEING_JOINED_FILE_NAME)));
      return;
    }

    const said = program.linesSaid();
    const bytesWritten = await sizeOf(mp4File);
    const freeBytes = await freeBytesIfKnown(folder, options);
    await rm(mp4File, { force: true }).catch(() => {});
    const needed = mp4BytesNeeded(planned);
    const theDiskWasTooFull =
      said.some((line) => THE_DISK_IS_FULL.test(line)) ||
      (freeBytes !== null && freeBytes + bytesWritten < needed);
    if (theDiskWasTooFull) throw new TooLittleDiskSpace(freeBytes ?? 0, needed);
    throw new FfmpegFailed(
      exit === null
        ? `it had not finished after ${ffmpegMayTakeMilliseconds} ms, and was ended`
        : describeExit(exit),
      said,
    );
  } finally {
    // This may fail while another program holds the file. The MP4 is no worse for that, and neither
    // is the reason why there is none.
    await rm(builtFile, { force: true }).catch(() => {});
  }
}

async function sizeOf(path: string): Promise<number> {
  try {
    return (await stat(path)).size;
  } catch {
    return 0;
  }
}

async function freeBytesIfKnown(
  folder: string,
  { freeBytes }: JoinOptions,
): Promise<number | null> {
  try {
    return await (freeBytes ?? freeBytesFor)(folder);
  } catch {
    return null;
  }
}
