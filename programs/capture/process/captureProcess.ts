/**
 * The capture process is a process of its own, so that nothing that the main process or the screens
 * do can hold the sound up. This is its start, in order; then it answers calls and tells its status
 * until the line to the main process closes.
 */
import { mkdir } from 'node:fs/promises';
import { release, version } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { createCaptureLog, LOG_FILE_NAME } from '../../shared/files/captureLog.ts';
import { freeBytesFor } from '../../shared/files/freeBytes.ts';
import { powerEventsAfter } from '../../shared/files/powerEventsFile.ts';
import {
  argumentOf,
  EXIT_CODE_WHEN_ASKED,
  lineToTheMainProcess,
} from '../../shared/processes/childProcess.ts';
import { thisComputer, type Computer } from '../../shared/processes/computer.ts';
import { APP_BUILD, APP_VERSION } from '../../../protocol/appVersion.ts';
import type { MessageFromTheCapture } from '../../../protocol/captureMessages.ts';
import {
  ADJOURNMENT_SOUND_FILE,
  PACKED_FFMPEG_ARGUMENT,
  RESOURCES_FOLDER_ARGUMENT,
  RUN_FOLDER_ARGUMENT,
  SOUNDS_FOLDER_ARGUMENT,
} from '../../../protocol/captureProtocol.ts';
import { createRedactor } from './redaction.ts';
import { BYTES_IN_A_SAMPLE } from '../../shared/sound/soundFormat.ts';
import { realTimers } from '../../../tools/timers.ts';
import { getReadyToConnect } from '../../shared/ways/readyToConnect.ts';
import { waysTo } from '../../shared/ways/waysHeld.ts';
import { createCallAnswers } from './callAnswers.ts';
import { startPublisherThread, type MakePublisher } from '../sending/publisherThread.ts';
import { keepTheCondition } from './computersCondition.ts';
import { createCaptureHost } from '../host/captureHost.ts';
import { lastWokeReaderFor } from '../host/losses/lastWake.ts';
import { createLeaving } from './leaving.ts';
import { takeMessages } from './messagesTaken.ts';
import { checkTheNetwork } from '../networkCheck/networkCheck.ts';
import { oneLookupAtATime } from '../onAir/oneLookupAtATime.ts';
import { createVorbelsWatch } from '../onAir/vorbelsWatch.ts';
import { newCaptureProcessId, realNotesClocks } from '../../recordings/notesClocks.ts';
import { programReaderFor } from '../../recordings/running/programReader.ts';
import {
  aWriterMayStillBeRunning,
  endWhatWasLeftBehind,
} from '../../recordings/running/programsLeftBehind.ts';
import { readNotes } from '../../recordings/recordingNotes.ts';
import { isAnId, recordingFolder } from '../../recordings/recordingsFolder.ts';
import { createRunningFile } from '../../recordings/running/runningFile.ts';
import { readTheAdjournmentSound } from '../sound/adjournmentSound.ts';
import { startSecondTicks } from '../sound/ticks.ts';
import { createSoundPrograms } from './soundPrograms.ts';

/** Throws when the start fails. */
export async function runTheCaptureProcess(computer: Computer = thisComputer): Promise<void> {
  const line = lineToTheMainProcess<MessageFromTheCapture>();
  const runFolder = argumentOf(RUN_FOLDER_ARGUMENT);
  if (!runFolder) throw new Error(`the capture process was started without ${RUN_FOLDER_ARGUMENT}`);
  await mkdir(runFolder, { recursive: true });

  const redactor = createRedactor();
  const capturesLog = createCaptureLog(join(runFolder, LOG_FILE_NAME), (written) =>
    line.post({ kind: 'log', line: written }),
  );
  const log = (text: string): void => capturesLog.line(redactor.redact(text));
  const ticks = startSecondTicks();
  const thread = startPublisherThread(log);
  const condition = keepTheCondition(log);
  const lookUp = oneLookupAtATime();
  const { platform, architecture } = computer;
  log(
    `the capture process is started: process ${process.pid}, ${process.release.name} ${process.version}, ${platform} ${architecture}`,
  );
  log(`Ondraval ${APP_VERSION} (build ${APP_BUILD}) on ${version()} (${release()})`);
  // Comes before anything connects, as it sets whom this process trusts.
  log(getReadyToConnect());

  const captureId = newCaptureProcessId();
  // An earlier capture's ffmpeg must end before a new one opens the microphone.
  const stillRunning = await endWhatWasLeftBehind({
    runFolder,
    reader: programReaderFor(platform),
    log,
    notesLastWrittenAt: (recording) => notesLastWrittenAt(runFolder, recording),
    clockMilliseconds: Date.now,
    wait,
  });
  const running = createRunningFile(
    runFolder,
    {
      id: captureId,
      pid: process.pid,
      path: process.execPath,
      startedAtClock: Math.round(performance.timeOrigin),
      recording: null,
    },
    Date.now,
    log,
    stillRunning,
  );
  const lastWokeReader = lastWokeReaderFor(computer, log);
  // Read before the main process can tell of more: these events came before anything that this
  // process records.
  const powerEvents = await powerEventsAfter(runFolder, 0);
  if (powerEvents === 'cannotTell') {
    log(
      "the file of the computer's power events cannot be read: every meeting carried on is asked about",
    );
  }
  const programs = createSoundPrograms({
    computer,
    packedFfmpeg: argumentOf(PACKED_FFMPEG_ARGUMENT),
    resourcesFolder: argumentOf(RESOURCES_FOLDER_ARGUMENT),
    running,
    log,
    monotonicMilliseconds: () => performance.now(),
  });
  const ffmpeg = await programs.lookForFfmpeg();
  const adjournmentSamples = await adjournmentSamplesFrom(argumentOf(SOUNDS_FOLDER_ARGUMENT), log);
  const makePublisher = byTheWaysHeld(thread.makePublisher);

  const host = createCaptureHost({
    runFolder,
    platform,
    ticks,
    ...programs,
    freeBytes: () => freeBytesFor(runFolder),
    condition: () => condition.now(),
    makePublisher,
    watchVorbels: createVorbelsWatch,
    log,
    tell: (status) => line.post({ kind: 'status', status }),
    tellLevel: (level) => line.post({ kind: 'level', level }),
    monotonicMilliseconds: () => performance.now(),
    memoryInUseBytes: () => process.memoryUsage.rss(),
    wallClockMilliseconds: Date.now,
    notesClocks: realNotesClocks(captureId),
    ...lastWokeReader,
    powerEventsAfter: (takenIn) => powerEventsAfter(runFolder, takenIn),
    powerEventsTakenInAtTheStart: powerEvents === 'cannotTell' ? 0 : powerEvents.highest,
    writerMayStillBeRunning: (processIds, recording) =>
      aWriterMayStillBeRunning(stillRunning, processIds, recording),
    noteTheRecording: (recording) => running.noteTheRecording(recording),
    showTheWindow: () => line.post({ kind: 'showTheWindow' }),
    ...realTimers,
    adjournmentSamples,
    checkTheNetwork: (what) => checkTheNetwork(what, { makePublisher, log, lookUp }),
  });

  const { stopAndLeave, stopOnAnErrorNobodyExpected } = createLeaving({
    host,
    thread,
    ticks,
    capturesLog,
    log,
  });
  process.on('uncaughtException', stopOnAnErrorNobodyExpected);
  process.on('unhandledRejection', stopOnAnErrorNobodyExpected);
  process.on('SIGINT', () =>
    log(
      'the capture process was sent an interrupt, and carries on: the main process says when to stop',
    ),
  );
  line.onClosed(() => {
    log('the line to the main process has closed: stopping, and ending');
    void stopAndLeave(EXIT_CODE_WHEN_ASKED, 'the line to the main process has closed');
  });
  const answer = createCallAnswers({ host, redactor, log, line });
  line.onMessage(takeMessages({ answer, host, condition, log }));
  line.post({ kind: 'ready', processId: process.pid, ffmpeg });
}

async function notesLastWrittenAt(runFolder: string, recording: string): Promise<number | null> {
  if (!isAnId(recording)) return null;
  return (await readNotes(recordingFolder(runFolder, recording)))?.lastRanAtClock ?? null;
}

/** The sending thread keeps no table of its own, so each publish brings the ways of its host. */
function byTheWaysHeld(makePublisher: MakePublisher): MakePublisher {
  return (address, credential, listener, options) => {
    const { host, port, insideTls } = address;
    const ways = options.ways ?? (insideTls ? waysTo(host, port) : null);
    return makePublisher(address, credential, listener, ways ? { ...options, ways } : options);
  };
}

async function adjournmentSamplesFrom(
  soundsFolder: string | null,
  log: (line: string) => void,
): Promise<Uint8Array | null> {
  if (soundsFolder === null) {
    log(`no adjournment sound: the capture process was started without ${SOUNDS_FOLDER_ARGUMENT}`);
    return null;
  }
  const path = join(soundsFolder, ADJOURNMENT_SOUND_FILE);
  const sound = await readTheAdjournmentSound(path);
  if (!sound.ok) {
    log(`no adjournment sound: ${path} is not taken, as ${sound.why}`);
    return null;
  }
  const { samples } = sound;
  log(`the adjournment sound is ${path}: ${samples.length / BYTES_IN_A_SAMPLE} samples`);
  return samples;
}
