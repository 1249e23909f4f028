/** The latest still picture that vorbels has of the meeting. */
import { every, type Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { LivePictureNow } from '../../vorbels/broadcasts/monitor.ts';
import type { StreamHealth } from '../../vorbels/broadcasts/streamHealth.ts';

export type LivePictureState = LivePictureNow & { ageSeconds: number };

export type LivePictureParts = {
  council: string;
  currentSessionToken(): Promise<string | null>;
  readLivePicture(token: string, council: string): Promise<LivePictureNow>;
  readStreamHealth(council: string): Promise<StreamHealth | null>;
  timers: Timers;
  monotonicNow(): number;
};

const READ_EVERY_MILLISECONDS = 30_000;
const AGE_STEP_MILLISECONDS = 1000;

export const NO_PICTURE: LivePictureState = { shows: 'nothing', ageSeconds: 0 };

export function createLivePicture(
  parts: LivePictureParts,
): Readable<LivePictureState> & { end(): void } {
  const { council, timers, monotonicNow } = parts;
  const picture = createStore(NO_PICTURE);
  let readAt = 0;
  let hasEnded = false;

  async function look(token: string): Promise<LivePictureNow> {
    const found = await parts.readLivePicture(token, council);
    if (found.shows !== 'signalArriving') return found;
    // vorbels says so of a stream without a picture too.
    const stream = await parts.readStreamHealth(council).catch(() => null);
    return stream?.pictureArriving === true ? found : { shows: 'nothing' };
  }

  async function read(): Promise<void> {
    const token = await parts.currentSessionToken().catch(() => null);
    if (token === null) return;
    const found = await look(token);
    if (hasEnded) return;
    readAt = monotonicNow();
    picture.set({ ...found, ageSeconds: 0 });
  }

  function growOlder(): void {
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
      hasEnded = true;
      for (const end of endings) end();
    },
  };
}
