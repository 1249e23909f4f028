/** What always holds, whatever happens: checked on each status that is told and each second. */
import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { NO_INPUT, type CaptureStatus } from '../../../protocol/captureProtocol.ts';
import { notesFromJson } from '../../../programs/recordings/recordingNotes.ts';
import { recordingFolder } from '../../../programs/recordings/recordingsFolder.ts';
import { readAdtsFrames } from '../../../programs/shared/sound/adts.ts';
import { SAMPLES_IN_A_FRAME, SAMPLE_RATE } from '../../../programs/shared/sound/soundFormat.ts';
import type { SimulatedCapture, Surroundings } from './simulatedCapture.ts';

export type Promises = {
  lineWritten(line: string): void;
  told(status: CaptureStatus): void;
  /** Called when, for some seconds from now, sound may be recorded with gaps or not at all. */
  soundIsTroubled(): void;
  diskIsTroubled(): void;
  /** Called for every recording that the officer was told is stopped. */
  stopAnswered(recording: string, by: SimulatedCapture, writesAskedBefore: number): void;
  isStopped(recording: string): boolean;
  captureLost(capture: SimulatedCapture): void;
};

/** An answer is fresh for 8 s, and judged at the next tick. */
const ON_AIR_RESTS_ON_AN_ANSWER_WITHIN_MILLISECONDS = 10_000;
const A_TICK_MILLISECONDS = 1000;
/** Within this time programs are started again, inputs listed, and a new part tried. */
const SOUND_IS_TROUBLED_FOR_MILLISECONDS = 40_000;
const RECORDED_AT_LEAST_EVERY_MILLISECONDS = 12_000;

export function createPromises(surroundings: Surroundings): Promises {
  const { time, computer, disk, wowza, vorbels, broken } = surroundings;
  const stops = new Map<string, { by: SimulatedCapture; writesAskedBefore: number }>();
  let isEnding = false;
  let soundTroubledAt = -Infinity;
  let diskTroubledAt = -Infinity;
  /** Null unless a question waits. */
  let framesSentAtTheQuestion: number | null = null;
  let recordedLast = { at: 0, bytes: 0 };

  const isSince = (then: number, milliseconds: number) => time.now() - then <= milliseconds;

  function checkThatListenersHearIt(): void {
    const { askedAt, cameAt } = vorbels.lastSaidOnAir();
    const runsSince = computer.runsSince();
    // A process that did not run for a while knows nothing of it until its next tick.
    if (isSince(runsSince, A_TICK_MILLISECONDS)) return;
    const isFresh =
      isSince(cameAt, ON_AIR_RESTS_ON_AN_ANSWER_WITHIN_MILLISECONDS) &&
      askedAt >= Math.max(wowza.lastAcceptedAt(), runsSince);
    if (!isFresh) broken('"on air" has a fresh answer behind it');
  }

  function checkThatItIsRecorded({ phase, inputInUse }: CaptureStatus): void {
    const bytes = disk.soundBytesWritten();
    const mayPause =
      phase !== 'live' ||
      isEnding ||
      disk.isFull ||
      disk.isSlow ||
      ('setting' in computer.sourceChoice && inputInUse === NO_INPUT) ||
      isSince(soundTroubledAt, SOUND_IS_TROUBLED_FOR_MILLISECONDS);
    if (mayPause || bytes > recordedLast.bytes) {
      recordedLast = { at: time.now(), bytes };
    } else if (!isSince(recordedLast.at, RECORDED_AT_LEAST_EVERY_MILLISECONDS)) {
      broken('a live meeting is recorded while the microphone, the programs and the disk work');
    }
  }

  function checkWhatIsOnTheDisk({ recording, recordedSeconds, ended }: CaptureStatus): void {
    const folder = recordingFolder(computer.runFolder, recording ?? '');
    const files = readdirSync(folder);
    // With the disk full from its beginning to its end, a recording has no notes.
    if (!files.includes('journal.json')) return;
    const notes = notesFromJson(readFileSync(join(folder, 'journal.json'), 'utf8'));
    const saysStopped =
      notes?.state === 'stopped' || files.some((file) => file.startsWith('stopped'));
    if (stops.has(recording ?? '') && !saysStopped) {
      broken('idle is told once the Stop is on the disk');
    }
    const framesIn = (file: string) =>
      readAdtsFrames(readFileSync(join(folder, file))).frames.length;
    const parts = notes?.parts.filter(({ file }) => files.includes(file)) ?? [];
    const frames = parts.reduce((sum, { file }) => sum + framesIn(file), 0);
    const seconds = Math.floor((frames * SAMPLES_IN_A_FRAME) / SAMPLE_RATE);
    const notesAreWhole =
      !disk.isFull && !isSince(diskTroubledAt, SOUND_IS_TROUBLED_FOR_MILLISECONDS);
    // What was recorded since the loss of a meeting given up is no part of it.
    if (ended !== 'notCarriedOn' && notesAreWhole && recordedSeconds > seconds) {
      broken(`what is said to be recorded is on the disk: ${recordedSeconds} s, ${seconds} s`);
    }
    const evidence = notes?.evidence;
    if (evidence?.partFailed === false && evidence.framesRecorded !== frames) {
      broken(`the evidence counts what is on the disk: ${evidence.framesRecorded}, ${frames}`);
    }
  }

  return {
    lineWritten(line) {
      // No status says that a broadcast is ending: its phase stays for the seconds that this takes.
      if (line.startsWith('ending the broadcast')) isEnding = true;
      if (/FRAMES ARE NOT ALL|DO NOT AGREE/.test(line)) broken('every frame is accounted for');
      if (line.includes('cathedral')) broken('no log line holds the password');
    },
    told(status) {
      const { phase, link, onAir, answerWanted, ended, recording } = status;
      if (phase === 'idle') isEnding = false;
      if (phase === 'live' && answerWanted !== null)
        broken('nothing is live while a question waits');
      if (phase !== 'idle' && !isEnding) {
        if (link === 'connected' && !wowza.isConnected())
          broken('a connection that is told is there');
        if (onAir === 'onAir') checkThatListenersHearIt();
      }
      const aQuestionWaits = phase === 'resuming' && answerWanted !== null;
      framesSentAtTheQuestion = aQuestionWaits
        ? (framesSentAtTheQuestion ?? wowza.framesSent())
        : null;
      if (wowza.framesSent() > (framesSentAtTheQuestion ?? Infinity)) {
        broken('nothing is sent while a question waits');
      }
      checkThatItIsRecorded(status);
      if (ended !== null && recording !== null) checkWhatIsOnTheDisk(status);
    },
    soundIsTroubled: () => void (soundTroubledAt = time.now()),
    diskIsTroubled: () => void (soundTroubledAt = diskTroubledAt = time.now()),
    stopAnswered: (recording, by, writesAskedBefore) =>
      void stops.set(recording, { by, writesAskedBefore }),
    isStopped: (recording) => stops.has(recording),
    captureLost(capture) {
      isEnding = false;
      soundTroubledAt = time.now();
      const { settled } = capture.writesOfNotes();
      for (const [recording, { by, writesAskedBefore }] of stops) {
        // The Stop was lost on its way to the disk, as any press can be.
        if (by === capture && settled <= writesAskedBefore) stops.delete(recording);
      }
    },
  };
}
