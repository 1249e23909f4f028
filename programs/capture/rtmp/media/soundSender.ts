/**
 * Sends the sound of one attempt to publish. A frame is written only when the socket holds no bytes
 * of ours. So what a slow line holds up waits here, where the oldest frames can be left out.
 */
import {
  millisecondsBeforeFrame,
  SAMPLE_RATE,
  SAMPLES_IN_A_FRAME,
  type SoundFrame,
} from '../../../shared/sound/soundFormat.ts';
import { frameBody } from './audioMessages.ts';
import { createFrameQueue } from './frameQueue.ts';

export type SoundSenderWay = {
  /** The timestamp of the first frame sent. */
  firstFrameMilliseconds: number;
  socketIsClear(): boolean;
  writeAudio(timestamp: number, body: Uint8Array): void;
  log(line: string): void;
};

export type SoundSender = {
  give(frame: SoundFrame): void;
  writeWhatCanGo(): void;
  /** Writes the oldest frame, whatever the socket holds. */
  writeOne(): void;
  /** Gives how many frames were left out. */
  leaveOutWhatWaits(): number;
  /** Logs the frames left out since the last frame was written, if there were any. */
  logFramesLeftOut(): void;
  waiting(): number;
  /** The oldest waiting frame's timestamp, or null. */
  nextTimestamp(): number | null;
  /** Where the sound that was sent begins on the sound path's clock; null until some was. */
  firstSoundMilliseconds(): number | null;
  framesSent(): number;
  framesNotSent(): number;
};

export function createSoundSender(way: SoundSenderWay): SoundSender {
  const queue = createFrameQueue();
  let framesSent = 0;
  let framesNotSent = 0;
  let firstNumber: number | null = null;
  let leftOut: { first: number; last: number; count: number } | null = null;

  /**
   * Worked out from the frame's number and not from a count, so that missing sound leaves its gap.
   */
  function timestampOf(frame: SoundFrame): number {
    const frames = frame.number - (firstNumber ?? frame.number);
    return way.firstFrameMilliseconds + millisecondsBeforeFrame(frames);
  }

  function noteLeftOut({ number }: SoundFrame): void {
    framesNotSent += 1;
    if (leftOut === null) {
      leftOut = { first: number, last: number, count: 1 };
      way.log(
        `the connection is behind: frames are being left out, beginning with number ${number}`,
      );
    } else {
      leftOut.last = number;
      leftOut.count += 1;
    }
  }

  function logFramesLeftOut(): void {
    if (leftOut === null) return;
    const { first, last, count } = leftOut;
    leftOut = null;
    way.log(`${count} frames were left out, numbers ${first} to ${last}`);
  }

  function writeOne(): void {
    const frame = queue.takeOldest();
    if (frame === null) return;
    firstNumber ??= frame.number;
    framesSent += 1;
    way.writeAudio(timestampOf(frame), frameBody(frame.sound));
    logFramesLeftOut();
  }

  function writeWhatCanGo(): void {
    while (queue.waiting() > 0 && way.socketIsClear()) writeOne();
  }

  return {
    give(frame) {
      const pushedOut = queue.add(frame);
      if (pushedOut !== null) noteLeftOut(pushedOut);
      writeWhatCanGo();
    },
    writeWhatCanGo,
    writeOne,
    leaveOutWhatWaits() {
      const count = queue.waiting();
      while (queue.takeOldest() !== null) framesNotSent += 1;
      return count;
    },
    logFramesLeftOut,
    waiting: () => queue.waiting(),
    nextTimestamp() {
      const next = queue.oldest();
      return next === null ? null : timestampOf(next);
    },
    // Not rounded: a picture's time is worked out from it.
    firstSoundMilliseconds: () =>
      firstNumber === null ? null : (firstNumber * SAMPLES_IN_A_FRAME * 1000) / SAMPLE_RATE,
    framesSent: () => framesSent,
    framesNotSent: () => framesNotSent,
  };
}
