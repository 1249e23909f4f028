/**
 * Sends the picture of one attempt to publish, in time with its sound. A decoder can begin only at
 * a keyframe, and only after the sequence header, so whatever is left out is left out up to the
 * next keyframe, and the header goes in front of that one again.
 *
 * No broadcast uses this yet, as the application has no source of pictures. When it gets one, the
 * picture's timing beside the sound is solved here.
 */
import type { PictureCounts, PictureMessage } from '../publishing.ts';
import { isKeyframe, isSequenceHeader } from './videoMessages.ts';

export type VideoSenderWay = {
  firstFrameMilliseconds: number;
  /** Where the sound that was sent begins on the sound path's clock; null until some was. */
  firstSoundMilliseconds(): number | null;
  writeVideo(timestamp: number, body: Uint8Array): void;
  log(line: string): void;
};

export type VideoSender = {
  give(message: PictureMessage, publishing: boolean): void;
  /** Wowza accepted the publish. */
  accepted(): void;
  /** The first waiting item's timestamp, or null. */
  nextTimestamp(): number | null;
  writeOne(): void;
  /** Gives how many frames were left out, headers not counted. */
  leaveOutWhatWaits(): number;
  waiting(): number;
  counts(): PictureCounts;
};

type Item = { timestamp: number; body: Uint8Array; isHeader: boolean };

const PICTURE_FRAMES_THAT_MAY_WAIT = 120;
const PICTURE_THAT_MAY_WAIT_MILLISECONDS = 2000;

export function createVideoSender(way: VideoSenderWay): VideoSender {
  const queue: Item[] = [];
  const counts: PictureCounts = { framesSent: 0, framesNotSent: 0, headersSent: 0 };
  let header: Uint8Array | null = null;
  let headerIsDue = false;
  let waitsForAKeyframe = true;
  let lastTimestamp = 0;
  let beingBehindWasLogged = false;

  function write({ timestamp, body, isHeader }: Item): void {
    if (isHeader) counts.headersSent += 1;
    else counts.framesSent += 1;
    way.writeVideo(timestamp, body);
  }

  function leaveOutWhatWaits(): number {
    const frames = queue.splice(0).filter((item) => !item.isHeader).length;
    counts.framesNotSent += frames;
    return frames;
  }

  function isBehind(): boolean {
    const behindBy = lastTimestamp - (queue[0]?.timestamp ?? lastTimestamp);
    return (
      queue.length > PICTURE_FRAMES_THAT_MAY_WAIT || behindBy > PICTURE_THAT_MAY_WAIT_MILLISECONDS
    );
  }

  return {
    give({ body, atMilliseconds }, publishing) {
      if (isSequenceHeader(body)) {
        header = body;
        headerIsDue = true;
        waitsForAKeyframe = true;
        return;
      }
      const firstSound = way.firstSoundMilliseconds();
      if (!publishing || firstSound === null) {
        waitsForAKeyframe = true;
        if (publishing) counts.framesNotSent += 1;
        return;
      }
      const isAKeyframe = isKeyframe(body);
      if (waitsForAKeyframe && !isAKeyframe) {
        counts.framesNotSent += 1;
        return;
      }
      waitsForAKeyframe = false;
      const timestamp = Math.round(way.firstFrameMilliseconds + atMilliseconds - firstSound);
      lastTimestamp = Math.max(0, timestamp, lastTimestamp);
      if (isAKeyframe && header !== null && headerIsDue) {
        queue.push({ timestamp: lastTimestamp, body: header, isHeader: true });
        headerIsDue = false;
      }
      queue.push({ timestamp: lastTimestamp, body, isHeader: false });

      if (isBehind()) {
        const frames = leaveOutWhatWaits();
        waitsForAKeyframe = true;
        headerIsDue = true;
        if (beingBehindWasLogged) return;
        beingBehindWasLogged = true;
        way.log(
          `the connection is behind: ${frames} picture frames were left out, and the picture starts again at the next keyframe`,
        );
      } else if (isAKeyframe) {
        beingBehindWasLogged = false;
      }
    },

    accepted() {
      waitsForAKeyframe = true;
      if (header === null) return;
      headerIsDue = false;
      write({ timestamp: 0, body: header, isHeader: true });
    },

    nextTimestamp: () => queue[0]?.timestamp ?? null,
    writeOne() {
      const item = queue.shift();
      if (item !== undefined) write(item);
    },
    leaveOutWhatWaits,
    waiting: () => queue.length,
    counts: () => ({ ...counts }),
  };
}
