/**
 * The finishing job at work on a run folder of its own: its clock, the capture and the sign-in are
 * the test's, while vorbels and ve-zevoda answer over real connections and ffmpeg joins.
 */
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { startUploadService } from '../../practice/uploads/uploadService.ts';
import { startVorbels } from '../../practice/vorbels/vorbels.ts';
import { createFinishingJob } from '../../programs/finish/job/finishingJob.ts';
import type {
  FinishingJobParts,
  FinishingRun,
} from '../../programs/finish/job/finishingJobParts.ts';
import { readSendingNotes } from '../../programs/finish/notes/sendingNotes.ts';
import {
  createJoinsWantingDiskSpace,
  createSendingNow,
  rememberedSinceTheAppStarted,
} from '../../programs/finish/rules/sinceTheAppStarted.ts';
import { createUploadWire } from '../../programs/finish/sending/uploadWire.ts';
import { createFinishingVorbels } from '../../programs/finish/vorbels/finishingVorbels.ts';
import { FFMPEG } from '../sound/decodedSound.ts';
import {
  SECONDS_RECORDED,
  writeARecording,
  writeTheSilentFrame,
  type RecordingMadeHere,
} from '../recordingOnDisk.ts';
import { temporaryFolder } from '../temporaryFolder.ts';

export const NOW = Date.UTC(2026, 9, 14, 20);
export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

export const COUNCIL = 'northby';
export const PERSON = 3;
/** When the broadcast started, by vorbels's clock. */
export const STARTED = 1_500_000_000_000;

type RecordingAsked = Parameters<typeof writeARecording>[2] & { beganAgo?: number };

export async function createJobBench() {
  const runFolder = temporaryFolder();
  writeTheSilentFrame(runFolder);
  const vorbels = await startVorbels();
  onTestFinished(() => vorbels.close());
  const uploads = await startUploadService({
    // The service makes this folder itself: it looks through one that exists, which can outlast a
    // short test.
    folder: join(temporaryFolder(), 'uploads'),
    personOf: (token) => vorbels.signedIn.get(token)?.id ?? null,
  });
  onTestFinished(() => uploads.stop());
  vorbels.signedIn.set('the token', { id: PERSON, council: COUNCIL });

  const lines: string[] = [];
  const log = (line: string) => void lines.push(line);
  const told: unknown[] = [];
  const bench = {
    runFolder,
    vorbels,
    council: vorbels.council(COUNCIL),
    uploads,
    now: NOW,
    token: 'the token' as string | null,
    broadcasting: false,
    held: [] as string[],
    /**
     * The log's lines since this was last called, without the id of the recording that they are
     * about.
     */
    linesSaid: () => lines.splice(0).map((line) => line.replace(/^finishing \S+-\d+-\S+Z: /, '')),
    told,
    joinParts: { runFolder, ffmpegPath: FFMPEG, log },
    /** What the process remembers from one run to the next. */
    remembered: rememberedSinceTheAppStarted((what) => void told.push(what)),
    wantingDiskSpace: createJoinsWantingDiskSpace(),
    metSilence: new Set<string>(),
    seenOverAtClock: new Map<string, number>(),
    sendingNow: createSendingNow((id, isGoing) => void told.push({ id, isGoing })),

    /** A broadcast stopped a minute ago in which the capture saw no trouble, unless told otherwise. */
    aRecording({ beganAgo = MINUTE + SECONDS_RECORDED * 1000, ...changed }: RecordingAsked = {}) {
      const fields = { council: COUNCIL, meetingId: 7, startedAtMs: STARTED, ...changed };
      return writeARecording(runFolder, bench.now - beganAgo, fields);
    },

    job(changed: Partial<FinishingJobParts> = {}): FinishingRun {
      return createFinishingJob({
        runFolder,
        addresses: { vorbelsAddress: vorbels.address, uploadAddress: uploads.address },
        vorbelsAt: createFinishingVorbels,
        newWire: createUploadWire,
        token: () => bench.token,
        broadcasting: () => bench.broadcasting,
        captureHasNotSaid: () => false,
        untouchable: async () => bench.held,
        clock: () => bench.now,
        joinParts: bench.joinParts,
        joinTold: () => ({ began() {}, ended() {} }),
        remembered: bench.remembered,
        wantingDiskSpace: bench.wantingDiskSpace,
        sendingNow: bench.sendingNow,
        metSilence: bench.metSilence,
        seenOverAtClock: bench.seenOverAtClock,
        log,
        sendingChanged() {},
        lastBytesWait() {},
        importsInProgress: () => new Set(),
        sendTheLogOwed: async () => false,
        ...changed,
      });
    },
    /** Makes one run, and gives what it said and whether it comes back. */
    async run(changed: Partial<FinishingJobParts> = {}) {
      const result = await bench.job(changed).run();
      return { result, said: bench.linesSaid() };
    },

    notesOf: ({ folder }: RecordingMadeHere) => readSendingNotes(folder),
    /** Gives the routes that vorbels was asked for since this was last called. */
    asked: (() => {
      let seen = 0;
      return () => {
        const asked = vorbels.asked.slice(seen).map(({ method, path }) => `${method} ${path}`);
        seen = vorbels.asked.length;
        return asked;
      };
    })(),
  };
  return bench;
}
