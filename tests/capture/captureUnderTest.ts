/** A real capture process, called as the desktop calls it, with all that it says kept. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { forkTheCapture } from '../../testing/processes/forkedCapture.ts';
import {
  startBroadcastServers,
  type BroadcastServers,
} from '../../testing/servers/broadcastServers.ts';
import { readNotes, type NotesOfARecording } from '../../programs/recordings/recordingNotes.ts';
import { recordingFolder } from '../../programs/recordings/recordingsFolder.ts';
import type { MessageFromTheCapture } from '../../protocol/captureMessages.ts';
import {
  NOT_CAPTURING,
  type BroadcastToPrepare,
  type CaptureStatus,
} from '../../protocol/captureProtocol.ts';
import { readAdtsFrames } from '../../programs/shared/sound/adts.ts';
import { until } from '../../testing/until.ts';

const PROJECT = join(import.meta.dirname, '..', '..');
export const CAPTURE = join(PROJECT, 'programs', 'capture', 'process', 'main.ts');

/** The password is spelt differently in an address. */
export const CREDENTIAL = { user: 'officer', password: 'pä@ss/+1' };

export async function startServers(
  options: Partial<Parameters<typeof startBroadcastServers>[0]> = {},
): Promise<BroadcastServers> {
  const servers = await startBroadcastServers({ credential: CREDENTIAL, ...options });
  onTestFinished(() => servers.close());
  return servers;
}

/** Waits until every publish has ended, and gives how each did. */
export async function howTheStreamsEnded({ streaming }: BroadcastServers) {
  const { published } = streaming;
  await until('the streams to end', () => published.every(({ ended }) => ended !== null));
  return published.map(({ ended }) => ended);
}

/** Starts a capture process that is ready for calls. The test tone stands in for the room. */
export async function startCapture(
  runFolder: string,
  environment: Record<string, string> = {},
  program = CAPTURE,
  programArguments: readonly string[] = [
    `--run-folder=${runFolder}`,
    `--resources-folder=${PROJECT}`,
    `--sounds-folder=${join(PROJECT, 'sounds')}`,
  ],
) {
  const messages: MessageFromTheCapture[] = [];
  const told: CaptureStatus[] = [];
  const lines: string[] = [];
  const capture = forkTheCapture(
    program,
    programArguments,
    { ONDRAVAL_INPUT: 'testTone', ...environment },
    (message) => {
      messages.push(message);
      if (message.kind === 'status') told.push(message.status);
      if (message.kind === 'log') lines.push(message.line);
    },
  );
  /** Signals its ffmpegs too, which are in its group. */
  const signal = (name: NodeJS.Signals): void => {
    try {
      process.kill(-(capture.child.pid ?? NaN), name);
    } catch {
      // All of them have ended already.
    }
  };
  onTestFinished(() => signal('SIGKILL'));

  const underTest = {
    ...capture,
    signal,
    messages,
    told,
    lines,
    status: (): CaptureStatus => told.at(-1) ?? NOT_CAPTURING,
    said: (text: string): boolean => lines.some((line) => line.includes(text)),

    /** Waits until the last status says so. */
    shows(wanted: Partial<CaptureStatus>, withinMilliseconds = 30_000): Promise<void> {
      const isShown = () => expect.objectContaining(wanted).asymmetricMatch(underTest.status());
      return until(JSON.stringify(wanted), isShown, withinMilliseconds);
    },
    /** Waits until this many more seconds are recorded. */
    records(seconds: number): Promise<void> {
      const wanted = underTest.status().recordedSeconds + seconds;
      const isThere = () => underTest.status().recordedSeconds >= wanted;
      return until(`${seconds} s of recording`, isThere, seconds * 1000 + 30_000);
    },
    async does(...asked: Parameters<typeof capture.ask>): Promise<void> {
      expect(await capture.ask(...asked)).toEqual({ ok: true });
    },
    async goesLive(meeting: BroadcastToPrepare): Promise<void> {
      await underTest.does({ call: 'prepare', broadcast: meeting });
      await underTest.shows({ phase: 'prepared', link: 'connected' });
      await underTest.does({ call: 'goLive' });
    },
    async stops(): Promise<void> {
      const asked = { leavingOutTheUnconfirmed: false, askedFrom: 'broadcastPage' } as const;
      await underTest.does({ call: 'stop', ...asked });
      await underTest.shows(NOT_CAPTURING);
    },
    /** The recording that the statuses name, as it is on the disk. */
    async recording(): Promise<{ id: string; notes: NotesOfARecording; parts: Uint8Array[][] }> {
      const id = told.findLast((status) => status.recording !== null)?.recording ?? '';
      const folder = recordingFolder(runFolder, id);
      const notes = await readNotes(folder);
      if (notes === null) throw new Error(`${id} has no notes`);
      const framesOf = (file: string) => readAdtsFrames(readFileSync(join(folder, file))).frames;
      return { id, notes, parts: notes.parts.map(({ file }) => framesOf(file)) };
    },
  };
  await until('ready', () => messages.some(({ kind }) => kind === 'ready'));
  return underTest;
}
