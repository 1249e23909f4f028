/**
 * Checks that a joined MP4 holds what the join put into it, by reading the file's own index as any
 * player would: how many frames there are, how long each is, and where in the file they lie. ffmpeg
 * writes the index last, so a file cut short has lost it, or has one that points past its end.
 */
import { open, type FileHandle } from 'node:fs/promises';
import { NotWhole } from './joinFailures.ts';
import type { PlannedJoin } from './recordingJoiner.ts';

/** A box begins with its length, 32 bits, and its type, four letters. */
const BOX_HEADER_BYTES = 8;
/** A long box has its length in the eight bytes after the type. */
const LONG_BOX_HEADER_BYTES = 16;
const LENGTH_IS_IN_THE_NEXT_EIGHT_BYTES = 1;
const RUNS_TO_THE_END_OF_THE_FILE = 0;

/** The index of a twelve-hour recording is about 5 MB. */
const LARGEST_INDEX_BYTES = 256 * 1024 * 1024;
/** A week of sound at 96 kHz has under sixty million frames. */
const MOST_FRAMES = 100_000_000;

const SOUND_HANDLER = 'soun';
const VERSION_AND_FLAGS_BYTES = 4;

/** Fails with `NotWhole` for a file that does not hold what was planned. */
export function playsAsPlanned(filePath: string, planned: PlannedJoin): Promise<void> {
  return playsToItsEnd(filePath, planned.plan.frames, planned.soundBytes);
}

/** `soundBytes` are those of the frames alone, without any header. */
export async function playsToItsEnd(
  filePath: string,
  frames: number,
  soundBytes: number,
): Promise<void> {
  const file = await open(filePath, 'r');
  try {
    const { size } = await file.stat();
    const index = boxOf(await readTheIndex(file, size));
    const table = soundTrackIn(index).inside('mdia').inside('minf').inside('stbl');
    const lengths = frameLengthsIn(table, frames);
    let total = 0;
    for (let frame = 0; frame < lengths.count; frame += 1) total += lengths.of(frame);
    if (total !== soundBytes) {
      throw new NotWhole(`its frames come to ${total} bytes where ${soundBytes} were joined`);
    }
    everyRunLiesInTheFile(table, lengths, size);
  } finally {
    await file.close();
  }
}

async function readTheIndex(file: FileHandle, fileSize: number): Promise<Buffer> {
  for (let at = 0; fileSize - at >= BOX_HEADER_BYTES;) {
    const left = fileSize - at;
    const header = await readAt(file, at, Math.min(LONG_BOX_HEADER_BYTES, left));
    const box = headerAt(header, 0, left);
    if (box === null) break;
    const { length, headerBytes, type } = box;
    if (length < headerBytes) {
      throw new NotWhole(`it holds a box ${length} bytes long, which no box is`);
    }
    if (type === 'moov') {
      if (length > left) throw new NotWhole('its index is cut short');
      if (length > LARGEST_INDEX_BYTES) {
        throw new NotWhole(`its index is ${length} bytes, which no recording's is`);
      }
      return readAt(file, at + headerBytes, length - headerBytes);
    }
    // Past a box cut short, nothing that was written after it is left.
    if (length > left) break;
    at += length;
  }
  throw new NotWhole('it has no index');
}

async function readAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length);
  for (let read = 0; read < length;) {
    const { bytesRead } = await file.read(bytes, read, length - read, position + read);
    if (bytesRead === 0) throw new NotWhole('it ended while its boxes were read');
    read += bytesRead;
  }
  return bytes;
}

type BoxHeader = { length: number; headerBytes: number; type: string };

/**
 * Reads a box's header. `left` is how many bytes remain of whatever holds the box. Null when the
 * header doesn't fit.
 */
function headerAt(bytes: Buffer, at: number, left: number): BoxHeader | null {
  const type = bytes.toString('latin1', at + 4, at + BOX_HEADER_BYTES);
  const length = bytes.readUInt32BE(at);
  if (length === RUNS_TO_THE_END_OF_THE_FILE) {
    return { length: left, headerBytes: BOX_HEADER_BYTES, type };
  }
  if (length !== LENGTH_IS_IN_THE_NEXT_EIGHT_BYTES) {
    return { length, headerBytes: BOX_HEADER_BYTES, type };
  }
  if (left < LONG_BOX_HEADER_BYTES) return null;
  const longLength = Number(bytes.readBigUInt64BE(at + BOX_HEADER_BYTES));
  return { length: longLength, headerBytes: LONG_BOX_HEADER_BYTES, type };
}

/** The contents of one box, without its header. Offsets count from where they begin. */
type Box = {
  /** The first box of the type. Fails when there is none. */
  inside(type: string): Box;
  /**
   * The first box of the type, or the next one after skipping so many. Boxes within boxes don't
   * count.
   */
  insideOrNull(type: string, skip?: number): Box | null;
  unsigned32At(offset: number): number;
  unsigned64At(offset: number): number;
  fourLettersAt(offset: number): string;
};

function boxOf(bytes: Buffer): Box {
  function field(offset: number, length: number): number {
    if (offset + length > bytes.length) throw new NotWhole('a table in its index is cut short');
    return offset;
  }

  function insideOrNull(type: string, skip = 0): Box | null {
    let toSkip = skip;
    for (let at = 0; bytes.length - at >= BOX_HEADER_BYTES;) {
      const left = bytes.length - at;
      const box = headerAt(bytes, at, left);
      if (box === null) return null;
      if (box.length < box.headerBytes || box.length > left) {
        throw new NotWhole('a box in its index runs past the box that holds it');
      }
      if (box.type === type) {
        if (toSkip === 0) return boxOf(bytes.subarray(at + box.headerBytes, at + box.length));
        toSkip -= 1;
      }
      at += box.length;
    }
    return null;
  }

  return {
    inside(type) {
      const box = insideOrNull(type);
      if (box === null) throw new NotWhole(`its index has no ${type}`);
      return box;
    },
    insideOrNull,
    unsigned32At: (offset) => bytes.readUInt32BE(field(offset, 4)),
    unsigned64At: (offset) => Number(bytes.readBigUInt64BE(field(offset, 8))),
    fourLettersAt: (offset) => bytes.toString('latin1', field(offset, 4), offset + 4),
  };
}

function soundTrackIn(index: Box): Box {
  for (let number = 0; ; number += 1) {
    const track = index.insideOrNull('trak', number);
    if (track === null) throw new NotWhole('its index names no sound');
    const handler = track.inside('mdia').inside('hdlr');
    if (handler.fourLettersAt(VERSION_AND_FLAGS_BYTES + 4) === SOUND_HANDLER) return track;
  }
}

type FrameLengths = { count: number; of(frame: number): number };

function frameLengthsIn(table: Box, framesJoined: number): FrameLengths {
  const sizes = table.inside('stsz');
  const shared = sizes.unsigned32At(VERSION_AND_FLAGS_BYTES);
  const count = sizes.unsigned32At(VERSION_AND_FLAGS_BYTES + 4);
  if (count !== framesJoined || count > MOST_FRAMES) {
    throw new NotWhole(`it indexes ${count} frames where ${framesJoined} were joined`);
  }
  const first = VERSION_AND_FLAGS_BYTES + 8;
  return { count, of: (frame) => shared || sizes.unsigned32At(first + frame * 4) };
}

/** Frames lie in the file in runs: one table gives their places, another the frames in each. */
function everyRunLiesInTheFile(table: Box, lengths: FrameLengths, fileSize: number): void {
  const longPlaces = table.insideOrNull('co64');
  const places = longPlaces ?? table.inside('stco');
  const runs = places.unsigned32At(VERSION_AND_FLAGS_BYTES);
  const runSizes = table.inside('stsc');
  const entries = runSizes.unsigned32At(VERSION_AND_FLAGS_BYTES);
  if (runs > MOST_FRAMES || entries > runs) {
    throw new NotWhole(`its index claims ${runs} runs of frames, described ${entries} ways`);
  }
  const first = VERSION_AND_FLAGS_BYTES + 4;
  const placeOf = (run: number) =>
    longPlaces?.unsigned64At(first + run * 8) ?? places.unsigned32At(first + run * 4);

  let frame = 0;
  let entry = 0;
  let framesInARun = 0;
  for (let run = 0; run < runs; run += 1) {
    // An entry says from which run on it holds, counted from 1.
    while (entry < entries && runSizes.unsigned32At(first + entry * 12) === run + 1) {
      framesInARun = runSizes.unsigned32At(first + entry * 12 + 4);
      entry += 1;
    }
    let end = placeOf(run);
    const frameAfter = frame + framesInARun;
    if (frameAfter > lengths.count) {
      throw new NotWhole('its runs hold more frames than it indexes');
    }
    for (; frame < frameAfter; frame += 1) end += lengths.of(frame);
    if (end > fileSize) {
      throw new NotWhole(`frames indexed up to byte ${end} of a file of ${fileSize}`);
    }
  }
  if (frame !== lengths.count) {
    throw new NotWhole(`its runs hold ${frame} frames of the ${lengths.count} it indexes`);
  }
}
