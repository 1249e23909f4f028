/*
 * Checks which noted processes are ended, left alone or reported as still running. Most cases go
 * through endWith, which writes a running.json and answers for the system with a scripted reader,
 * so that no process is signalled and no time is spent waiting. The last two tests use real
 * processes: one for a program that has ended but keeps its number, one for the whole way from
 * noting a program to ending it and taking it off the list.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, realpathSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from '../../shared/processes/runningProgram.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { until } from '../../../testing/until.ts';
import { linuxStart, programReaderFor, type ProgramReader } from './programReader.ts';
import {
  aWriterMayStillBeRunning,
  endWhatWasLeftBehind,
  recordingsHeldByOthers,
} from './programsLeftBehind.ts';
import { createRunningFile, type NotedCapture } from './runningFile.ts';

/**
 * The noted path is resolved before it is compared with the running one, so the scripted answers
 * need a path that is already real.
 */
const A_PATH = realpathSync(process.execPath);
const A_CAPTURE: NotedCapture = {
  id: 'a',
  pid: 41,
  path: A_PATH,
  startedAtClock: 100_000,
  recording: 'abc-1-20261014T090507Z',
};
const A_PROGRAM = { pid: 42, path: A_PATH, startedAtClock: 100_000 };

/** Ends what running.json notes, in a system where every process is what the reader says. */
async function endWith(
  programWith: ProgramReader['programWith'],
  options: { canBeEnded?: boolean; notesWrittenAt?: (number | null)[]; running?: unknown } = {},
) {
  const runFolder = temporaryFolder();
  const running = { version: 2, captures: [A_CAPTURE], programs: [A_PROGRAM] };
  writeFileSync(join(runFolder, 'running.json'), JSON.stringify(options.running ?? running));
  const ended: number[] = [];
  const log: string[] = [];
  // Each reading of the notes' time uses up one entry, and a reading past the end gives null, as
  // unreadable notes do.
  const notesWrittenAt = [...(options.notesWrittenAt ?? [])];
  const reader: ProgramReader = {
    programWith,
    end(pid) {
      ended.push(pid);
      return options.canBeEnded !== false;
    },
  };
  const stillRunning = await endWhatWasLeftBehind({
    runFolder,
    reader,
    log: (line) => void log.push(line),
    notesLastWrittenAt: async () => notesWrittenAt.shift() ?? null,
    // With the clock at 200,000, notes written at 193,000 are exactly 7000 milliseconds old, the
    // greatest age that still counts as recent.
    clockMilliseconds: () => 200_000,
    wait: async () => {},
  });
  // The reader gives the same answer after the ending and running.json is not rewritten, so a
  // matching capture process still holds its recording here even when it was ended.
  const held = await recordingsHeldByOthers(runFolder, reader, null, () => {});
  return { ended, log, stillRunning, held };
}

// Starts may lie up to 5000 milliseconds apart: 105,000 against the noted 100,000 still agrees,
// 105,001 does not.
test.each([
  ['the ones noted', { path: A_PATH, startedAtClock: 105_000 }, [41, 42]],
  ['others, started at another time', { path: A_PATH, startedAtClock: 105_001 }, []],
  ['other programs', { path: '/usr/bin/other', startedAtClock: 100_000 }, []],
  ['gone', 'notRunning' as const, []],
])('processes that are %s', async (_, now, expected) => {
  const { ended, stillRunning, held } = await endWith(async () => now);
  expect(ended).toEqual(expected);
  expect(stillRunning).toEqual([]);
  expect(held).toEqual(expected.length > 0 ? [A_CAPTURE.recording] : []);
});

test('a capture process that cannot be ended keeps its recording', async () => {
  const now = { path: A_PATH, startedAtClock: 100_000 };
  const { stillRunning, log } = await endWith(async () => now, { canBeEnded: false });
  // Only capture processes are given back. A program that cannot be ended is just logged, as it
  // holds no recording.
  expect(stillRunning).toEqual([A_CAPTURE]);
  expect(log).toEqual([
    `the capture process 41 (${A_PATH}) the last capture process noted is still running: it could not be ended, so ${A_CAPTURE.recording} is not carried on from here while it runs`,
    `the program 42 (${A_PATH}) the last capture process noted is still running: it could not be ended`,
  ]);
});

// The first time must be recent and the second must differ from it. Null after 193,000 counts as a
// difference, while 192,999 is 7001 milliseconds old and fails before a second reading.
test.each([
  ['written again', [193_000, 199_000], true],
  ['gone since', [193_000, null], true],
  ['the same', [193_000, 193_000], false],
  ['old', [192_999, 199_000], false],
  ['unreadable', [null], false],
])(
  'where the system tells nothing of a process, notes that are %s decide',
  async (_, notesWrittenAt, is) => {
    const { ended, stillRunning } = await endWith(async () => 'cannotTell', { notesWrittenAt });
    expect(stillRunning).toEqual(is ? [A_CAPTURE] : []);
    expect(ended).toEqual([]);
  },
);

// The rows break the version, the need for at least one capture process, a program's number and
// the type of a recording. The bad program spoils the file although its capture process is sound;
// on POSIX systems a signal to number 0 would reach the sender's whole process group.
test.each([
  { version: 1, captures: [A_CAPTURE], programs: [] },
  { version: 2, captures: [], programs: [] },
  { version: 2, captures: [A_CAPTURE], programs: [{ ...A_PROGRAM, pid: 0 }] },
  { version: 2, captures: [{ ...A_CAPTURE, recording: 5 }], programs: [] },
])('nothing is ended by a file that is not whole: %j', async (running) => {
  // This answer matches both noted processes, so only the refusal of the file keeps them from
  // being ended.
  const now = { path: A_PATH, startedAtClock: 100_000 };
  const { ended, log } = await endWith(async () => now, { running });
  expect(ended).toEqual([]);
  expect(log).toEqual([
    'what the last capture process ran could not be read from running.json: nothing is ended',
  ]);
});

test('a writer holds the recording or began a part of it, and still runs', () => {
  // The real system is asked whether this number is in use, so it has to be that of a live
  // process: the test's own.
  const running = { ...A_CAPTURE, pid: process.pid };
  expect(aWriterMayStillBeRunning([running], [], running.recording ?? '')).toBe(true);
  expect(aWriterMayStillBeRunning([running], ['b', 'a'], 'another')).toBe(true);
  expect(aWriterMayStillBeRunning([running], ['b'], 'another')).toBe(false);
});

test("a process's start is read past the brackets in its name", () => {
  // Field 19 holds 250 ticks, which is 2.5 seconds at 100 a second. Added to the boot at 1000
  // seconds that gives 1,002,500 milliseconds.
  const fields = Array.from({ length: 30 }, (_, field) => (field === 19 ? 250 : field));
  expect(linuxStart(`7 (a) b (c) ${fields.join(' ')}\n`, 'cpu 1 2\nbtime 1000\n')).toBe(1_002_500);
  expect(linuxStart('7 (a) S 1', 'btime 1000\n')).toBeNull();
});

test.runIf(process.platform === 'linux')(
  'a program that has ended does not run, even where its parent never asks how',
  async () => {
    // Descriptor 3 keeps the shell's input for cat, since a background command would otherwise
    // read from /dev/null. The shell prints cat's number, then becomes sleep under its own number
    // and so stays cat's parent.
    const parent = spawn('sh', ['-c', 'exec 3<&0; cat <&3 & echo $!; exec sleep 60']);
    onTestFinished(() => void parent.kill());
    const [said] = (await once(parent.stdout, 'data')) as [Buffer];
    // A shell would ask how its program ended.
    const parentIs = () => readFileSync(`/proc/${parent.pid}/comm`, 'utf8').trim();
    await until('a parent that never asks', () => parentIs() === 'sleep');
    // Cat reaches the end of its input and exits, but only now that its parent is sleep.
    parent.stdin.end();
    const reader = programReaderFor('linux');
    await until('its end', async () => (await reader.programWith(Number(said))) === 'notRunning');
    // The entry is still there, so the answer came from the process's state and not from a missing
    // file.
    expect(existsSync(`/proc/${Number(said)}`)).toBe(true);
  },
);

test('what is noted while it runs is found again by number, path and start', async () => {
  const runFolder = temporaryFolder();
  const log: string[] = [];
  // A start of 0 cannot agree with this process's real one. With the true start, the ending below
  // would kill the test itself on Linux.
  const own = { ...A_CAPTURE, pid: process.pid, startedAtClock: 0, recording: null };
  const running = createRunningFile(runFolder, own, Date.now, (line) => void log.push(line), []);
  const waits = ['-e', 'setTimeout(() => {}, 60_000)'];
  const program = startProgram(process.execPath, waits, false, () => {});
  running.programStarted(program, process.execPath);
  // The file is read back below, so the write that adds the program must be over first.
  await running.written();

  const reader = programReaderFor(process.platform);
  await endWhatWasLeftBehind({
    runFolder,
    reader,
    log: (line) => void log.push(line),
    notesLastWrittenAt: async () => null,
    clockMilliseconds: Date.now,
    wait: async () => {},
  });
  const isLinux = process.platform === 'linux';
  // Other systems do not say which program has a number, so nothing is ended there.
  if (!isLinux) program.end();
  await program.exited;
  // Capture processes are dealt with before programs, so the last line is about the program.
  expect(log.at(-1)).toMatch(isLinux ? /is still running: ended$/ : /is left alone$/);
  expect(await reader.programWith(program.processId ?? 0)).toBe('notRunning');
  // The program's exit takes it off the list with another write, which must be over before the
  // file is read.
  await running.written();
  expect(JSON.parse(readFileSync(join(runFolder, 'running.json'), 'utf8'))).toEqual({
    version: 2,
    captures: [own],
    programs: [],
  });
});
