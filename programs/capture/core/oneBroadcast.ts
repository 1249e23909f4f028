/**
 * One broadcast: joins its sound path, its recorder and its link to Wowza, which know nothing of
 * one another. It is made anew at each prepare and dropped whole at the end, as its parts hold the
 * publish credential.
 */
import { createRecorder, type Recorder } from '../recording/recorder.ts';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import type { SoundLevel } from '../sound/meter.ts';
import {
  createSoundPath,
  type SoundPath,
  type SoundPathListener,
  type SwitchEnding,
} from '../sound/soundPath.ts';
import type { SecondTicks } from '../sound/ticks.ts';
import type { BroadcastCoreParts, BroadcastCoreSettings } from './broadcastCoreParts.ts';
import type { Programs } from '../sound/programs.ts';
import {
  createRecorderBegunAtGoLive,
  type RecorderBegunAtGoLive,
} from './recorderBegunAtGoLive.ts';
import { createSendingTroubles, type SendingTroubles } from '../sending/sendingTroubles.ts';
import { soundAgainstTheClock, startSoundClock, type SoundClock } from './soundClock.ts';
import { createTestRun, type SendTo, type TestRun } from './testBroadcast.ts';
import { createWowzaLink, type LinkState, type WowzaLink } from '../sending/wowzaLink.ts';

export type OneBroadcast = {
  readonly soundPath: SoundPath;
  readonly recorder: Recorder;
  /** The same recorder, when its folder is named only at go live. */
  readonly recorderBegunAtGoLive: RecorderBegunAtGoLive | null;
  readonly link: WowzaLink;
  readonly sendTo: SendTo;
  readonly test: TestRun;
  readonly sendingTroubles: SendingTroubles;
  /** What is wrong now, each trouble by its word, in the order in which they began. */
  readonly troubles: Set<string>;
  linkWhy: string;
  /** Wowza refused the broadcast before the meeting started, and the broadcast is ending for it. */
  isRefused: boolean;
  /**
   * True while the sending alone is ended. A stop closes the link too, and then the link's own
   * state is told.
   */
  linkIsBeingClosed: boolean;
  /** False before the meeting, and after a long sleep until someone says that it goes on. */
  recordsTheRoom: boolean;
  secondsUnderWay: number;
  secondsLive: number;
  recordingFolder(): string | null;
  clockLine(): string;
};

export type OneBroadcastParts = {
  readonly core: BroadcastCoreParts;
  readonly settings: BroadcastCoreSettings;
  readonly programs: Programs;
  readonly ticks: SecondTicks;
  /** The folder, or the function that names it at go live. */
  readonly recordingFolder: string | (() => string);
  readonly samplesFile: string | null;
  readonly linkChanged: (state: LinkState, why: string) => void;
  readonly isStillPrepared: () => boolean;
  readonly tell: () => void;
};

export function createOneBroadcast(parts: OneBroadcastParts): OneBroadcast {
  const { core, settings, programs, ticks } = parts;
  const { log } = core;
  const troubles = new Set<string>();
  const troublesListener = {
    trouble(word: string) {
      troubles.add(word);
      log(`trouble: ${word}`);
    },
    mended(word: string) {
      troubles.delete(word);
      log(`mended: ${word}`);
    },
  };
  let soundClock: SoundClock | null = null;

  const makeRecorder = (folder: string): Recorder =>
    createRecorder(
      folder,
      {
        ...troublesListener,
        log: (line) => log(`recorder: ${line}`),
        partBegun: (fileName, frameNumber) => core.partBegun?.(fileName, frameNumber),
        partSentToWowza: (fileName) => core.partSentToWowza?.(fileName),
      },
      {
        ticks,
        firstPartNumber: settings.firstPartNumber,
        fileSystem: core.recordingFileSystem,
      },
    );
  const { recordingFolder } = parts;
  let recorderBegunAtGoLive: RecorderBegunAtGoLive | null = null;
  let recorder: Recorder;
  if (typeof recordingFolder === 'string') {
    recorder = makeRecorder(recordingFolder);
  } else {
    const nameTheFolder = recordingFolder;
    recorderBegunAtGoLive = createRecorderBegunAtGoLive({ nameTheFolder, makeRecorder, log });
    recorder = recorderBegunAtGoLive;
  }

  const timers = { after: core.after };
  const sendTo: SendTo = { address: settings.address, credential: settings.credential };
  const link = createWowzaLink({
    makePublisher(listener) {
      if (sendTo.address === null) throw new Error('a try was asked for with nowhere to send');
      const { acknowledgementWindowBytes, firstFrameMilliseconds } = settings;
      return core.makePublisher(sendTo.address, sendTo.credential, listener, {
        acknowledgementWindowBytes,
        firstFrameMilliseconds,
      });
    },
    ticks,
    timers,
    listener: { changed: parts.linkChanged, log: (line) => log(`sending: ${line}`) },
  });

  const soundPath = createSoundPath(
    programs,
    {
      ...troublesListener,
      frame: takeAFrame,
      level: takeALevel,
      log: (line) => log(`sound: ${line}`),
      switchBegins: () => log(`at a switch, before the reader is ended, ${clockLine()}`),
      switchEnded: (ending, samplesOfZeros) =>
        log(`${switchEndedInWords(ending, samplesOfZeros)}, ${clockLine()}`),
      ...readerFailuresToldTo(core),
    },
    {
      ticks,
      timers,
      firstSource: settings.source,
      monotonicMilliseconds: core.monotonicMilliseconds,
      adjournmentSamples: core.adjournmentSamples ?? null,
      keepSamplesIn: parts.samplesFile,
      keepSamplesSeconds: settings.keepSamplesSeconds,
    },
  );

  const test = createTestRun({
    link,
    soundPath,
    sendTo,
    isStillPrepared: parts.isStillPrepared,
    tell: parts.tell,
    log,
  });

  /**
   * Never waits for the disk or the network: the recorder queues the frame, and the link sends or
   * counts it.
   */
  function takeAFrame(frame: SoundFrame): void {
    // These are a test's, or what the encoder still held as the gate closed. After a night's sleep,
    // a part of such frames would make the recording seem to be a moment old.
    if (frame.from === 'room' && !broadcast.recordsTheRoom) {
      test.takeARoomFrame(frame);
      return;
    }
    recorder.frame(frame, link.sendsFramesNow());
    link.send(frame);
  }

  function takeALevel({ peak, average }: SoundLevel): void {
    soundClock ??= startSoundClock(core.monotonicMilliseconds(), soundPath.counts());
    core.tellLevel({ peak: finiteOrNull(peak), average: finiteOrNull(average) });
  }

  function clockLine(): string {
    return soundAgainstTheClock(soundClock, core.monotonicMilliseconds(), soundPath.counts());
  }

  const broadcast: OneBroadcast = {
    soundPath,
    recorder,
    recorderBegunAtGoLive,
    link,
    sendTo,
    test,
    troubles,
    sendingTroubles: createSendingTroubles({
      troubles,
      acknowledgementWindowBytes: settings.acknowledgementWindowBytes,
      log,
    }),
    linkWhy: '',
    isRefused: false,
    linkIsBeingClosed: false,
    recordsTheRoom: false,
    secondsUnderWay: 0,
    secondsLive: 0,
    recordingFolder: () =>
      typeof recordingFolder === 'string'
        ? recordingFolder
        : (recorderBegunAtGoLive?.folder() ?? null),
    clockLine,
  };
  return broadcast;
}

/**
 * The two listeners for a reader's failures, given only when the capture host decides when a reader
 * starts again.
 */
function readerFailuresToldTo({
  readerFailed,
  retryWaitIsOver,
}: BroadcastCoreParts): Pick<SoundPathListener, 'readerFailed' | 'retryWaitIsOver'> {
  if (!readerFailed) return {};
  return {
    readerFailed: (failure) =>
      readerFailed({ ...failure, logLines: failure.logLines.map((line) => `sound: ${line}`) }),
    retryWaitIsOver: () => retryWaitIsOver?.(),
  };
}

function switchEndedInWords(ending: SwitchEnding, samplesOfZeros: number): string {
  return ending === 'byTheNewReadersSamples'
    ? `at the new reader's first samples, with ${samplesOfZeros} samples of zeros across the switch`
    : `as a switch ends without the new reader's samples, with ${samplesOfZeros} samples of zeros across it`;
}

function finiteOrNull(decibels: number): number | null {
  return Number.isFinite(decibels) ? decibels : null;
}
