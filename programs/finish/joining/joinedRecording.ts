/**
 * Joins a recording into recording.mp4 once its broadcast is over, and checks a joined file that is
 * in place already. A file that bears that name has always passed the check. A recording can be
 * joined again for as long as its parts are there, so nothing here ever writes to or removes one.
 */
import { open, rename, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { notesWithTheStop } from '../../recordings/recordingIsOver.ts';
import type { NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { codeOf, messageOf } from '../../shared/errors.ts';
import { whenFree } from '../../shared/files/whenFree.ts';
import { createTurns } from '../../shared/turns.ts';
import { changeTheFinishingFile } from '../notes/finishingFile.ts';
import {
  CannotMakeTheSilentFrame,
  FfmpegCouldNotStart,
  TooLittleDiskSpace,
  NoSound,
  NotTheComputersRate,
  NotWhole,
  PartGone,
  RefusedAndNotSetAside,
} from './joinFailures.ts';
import { millisecondsOf, whatIsJoined } from './joinPlan.ts';
import { playsAsPlanned } from './mp4Check.ts';
import {
  BEING_JOINED_FILE_NAME,
  forgetAnEarlierJoin,
  joinTheParts,
  planTheJoinOf,
  type JoinOptions,
  type PlannedJoin,
} from './recordingJoiner.ts';
import { silentFrameFor } from './silentFrame.ts';

export const JOINED_FILE_NAME = 'recording.mp4';
/** The name of a file that the check refused. It is kept, as the check may be wrong. */
const REFUSED_FILE_NAME = 'recording.mp4.refused';

export type JoinParts = {
  /** Where the silent frame is kept. */
  readonly runFolder: string;
  /** Null when none was found for the app. */
  readonly ffmpegPath: string | null;
  readonly log: (line: string) => void;
  readonly joinOptions?: Omit<JoinOptions, 'log'>;
  readonly check?: (filePath: string, planned: PlannedJoin) => Promise<void>;
  readonly fileSystem?: JoinedFileSystem;
};

export type JoinedFileSystem = {
  open(path: string, flags: string): Promise<{ sync(): Promise<void>; close(): Promise<void> }>;
  rename(from: string, to: string): Promise<void>;
};

export type JoinTold = { began(): void; ended(failed: boolean): void };

export type WhatWasJoined = {
  readonly frames: number;
  readonly milliseconds: number;
  readonly silentFrames: number;
  readonly holesNotFilled: number;
  readonly bytesLeftUnread: number;
  readonly partsLeftOut: number;
};

const JOINS_TRIED_AT_MOST = 3;
/** Windows opens a folder and then refuses to flush it; some file systems flush none. */
const FOLDER_SYNC_REFUSED_CODES = ['EPERM', 'EACCES', 'EISDIR', 'EINVAL', 'ENOTSUP'];

const realFileSystem: JoinedFileSystem = { open, rename };

/** All joins and checks take turns: two at once would write the same files. */
const inTurn = createTurns();

let saidThatFoldersAreNotSynced = false;

/** Null for a recording that is joined already. A failure is noted, and passed on. */
export function joinUnlessJoined(
  folder: string,
  notes: NotesOfARecording,
  parts: JoinParts,
  told?: JoinTold,
): Promise<WhatWasJoined | null> {
  return inTurn(async () => {
    if (await isAFile(join(folder, JOINED_FILE_NAME))) return null;
    told?.began();
    let failed = false;
    try {
      return await joinOrNoteWhyNot(folder, notes, parts);
    } catch (error) {
      // A join without enough disk space does not count as failed: it is tried again once some may
      // be free.
      failed = !(error instanceof TooLittleDiskSpace);
      throw error;
    } finally {
      told?.ended(failed);
    }
  });
}

/**
 * Checks a file that its caller did not join itself. If the check refuses the file, it is set aside
 * and this fails with the refusal. If this fails with `PartGone`, or because the check could not be
 * made, the file stays.
 */
export function checkTheJoinedFile(
  folder: string,
  notes: NotesOfARecording,
  parts: JoinParts,
): Promise<void> {
  return inTurn(async () => {
    const { planned } = await planFor(folder, notes, parts);
    try {
      await (parts.check ?? playsAsPlanned)(join(folder, JOINED_FILE_NAME), planned);
    } catch (error) {
      if (!(error instanceof NotWhole)) throw error;
      for (const { file } of planned.joined.parts) {
        if (!(await isAFile(join(folder, file)))) throw new PartGone(file);
      }
      await noteTheFailure(folder, error);
      throw await setAside(folder, JOINED_FILE_NAME, error, parts);
    }
  });
}

/** The log's line for a join that worked. */
export function saysWhatWasJoined(id: string, joined: WhatWasJoined): string {
  const seconds = Math.floor(joined.milliseconds / 1000);
  return (
    `joined ${id}: ${joined.frames} frames, ${seconds} s, of which ${joined.silentFrames} frames ` +
    `are silence filling holes; ${joined.holesNotFilled} holes not filled; ` +
    `${joined.bytesLeftUnread} bytes at the ends of parts left unread; ` +
    `${joined.partsLeftOut} parts recorded after the capture was lost left out`
  );
}

/** The log's line for a joined file that the check refused. */
export function saysTheCheckRefused(id: string, refusal: NotWhole): string {
  return (
    `finishing ${id}: the joined file does not read as whole: the check refused it ` +
    `(${refusal.how}). ${whatBecomesOfIt(refusal)}`
  );
}

function whatBecomesOfIt(refusal: NotWhole): string {
  const joinedAgain = 'it is joined again when the app is next started';
  if (!(refusal instanceof RefusedAndNotSetAside)) {
    return `It is kept as ${REFUSED_FILE_NAME} and the parts are untouched; ${joinedAgain}`;
  }
  const { stillNamed } = refusal;
  const still = `It could not be kept as ${REFUSED_FILE_NAME}: it is still ${stillNamed}`;
  return stillNamed === JOINED_FILE_NAME
    ? `${still}, and is not sent. The parts are untouched; it is checked again when the app is next started`
    : `${still}, and the next join writes over it. The parts are untouched; ${joinedAgain}`;
}

async function planFor(folder: string, notes: NotesOfARecording, parts: JoinParts) {
  const { runFolder, ffmpegPath, log } = parts;
  if (ffmpegPath === null) throw new FfmpegCouldNotStart('no ffmpeg was found for the app');
  const joined = whatIsJoined(await notesWithTheStop(folder, notes));
  const silentFrame = await silentFrameFor(runFolder, ffmpegPath, joined.sampleRate, log);
  return { ffmpegPath, planned: await planTheJoinOf(folder, joined, silentFrame) };
}

async function joinOrNoteWhyNot(
  folder: string,
  notes: NotesOfARecording,
  parts: JoinParts,
): Promise<WhatWasJoined> {
  try {
    return await joinNow(folder, notes, parts);
  } catch (error) {
    if (error instanceof NotWhole) {
      await noteTheFailure(folder, error);
      throw await setAside(folder, BEING_JOINED_FILE_NAME, error, parts);
    }
    await forgetAnEarlierJoin(folder).catch(() => {});
    await noteTheFailure(folder, error);
    throw error;
  }
}

async function joinNow(
  folder: string,
  notes: NotesOfARecording,
  parts: JoinParts,
): Promise<WhatWasJoined> {
  const { log, joinOptions, check = playsAsPlanned, fileSystem = realFileSystem } = parts;
  const { ffmpegPath, planned } = await planFor(folder, notes, parts);
  const beingJoined = await joinTheParts(ffmpegPath, folder, planned, { ...joinOptions, log });
  // The check reads the system's cache: a file passed there could hold nothing after a power cut.
  // The file is opened for writing, as Windows flushes no other.
  await whenFree(() => forceToTheDisk(beingJoined, 'r+', fileSystem));
  await check(beingJoined, planned);
  try {
    await whenFree(() => fileSystem.rename(beingJoined, join(folder, JOINED_FILE_NAME)));
  } catch (cause) {
    throw new Error('could not put the joined recording in place', { cause });
  }
  await forceTheFolderToTheDisk(folder, log, fileSystem);

  const { frames, silentFrames, holesNotFilled } = planned.plan;
  const milliseconds = millisecondsOf(frames, planned.joined.sampleRate);
  // The joined file in place is what counts, so a failure to note its length is let go.
  await changeTheFinishingFile(folder, (record) => {
    record['joinedMilliseconds'] = milliseconds;
    record['joinedSilentFrames'] = silentFrames;
    for (const key of ['joinFailed', 'joinFailedForGood', 'joinsTried']) delete record[key];
  }).catch(() => {});
  const { bytesLeftUnread, joined } = planned;
  const { partsLeftOut } = joined;
  return { frames, milliseconds, silentFrames, holesNotFilled, bytesLeftUnread, partsLeftOut };
}

async function forceToTheDisk(
  path: string,
  flags: string,
  fileSystem: JoinedFileSystem,
): Promise<void> {
  const file = await fileSystem.open(path, flags);
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/**
 * Puts the joined file's name on the disk. A failure does no harm: if a power cut takes the name,
 * the recording is only joined again.
 */
async function forceTheFolderToTheDisk(
  folder: string,
  log: (line: string) => void,
  fileSystem: JoinedFileSystem,
): Promise<void> {
  try {
    await forceToTheDisk(folder, 'r', fileSystem);
  } catch (error) {
    const code = codeOf(error);
    if (code === null || !FOLDER_SYNC_REFUSED_CODES.includes(code)) {
      log(
        `the folder of ${basename(folder)} could not be put on the disk once its joined file was ` +
          `in place: ${messageOf(error)}`,
      );
    } else if (!saidThatFoldersAreNotSynced) {
      saidThatFoldersAreNotSynced = true;
      log(
        `this computer will not put a folder on the disk (${code}): a joined recording is put in ` +
          'place all the same, and joined again should a power cut take its name',
      );
    }
  }
}

/** The log has the reason too, so a failure to write it is let go. */
async function noteTheFailure(folder: string, error: unknown): Promise<void> {
  await changeTheFinishingFile(folder, (record) => {
    record['joinFailed'] = messageOf(error);
    if (isNotTheRecordingsFault(error)) return;
    const triedBefore = record['joinsTried'];
    const tries = (Number.isInteger(triedBefore) ? Number(triedBefore) : 0) + 1;
    record['joinFailedForGood'] = tryingAgainCannotHelp(error) || tries >= JOINS_TRIED_AT_MOST;
    record['joinsTried'] = tries;
  }).catch(() => {});
}

function isNotTheRecordingsFault(error: unknown): boolean {
  return (
    error instanceof TooLittleDiskSpace ||
    error instanceof FfmpegCouldNotStart ||
    error instanceof CannotMakeTheSilentFrame ||
    error instanceof NotWhole
  );
}

function tryingAgainCannotHelp(error: unknown): boolean {
  return error instanceof NoSound || error instanceof NotTheComputersRate;
}

/** Renames the refused file, in place of one refused before, and gives the failure to pass on. */
async function setAside(
  folder: string,
  fileName: string,
  refusal: NotWhole,
  { fileSystem = realFileSystem }: JoinParts,
): Promise<NotWhole> {
  const refusedFile = join(folder, REFUSED_FILE_NAME);
  try {
    await rm(refusedFile, { force: true }).catch(() => {});
    await fileSystem.rename(join(folder, fileName), refusedFile);
    return refusal;
  } catch {
    return new RefusedAndNotSetAside(refusal, fileName);
  }
}

async function isAFile(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isFile();
  } catch {
    return false;
  }
}
