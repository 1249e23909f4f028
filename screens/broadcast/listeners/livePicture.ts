/** The latest still picture of the meeting that vorbels has. */
import { every, type Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { LivePictureNow } from '../../vorbels/broadcasts/monitor.ts';
import type { StreamHealth } from '../../vorbels/broadcasts/streamHealth.ts';

/**
 * The age counts from when this device got the picture, not from when the picture was taken.
 */
export type LivePictureState = LivePictureNow & { ageSeconds: number };

export type LivePictureParts = {
  readLivePicture(): Promise<LivePictureNow>;
  readStreamHealth(): Promise<StreamHealth | null>;
  timers: Timers;
  /**
   * Gives milliseconds. Ages are differences between two of its values, so it must not jump when
   * the device's clock is set.
   */
  monotonicNow(): number;
};

const READ_EVERY_MILLISECONDS = 30_000;
const AGE_STEP_MILLISECONDS = 1000;

export const NO_PICTURE: LivePictureState = { shows: 'nothing', ageSeconds: 0 };

/**
 * Two timers share one store: the slow one replaces the picture and sets its age to 0, and the
 * fast one changes the age alone. The first reading starts at once.
 */
export function createLivePicture(
  parts: LivePictureParts,
): Readable<LivePictureState> & { end(): void } {
  const { timers, monotonicNow } = parts;
  const picture = createStore(NO_PICTURE);
  let readAt = 0;
  let hasEnded = false;

  async function look(): Promise<LivePictureNow> {
    const found = await parts.readLivePicture();
    if (found.shows !== 'signalArriving') return found;
    // vorbels also reports `signalArriving` for a stream without a picture, so the stream is asked
    // too.
    const stream = await parts.readStreamHealth().catch(() => null);
    // A health reading that failed or gave null counts as no picture.
    return stream?.pictureArriving === true ? found : { shows: 'nothing' };
  }

  async function read(): Promise<void> {
    const found = await look();
    if (hasEnded) return;
    // Set after the wait, so the time that the request took is not part of the age.
    readAt = monotonicNow();
    picture.set({ ...found, ageSeconds: 0 });
  }

  function growOlder(): void {
    // Without a frame there is nothing to age, and the store is left alone.
    if (picture.state().shows !== 'frame') return;
    const ageSeconds = Math.floor((monotonicNow() - readAt) / 1000);
    picture.set({ ...picture.state(), ageSeconds });
  }

  void read();
  const endings = [
    every(timers, READ_EVERY_MILLISECONDS, () => void read()),
    every(timers, AGE_STEP_MILLISECONDS, growOlder),
  ];
  return {
    state: picture.state,
    subscribe: picture.subscribe,
    end() {
      // Keeps a reading that is still under way from changing the store after the end.
      hasEnded = true;
      for (const end of endings) end();
    },
  };
}
