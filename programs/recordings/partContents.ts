/** Reads a part's file for the whole frames it holds. Nothing here writes to a part. */
import { open, type FileHandle } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf } from '../shared/errors.ts';
import { ADTS_HEADER_BYTES, createAdtsSplitter } from '../shared/sound/adts.ts';

export type PartContents = {
  frames: number;
  /** The bytes of those frames without their headers. */
  soundBytes: number;
  /** All other bytes: frames that are cut short, empty, or of another format. */
  bytesLeftUnread: number;
};

/** The file's name comes from the notes and is joined to a folder, so no other name may be opened. */
const PART_FILE_NAME = /^part-[1-9][0-9]*\.aac$/;

const BYTES_READ_AT_A_TIME = 65_536;

/** A part that is not there holds nothing. */
export function countThePart(folder: string, file: string): Promise<PartContents> {
  return readThePart(folder, file, async () => {});
}

/** `take` is given each run of frames as it is found, and is waited for before more is read. */
export async function readThePart(
  folder: string,
  file: string,
  take: (frames: readonly Uint8Array[]) => Promise<void>,
): Promise<PartContents> {
  if (!PART_FILE_NAME.test(file)) {
    throw new Error(`the notes name a part "${file}", which is not a part's name`);
  }
  const splitter = createAdtsSplitter();
  let bytesRead = 0;
  let frames = 0;
  let soundBytes = 0;
  const part = await openIfThere(join(folder, file));
  try {
    const buffer = Buffer.alloc(BYTES_READ_AT_A_TIME);
    for (;;) {
      const read = await part?.read(buffer, 0, buffer.length);
      if (!read?.bytesRead) break;
      const { frames: split } = splitter.push(buffer.subarray(0, read.bytesRead));
      // An empty frame comes only from damage. ffmpeg would leave it out, and the joined file would
      // never count as whole.
      const found = split.filter((frame) => frame.length > 0);
      bytesRead += read.bytesRead;
      frames += found.length;
      for (const frame of found) soundBytes += frame.length;
      if (found.length > 0) await take(found);
    }
  } finally {
    await part?.close();
  }
  return {
    frames,
    soundBytes,
    bytesLeftUnread: bytesRead - soundBytes - frames * ADTS_HEADER_BYTES,
  };
}

async function openIfThere(path: string): Promise<FileHandle | null> {
  try {
    return await open(path, 'r');
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null;
    throw error;
  }
}
