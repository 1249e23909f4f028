/**
 * Ends what a crashed capture process left running, and says which recordings a capture process
 * that could not be ended may still be writing. The system gives process numbers out again, so a
 * noted process is taken for a running one only when its executable and its start agree too.
 */
import { realpath } from 'node:fs/promises';
import { isInUse, type ProgramNow, type ProgramReader } from './programReader.ts';
import { readRunningFile, type NotedCapture, type NotedProgram } from './runningFile.ts';

const STARTS_AGREE_WITHIN_MILLISECONDS = 5000;
/** A capture process writes its recording's notes at least this often. */
const NOTES_WRITTEN_EVERY_MILLISECONDS = 5000;
/** Allows for a slow disk. */
const NOTES_WRITTEN_MARGIN_MILLISECONDS = 2000;
const A_WRITER_SHOWS_WITHIN_MILLISECONDS =
  NOTES_WRITTEN_EVERY_MILLISECONDS + NOTES_WRITTEN_MARGIN_MILLISECONDS;

export type EndingParts = {
  runFolder: string;
  reader: ProgramReader;
  log: (line: string) => void;
  /** When a recording's notes were last written, or null when they cannot be read. */
  notesLastWrittenAt: (recording: string) => Promise<number | null>;
  clockMilliseconds: () => number;
  wait: (milliseconds: number) => Promise<void>;
};

/** Gives the capture processes that may still be running, as they were noted. */
export async function endWhatWasLeftBehind(parts: EndingParts): Promise<NotedCapture[]> {
  const notes = await readRunningFile(parts.runFolder, parts.log, 'nothing is ended');
  if (notes === null) return [];
  const stillRunning: NotedCapture[] = [];
  for (const capture of notes.captures) {
    if (await stillRunningOnceEnded('capture process', capture, capture.recording, parts)) {
      stillRunning.push(capture);
    }
  }
  for (const program of notes.programs) {
    await stillRunningOnceEnded('program', program, null, parts);
  }
  return stillRunning;
}

async function stillRunningOnceEnded(
  what: string,
  noted: NotedProgram,
  recording: string | null,
  parts: EndingParts,
): Promise<boolean> {
  const { reader, log } = parts;
  const name = `the ${what} ${noted.pid} (${noted.path}) the last capture process noted`;
  const now = await reader.programWith(noted.pid);
  if (now === 'notRunning') return false;
  if (now === 'cannotTell') {
    if (recording !== null && (await notesStillWritten(recording, parts))) {
      log(
        `${name} may still be running, and the notes of ${recording} are still being written: that meeting is not carried on from here while it runs`,
      );
      return true;
    }
    log(
      `${name}: its number is in use, and whether by it cannot be told on this system, so it is left alone`,
    );
    return false;
  }
  if (!(await isTheOneNoted(noted, now))) {
    log(`${name}: its number is used by another program now (${now.path}), which is left alone`);
    return false;
  }
  if (reader.end(noted.pid)) {
    log(`${name} is still running: ended`);
    return false;
  }
  const whatFollows =
    recording === null ? '' : `, so ${recording} is not carried on from here while it runs`;
  log(`${name} is still running: it could not be ended${whatFollows}`);
  return true;
}

async function isTheOneNoted(noted: NotedProgram, now: ProgramNow): Promise<boolean> {
  const startsApart = Math.abs(now.startedAtClock - noted.startedAtClock);
  if (startsApart > STARTS_AGREE_WITHIN_MILLISECONDS) return false;
  return (await realpath(noted.path).catch(() => noted.path)) === now.path;
}

/** Where the system doesn't tell, the notes do: only a capture process at work writes them again. */
async function notesStillWritten(recording: string, parts: EndingParts): Promise<boolean> {
  const before = await parts.notesLastWrittenAt(recording);
  if (before === null) return false;
  if (parts.clockMilliseconds() - before > A_WRITER_SHOWS_WITHIN_MILLISECONDS) return false;
  await parts.wait(A_WRITER_SHOWS_WITHIN_MILLISECONDS);
  return (await parts.notesLastWrittenAt(recording)) !== before;
}

/**
 * Whether a capture process left running may write the recording too. It can hold a meeting that
 * it carries on before it has begun any part, so both are asked.
 */
export function aWriterMayStillBeRunning(
  stillRunning: readonly NotedCapture[],
  processIds: readonly string[],
  recording: string,
): boolean {
  return stillRunning.some(
    (capture) =>
      (capture.recording === recording || processIds.includes(capture.id)) && isInUse(capture.pid),
  );
}

/** The recordings held by capture processes other than the one that the main process follows. */
export async function recordingsHeldByOthers(
  runFolder: string,
  reader: ProgramReader,
  followedPid: number | null,
  log: (line: string) => void,
): Promise<string[]> {
  const notes = await readRunningFile(
    runFolder,
    log,
    'no capture process left running is taken to hold a recording',
  );
  const held: string[] = [];
  for (const capture of notes?.captures ?? []) {
    if (capture.pid === followedPid || capture.recording === null) continue;
    const now = await reader.programWith(capture.pid);
    if (now === 'notRunning') continue;
    if (now === 'cannotTell' || (await isTheOneNoted(capture, now))) held.push(capture.recording);
  }
  return held;
}
