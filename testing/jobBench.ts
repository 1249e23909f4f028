/**
 * The finishing job at work on a run folder of its own: its clock, the capture and the sign-in are
 * the test's, while vorbels and ve-zevoda answer over real connections and ffmpeg joins.
 */
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { startUploadService } from '../practice/uploads/uploadService.ts';
import { startVorbels } from '../practice/vorbels/vorbels.ts';
import { addPart } from '../shell/recordings/noteOperations.ts';
import { realNotesClocks } from '../shell/recordings/notesClocks.ts';
import {
  NOTES_FILE_NAME,
  notesToJson,
  partName,
  type ComputerEvidence,
  type NotesOfARecording,
} from '../shell/recordings/recordingNotes.ts';
import { recordingFolder, recordingId } from '../shell/recordings/recordingsFolder.ts';
import { createFinishingJob } from '../shell/finish/job/finishingJob.ts';
import type { FinishingJobParts, FinishingRun } from '../shell/finish/job/finishingJobParts.ts';
import { readSendingNotes } from '../shell/finish/notes/sendingNotes.ts';
import {
  createJoinsWantingDiskSpace,
  createSendingNow,
  rememberedSinceTheAppStarted,
} from '../shell/finish/rules/sinceTheAppStarted.ts';
import { createUploadWire } from '../shell/finish/sending/uploadWire.ts';
import { createFinishingVorbels } from '../shell/finish/vorbels/finishingVorbels.ts';
import { adtsHeaderFor } from '../shell/shared/sound/adts.ts';
import { FFMPEG } from './decodedSound.ts';
import { newNotes, NO_TROUBLE_SEEN } from './newNotes.ts';
import { temporaryFolder } from './temporaryFolder.ts';

export const NOW = Date.UTC(2026, 9, 14, 20);
export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

export const COUNCIL = 'northby';
export const PERSON = 3;
/** By vorbels's clock. */
export const STARTED = 1_500_000_000_000;

/** What the encoder gives for silence: sound enough for any program that doesn't decode it. */
const FRAME = Buffer.from([...adtsHeaderFor(4), 0x01, 0x18, 0x20, 0x07]);
const FRAMES = 100;
const SECONDS = 2;

const CLEAN: ComputerEvidence = {
  ...NO_TROUBLE_SEEN,
  liveMilliseconds: SECONDS * 1000,
  framesRecorded: FRAMES,
};

export type RecordingMadeHere = { id: string; folder: string };

export async function createJobBench() {
  const runFolder = temporaryFolder();
  writeFileSync(join(runFolder, 'silent-frame-48000.aac'), FRAME);
  const vorbels = await startVorbels();
  onTestFinished(() => vorbels.close());
  const uploads = await startUploadService({
    // Made by the service itself: its look at a folder that is there can outlast a short test.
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
    /** Since they were last looked at; what the log says of one recording, without its id. */
    linesSaid: () => lines.splice(0).map((line) => line.replace(/^finishing \S+-\d+-\S+Z: /, '')),
    told,
    finishParts: { runFolder, ffmpegPath: FFMPEG, log },
    /** Those of the process, and so of every run. */
    remembered: rememberedSinceTheAppStarted((what) => void told.push(what)),
    wantingDiskSpace: createJoinsWantingDiskSpace(),
    metSilence: new Set<string>(),
    sendingNow: createSendingNow((id, isGoing) => void told.push({ id, isGoing })),

    /** A broadcast stopped a minute ago in which the capture saw no trouble, unless told otherwise. */
    aRecording(
      changed: Partial<NotesOfARecording> & { beganAgo?: number; partsRecorded?: number } = {},
    ): RecordingMadeHere & { notes: NotesOfARecording } {
      const { beganAgo = MINUTE + SECONDS * 1000, partsRecorded = 1, ...fields } = changed;
      const began = bench.now - beganAgo;
      const clocks = { ...realNotesClocks('a'), clockMilliseconds: () => began };
      const notes: NotesOfARecording = {
        ...newNotes(clocks),
        council: COUNCIL,
        meetingId: 7,
        state: 'stopped',
        startedAtMs: STARTED,
        stopPressedAtClock: began + SECONDS * 1000,
        evidence: CLEAN,
      };
      for (let number = 1; number <= partsRecorded; number += 1) {
        addPart(notes, partName(number), clocks, true);
      }
      Object.assign(notes, fields);
      const id = recordingId(notes.council, notes.meetingId, began);
      const folder = recordingFolder(runFolder, id);
      mkdirSync(folder, { recursive: true });
      for (const { file } of notes.parts) {
        writeFileSync(join(folder, file), Buffer.alloc(FRAMES * FRAME.length, FRAME));
        const written = new Date(began + SECONDS * 1000);
        utimesSync(join(folder, file), written, written);
      }
      writeFileSync(join(folder, NOTES_FILE_NAME), notesToJson(notes));
      return { id, folder, notes };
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
        finishParts: bench.finishParts,
        joinTold: () => ({ began() {}, ended() {} }),
        remembered: bench.remembered,
        wantingDiskSpace: bench.wantingDiskSpace,
        sendingNow: bench.sendingNow,
        metSilence: bench.metSilence,
        log,
        sendingChanged() {},
        importsInProgress: () => new Set(),
        sendTheLogOwed: async () => false,
        ...changed,
      });
    },
    /** One run: what it said, and whether it comes back. */
    async run(changed: Partial<FinishingJobParts> = {}) {
      const result = await bench.job(changed).run();
      return { result, said: bench.linesSaid() };
    },

    notesOf: ({ folder }: RecordingMadeHere) => readSendingNotes(folder),
    /** The routes asked of vorbels since they were last looked at. */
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
