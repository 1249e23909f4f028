/**
 * The finishing process: a child of the main process, as a join reads and writes whole recordings for
 * seconds on end. This is its start, in order; then it works until the line to the main process closes.
 */
import { mkdir } from 'node:fs/promises';
import { traceOf } from '../../shared/errors.ts';
import { ffmpegForTheApp } from '../../shared/processes/appFfmpeg.ts';
import {
  argumentOf,
  EXIT_CODE_ON_AN_ERROR,
  EXIT_CODE_WHEN_ASKED,
  lineToTheMainProcess,
} from '../../shared/processes/childProcess.ts';
import { thisComputer } from '../../shared/processes/computer.ts';
import { ffmpegPlacesOn } from '../../shared/processes/whichFfmpeg.ts';
import {
  PACKED_FFMPEG_ARGUMENT,
  RESOURCES_FOLDER_ARGUMENT,
  RUN_FOLDER_ARGUMENT,
} from '../../../protocol/captureProtocol.ts';
import type { MessageFromTheFinishing } from '../../../protocol/finishMessages.ts';
import { getReadyToConnect } from '../../shared/ways/readyToConnect.ts';
import { takeMessages } from './messagesTaken.ts';

/** Throws when the process can't start. */
export async function runTheFinishingProcess(): Promise<void> {
  const line = lineToTheMainProcess<MessageFromTheFinishing>();
  const runFolder = argumentOf(RUN_FOLDER_ARGUMENT);
  if (!runFolder) {
    throw new Error(`the finishing process was started without ${RUN_FOLDER_ARGUMENT}`);
  }
  await mkdir(runFolder, { recursive: true });

  const { platform, arch: architecture } = process;
  const ffmpeg = ffmpegForTheApp(
    ffmpegPlacesOn(
      thisComputer,
      argumentOf(PACKED_FFMPEG_ARGUMENT),
      argumentOf(RESOURCES_FOLDER_ARGUMENT),
    ),
  );
  const ffmpegInWords = ffmpeg
    ? `${ffmpeg.path} (${ffmpeg.from})`
    : 'none: no recording can be joined';
  const messages = takeMessages({
    runFolder,
    ffmpegPath: ffmpeg?.path ?? null,
    post: line.post,
  });
  const { log } = messages;
  log(
    `the finishing process is started: process ${process.pid}, ${process.release.name} ${process.version}, ${platform} ${architecture}`,
  );
  // This comes before anything connects.
  log(getReadyToConnect());
  log(`the finishing process joins with ${ffmpegInWords}`);

  async function leave(exitCode: number): Promise<void> {
    await messages.close();
    process.exit(exitCode);
  }
  // Nothing is stopped first, as the next process does a half-finished join again.
  const leaveOnAnError = (error: unknown): void => {
    log(`an error nobody expected: ${traceOf(error)}`);
    void leave(EXIT_CODE_ON_AN_ERROR);
  };
  process.on('uncaughtException', leaveOnAnError);
  process.on('unhandledRejection', leaveOnAnError);
  line.onClosed(() => void leave(EXIT_CODE_WHEN_ASKED));
  process.on('SIGINT', () =>
    log(
      'the finishing process was sent an interrupt, and carries on: the main process says when to stop',
    ),
  );
  line.onMessage(messages.take);
  messages.ready(process.pid, ffmpegInWords);
}
