/**
 * Takes in the files for Send a recording file. An MP4 or M4A that the officer picked is copied
 * into a recording folder of its own before anything else, so that its sending survives a restart.
 * The picked file is only ever read. The notes are written last and make the folder a recording:
 * one without them is an import cut short.
 */
import { createReadStream } from 'node:fs';
import { open, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { newRecordingNotes, noteThatStopWasPressed } from '../../recordings/noteOperations.ts';
import { realNotesClocks } from '../../recordings/notesClocks.ts';
import {
  MADE_BY_AN_IMPORT,
  NOTES_FILE_NAME,
  NO_MEETING,
  RATE_NOT_KNOWN,
  notesToJson,
  type NotesClocks,
} from '../../recordings/recordingNotes.ts';
import {
  STAMPS_TRIED_AT_MOST,
  makeAFolderWithoutAMeeting,
  recordingFolder,
} from '../../recordings/recordingsFolder.ts';
import { messageOf } from '../../shared/errors.ts';
import { freeBytesFor } from '../../shared/files/freeBytes.ts';
import { whenFree } from '../../shared/files/whenFree.ts';
import { writeWhole } from '../../shared/files/writeWhole.ts';
import {
  IMPORTED_AT_MOST_BYTES,
  type ImportRefused,
  type Imported,
} from '../../../protocol/finishProtocol.ts';
import { JOINED_FILE_NAME } from '../joining/joinedRecording.ts';

export type RecordingImporter = {
  /**
   * The recordings being copied in now. Their folders have no notes yet, but must not be removed as
   * leftovers.
   */
  readonly ids: ReadonlySet<string>;
  /** Settles once the copy is whole, or refused. The time names the folder. */
  importRecording(council: string, file: string, atClock: number): Promise<Imported>;
};

export type ImportParts = {
  readonly runFolder: string;
  readonly log: (line: string) => void;
  readonly read?: (path: string) => AsyncIterable<Uint8Array>;
  readonly freeBytes?: () => Promise<number>;
  readonly clocks?: NotesClocks;
};

export const BEING_IMPORTED_FILE_NAME = `${JOINED_FILE_NAME}.importing`;

const KEPT_FREE_BESIDE_A_COPY_BYTES = 64 * 1024 ** 2;
const READ_AT_A_TIME_BYTES = 1024 ** 2;

/** ve-zevoda too looks for these letters in an MP4 or M4A file. */
const FTYP = 'ftyp';
const FTYP_AT = 4;
const BYTES_CHECKED = 8;

class Refused extends Error {
  readonly word: ImportRefused;
  constructor(word: ImportRefused, reason: string) {
    super(reason);
    this.word = word;
  }
}

export function createImports(parts: ImportParts): RecordingImporter {
  const { runFolder, log } = parts;
  const {
    read = (path) => createReadStream(path, { highWaterMark: READ_AT_A_TIME_BYTES }),
    freeBytes = () => freeBytesFor(runFolder),
    clocks = realNotesClocks(''),
  } = parts;
  const ids = new Set<string>();

  async function importRecording(
    council: string,
    file: string,
    atClock: number,
  ): Promise<Imported> {
    let id: string | null = null;
    try {
      await refuseByItsSize(file);
      id = await makeAFolderWithoutAMeeting(runFolder, council, atClock);
      if (id === null) {
        throw new Error(
          `no folder could be made: ${STAMPS_TRIED_AT_MOST} seconds' names were taken`,
        );
      }
      ids.add(id);
      const folder = recordingFolder(runFolder, id);
      const beingImported = join(folder, BEING_IMPORTED_FILE_NAME);
      const bytes = await copy(file, beingImported);
      await whenFree(() => rename(beingImported, join(folder, JOINED_FILE_NAME)));
      await writeWhole(join(folder, NOTES_FILE_NAME), notesOfAnImport(council));
      log(
        `finishing ${id}: a recording file of ${bytes} bytes was copied in for ${council}, ` +
          'to be sent once its meeting is chosen',
      );
      return { recording: id, refused: null };
    } catch (error) {
      if (id !== null) {
        const folder = recordingFolder(runFolder, id);
        await rm(folder, { recursive: true, force: true }).catch(() => {});
      }
      const refused = error instanceof Refused ? error.word : 'notCopied';
      log(`a recording file was not copied in for ${council} (${refused}): ${messageOf(error)}`);
      return { recording: null, refused };
    } finally {
      if (id !== null) ids.delete(id);
    }
  }

  /** Gives how many bytes it copied: the file may have grown since it was looked at. */
  async function copy(from: string, to: string): Promise<number> {
    const free = await freeBytes().catch(() => Infinity);
    const copied = await open(to, 'wx');
    try {
      let start = Buffer.alloc(0);
      let bytes = 0;
      for await (const piece of read(from)) {
        if (start.length < BYTES_CHECKED) {
          start = Buffer.concat([start, piece.subarray(0, BYTES_CHECKED - start.length)]);
          refuseByItsStart(start);
        }
        bytes += piece.length;
        if (bytes > IMPORTED_AT_MOST_BYTES) {
          throw new Refused('tooBig', `it is larger than ${IMPORTED_AT_MOST_BYTES} bytes`);
        }
        if (bytes > free - KEPT_FREE_BESIDE_A_COPY_BYTES) {
          const kept = `keeps ${KEPT_FREE_BESIDE_A_COPY_BYTES} beside a copy`;
          throw new Refused('noRoom', `this device has ${free} bytes free, and ${kept}`);
        }
        await copied.writeFile(piece);
      }
      if (start.length < BYTES_CHECKED) {
        throw new Refused('notAnMp4', 'it is too short to be an MP4 or M4A file');
      }
      await copied.sync();
      return bytes;
    } finally {
      await copied.close();
    }
  }

  /** The notes are like those of a recording whose Stop was pressed when the copy was whole. */
  function notesOfAnImport(council: string): string {
    const copiedAtClock = clocks.clockMilliseconds();
    const notes = newRecordingNotes(
      {
        council,
        meetingId: NO_MEETING,
        meetingTitle: null,
        sampleRate: RATE_NOT_KNOWN,
        silenceBeforeMilliseconds: 0,
        made: MADE_BY_AN_IMPORT,
      },
      { ...clocks, clockMilliseconds: () => copiedAtClock },
      0,
    );
    noteThatStopWasPressed(notes, copiedAtClock, true);
    return notesToJson(notes);
  }

  return { ids, importRecording };
}

async function refuseByItsSize(path: string): Promise<void> {
  const file = await stat(path).catch(() => null);
  if (!file?.isFile()) throw new Refused('notCopied', 'it is not a file that can be read');
  if (file.size > IMPORTED_AT_MOST_BYTES) throw new Refused('tooBig', `it is ${file.size} bytes`);
}

function refuseByItsStart(start: Buffer): void {
  if (start.length === BYTES_CHECKED && start.toString('latin1', FTYP_AT) !== FTYP) {
    throw new Refused('notAnMp4', `its bytes ${FTYP_AT} to ${BYTES_CHECKED - 1} are not "${FTYP}"`);
  }
}
