/**
 * The capture host on a bench: the real core over scripted programs and publisher, a vorbels that
 * answers when a test says so, ticks by hand, and two clocks that can be moved apart.
 */
import { onTestFinished } from 'vitest';
import {
  NOT_CAPTURING,
  type BroadcastToPrepare,
  type CaptureStatus,
} from '../../protocol/captureProtocol.ts';
import { createCaptureHost } from '../../programs/capture/host/captureHost.ts';
import type {
  CaptureHost,
  CaptureHostParts,
} from '../../programs/capture/host/captureHostParts.ts';
import type { VorbelsStreamAnswer } from '../../programs/capture/onAir/streamAnswer.ts';
import type { ControlRow } from '../../protocol/controlRow.ts';
import type { VorbelsWatchListener } from '../../programs/capture/onAir/vorbelsWatch.ts';
import { readNotes, type NotesOfARecording } from '../../programs/recordings/recordingNotes.ts';
import { recordingFolder } from '../../programs/recordings/recordingsFolder.ts';
import { THE_TONE } from '../../programs/capture/sound/soundSource.ts';
import { createHandTicks } from '../handTicks.ts';
import { createHandTimers } from '../handTimers.ts';
import { createScriptedPrograms } from './scriptedPrograms.ts';
import { createScriptedPublishers } from './scriptedPublishers.ts';
import { temporaryFolder } from '../temporaryFolder.ts';
import { until } from '../until.ts';

/** 14 October 2026, 09:05 UTC. */
export const BENCH_OPENS_AT_CLOCK = Date.UTC(2026, 9, 14, 9, 5);

/** A second is a little less than 47 frames. */
const FRAMES_PAST_A_SECOND = 47;

export const MEETING_TO_PREPARE: BroadcastToPrepare = {
  vorbelsAddress: 'https://vorbels.example',
  council: 'abc',
  meetingId: 12,
  meetingTitle: 'Planning',
  publishAddress: 'rtmps://wowza.example/live/abc',
  publishUser: 'user',
  publishPassword: 'cathedral',
};

export type HostBench = ReturnType<typeof createHostBench>;

/** Makes a bench. Another one made later in the same run folder plays the next capture process. */
export function createHostBench(
  given: Partial<CaptureHostParts> = {},
  opensAtClock = BENCH_OPENS_AT_CLOCK,
) {
  const runFolder = given.runFolder ?? temporaryFolder();
  const clocks = { wall: opensAtClock, monotonic: 0, bootedAt: BENCH_OPENS_AT_CLOCK - 1e6 };
  const ticks = createHandTicks();
  const timers = createHandTimers();
  const programs = createScriptedPrograms();
  const lines: string[] = [];
  const told: CaptureStatus[] = [];
  const publishers = createScriptedPublishers();
  /** What the broadcast under way asks of vorbels, by the names of the watch's operations. */
  const asked: string[] = [];
  const windowShown: number[] = [];
  let vorbels: VorbelsWatchListener | null = null;
  let rowQuestions = 0;

  const note = (what: string) => () => void asked.push(what);

  const parts: CaptureHostParts = {
    runFolder,
    platform: 'linux',
    ticks,
    chooseTheSource: async () => ({ source: THE_TONE }),
    listTheInputs: async () => ({ inputs: [], why: '' }),
    freeBytes: async () => 1e12,
    condition: () => ({ onBattery: null, batteryPercent: null, thermalState: null }),
    programsFor: () => programs,
    makePublisher: publishers.makePublisher,
    watchVorbels(_vorbelsAddress, _council, listener) {
      vorbels = listener;
      return {
        watchTheControlRow: note('watchTheControlRow'),
        watchTheStream: note('watchTheStream'),
        askForTheControlRowOnce: note('askForTheControlRowOnce'),
        askWhenTheBroadcastStarted: note('askWhenTheBroadcastStarted'),
        stopWatching: note('stopWatching'),
        shutDown: note('shutDown'),
        rowQuestionsAsked: () => rowQuestions,
      };
    },
    log: (line) => void lines.push(line),
    tell: (status) => void told.push(status),
    tellLevel() {},
    monotonicMilliseconds: () => clocks.monotonic,
    wallClockMilliseconds: () => clocks.wall,
    memoryInUseBytes: () => 0,
    notesClocks: {
      clockMilliseconds: () => clocks.wall,
      sinceBootMilliseconds: () => clocks.wall - clocks.bootedAt,
      processId: 'this capture',
      processMilliseconds: () => clocks.monotonic,
    },
    lastWokeAtClock: async () => 0,
    powerEventsAfter: async () => ({ first: null, highest: 0 }),
    powerEventsTakenInAtTheStart: 0,
    writerMayStillBeRunning: () => false,
    noteTheRecording() {},
    showTheWindow: () => void windowShown.push(clocks.wall),
    after: (milliseconds, run) => timers.after(milliseconds, run),
    adjournmentSamples: null,
    checkTheNetwork: async () => [],
    ...given,
  };
  const host: CaptureHost = createCaptureHost(parts);
  onTestFinished(() => host.stopEverything('the test is over'));

  const nextRowQuestion = () => (rowQuestions += 1);

  const bench = {
    host,
    runFolder,
    clocks,
    programs,
    lines,
    told,
    tries: publishers.tries,
    asked,
    windowShown,

    /** Lets seconds pass in which the process runs: both clocks go on with each tick. */
    tick(times = 1): void {
      for (let tick = 0; tick < times; tick += 1) {
        bench.pass(1000);
        ticks.tick();
      }
    },
    /** Lets time pass in which the process does not run. */
    pass(milliseconds: number): void {
      clocks.wall += milliseconds;
      clocks.monotonic += milliseconds;
      timers.pass(milliseconds);
    },
    lastTry: publishers.lastTry,
    said: (text: string): boolean => lines.some((line) => line.includes(text)),

    vorbelsSaysOfTheStream(
      answer: Partial<VorbelsStreamAnswer> | null,
      meanwhile = () => {},
    ): void {
      vorbels?.onStreamAsked();
      meanwhile();
      vorbels?.onStreamAnswer(
        answer && {
          state: 'live',
          checkedAt: `${clocks.wall}`,
          bytesInRate: 8000,
          pushConnected: true,
          ...answer,
        },
      );
    },
    /** The number of a question that vorbels has yet to answer. */
    nextRowQuestion,
    vorbelsShows(row: Partial<ControlRow> | null, questionNumber = nextRowQuestion()): void {
      vorbels?.onControlRow(
        row && {
          action: 'streaming',
          meetingId: MEETING_TO_PREPARE.meetingId,
          lastMeetingId: null,
          public: true,
          startedAtMs: 0,
          ...row,
        },
        questionNumber,
      );
    },
    vorbelsSaysOfTheStart(startedAtMs: number): void {
      vorbels?.onAnswerAboutTheStart({
        action: 'streaming',
        meetingId: MEETING_TO_PREPARE.meetingId,
        lastMeetingId: null,
        public: true,
        startedAtMs,
      });
    },

    async prepare(): Promise<void> {
      const answer = await host.prepare(MEETING_TO_PREPARE);
      if (!answer.ok) throw new Error(answer.message);
      bench.lastTry().accepted();
    },
    async goLive(): Promise<void> {
      await bench.prepare();
      const answer = host.goLive();
      if (!answer.ok) throw new Error(answer.message);
    },
    /** Gives this many seconds of the room's sound, all the way to the recorder. */
    async record(seconds: number, sample?: number): Promise<void> {
      const wanted = host.status().recordedSeconds + seconds;
      programs.readFrames(seconds * FRAMES_PAST_A_SECOND, sample);
      await until('the sound', () => host.status().recordedSeconds >= wanted);
    },
    /** Waits until the last status is told. */
    over: () => until('the end', () => told.at(-1) === NOT_CAPTURING),
    /** Reads the notes on the disk of the recording that the last status names. */
    async notes(
      id = told.findLast((status) => status.recording)?.recording,
    ): Promise<NotesOfARecording> {
      const notes = await readNotes(recordingFolder(runFolder, id ?? ''));
      if (notes === null) throw new Error(`${id} has no notes`);
      return notes;
    },
  };
  return bench;
}
