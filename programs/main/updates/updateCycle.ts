/**
 * Looks for a newer build, downloads it, checks it and hands it over to be installed when the
 * application quits. Windows and the Mac differ only in the parts.
 *
 *     waiting ─ a look is due ─▶ looking ─ passed every check ─▶ checked ─▶ handing ─▶ ready
 *        ▲                          │                                          │
 *        └── nothing new, cut, or failed ◀──────────── not taken ──────────────┘
 *
 * A meeting comes first: while anything is under way no look and no hand-over begins, and a download
 * is cut, to begin again once nothing is.
 */
import { messageOf } from '../../shared/errors.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import { readUpdateRelease, type UpdateEnding, type UpdateRelease } from './updateRelease.ts';

export type UpdatesState = 'waiting' | 'looking' | 'checked' | 'handing' | 'ready';

export type Updates = {
  start(): void;
  /** Whether a broadcast or a send is under way. */
  busyChanged(isBusy: boolean): void;
  state(): UpdatesState;
  /** Ends all of it for good. */
  stop(): void;
};

export type UpdatesParts = {
  /** Begins each of the log's lines. */
  readonly name: string;
  readonly feed: string;
  readonly ending: UpdateEnding;
  readonly handedTo: string;
  readonly readFeed: (feed: string, cut: AbortSignal) => Promise<unknown>;
  readonly runningBuild: () => number | Promise<number>;
  /** Null, or why this copy cannot update itself. */
  readonly whyItCannotBeReplaced: (release: UpdateRelease) => Promise<string | null>;
  /** Gives the downloaded file. */
  readonly download: (release: UpdateRelease, cut: AbortSignal) => Promise<string>;
  /** Null when every check is passed. */
  readonly refusalOf: (file: string, release: UpdateRelease) => Promise<string | null>;
  readonly handOver: (file: string, release: UpdateRelease) => Promise<void>;
  /** Takes away what was downloaded. */
  readonly clearUp: () => Promise<void>;
  readonly log: (line: string) => void;
  readonly timers?: Timers;
};

type CheckedFile = { readonly file: string; readonly release: UpdateRelease };
/** Null for nothing to install. */
type Found = CheckedFile | 'cut' | null;

/**
 * The first look comes late, as signing in and the checks before a first broadcast must not wait
 * for a download.
 */
const FIRST_LOOK_AFTER_MILLISECONDS = 300_000;
const LOOK_EVERY_MILLISECONDS = 21_600_000;
const DOWNLOAD_WITHIN_MILLISECONDS = 1_800_000;

class CutForABroadcast extends Error {}

export function createUpdates(parts: UpdatesParts): Updates {
  const { name, feed, handedTo, timers = realTimers } = parts;
  const log = (line: string) => parts.log(`${name}: ${line}`);
  let state: UpdatesState = 'waiting';
  let isBusy = false;
  let isLookDue = false;
  let isStopped = false;
  let forgetTheNextLook: (() => void) | null = null;
  let cut: AbortController | null = null;
  let checked: CheckedFile | null = null;
  let clearUpsUnderWay = 0;

  function lookIn(milliseconds: number): void {
    forgetTheNextLook?.();
    forgetTheNextLook = timers.after(milliseconds, () => {
      forgetTheNextLook = null;
      isLookDue = true;
      lookIfFree();
    });
  }

  function lookIfFree(): void {
    if (!isLookDue || isBusy || isStopped || state !== 'waiting') return;
    // The next download goes into the same folder, and a slow clear-up would remove it.
    if (clearUpsUnderWay > 0) return;
    isLookDue = false;
    state = 'looking';
    void look();
  }

  async function look(): Promise<void> {
    const ownCut = new AbortController();
    cut = ownCut;
    const forgetTheLimit = timers.after(DOWNLOAD_WITHIN_MILLISECONDS, () =>
      ownCut.abort(new Error(`the download took longer than ${DOWNLOAD_WITHIN_MILLISECONDS} ms`)),
    );
    const found = await find(ownCut.signal).catch((error: unknown) => {
      if (!isStopped) log(`the look failed: ${messageOf(error)}`);
      return null;
    });
    forgetTheLimit();
    cut = null;
    if (isStopped) return;
    if (found === null || found === 'cut') {
      state = 'waiting';
      isLookDue = found === 'cut';
      if (!isLookDue) lookIn(LOOK_EVERY_MILLISECONDS);
      void clearUp();
    } else {
      state = 'checked';
      checked = found;
      handOverIfFree();
    }
  }

  async function find(cut: AbortSignal): Promise<Found> {
    const release = readUpdateRelease(await parts.readFeed(feed, cut), feed, parts.ending);
    if (typeof release === 'string') {
      log(release);
      return null;
    }
    const { build, version } = release;
    const running = await parts.runningBuild();
    if (build <= running) {
      log(`build ${running} is running and the newest is ${build}: nothing to do`);
      return null;
    }
    const whyNot = await parts.whyItCannotBeReplaced(release);
    if (whyNot !== null) {
      log(`build ${build} is out, but this copy cannot update itself: ${whyNot}`);
      return null;
    }
    log(`build ${build} (${version}) is out; downloading it`);
    const file = await downloadUnlessCut(release, cut);
    if (file === null) return 'cut';
    const refusal = await parts.refusalOf(file, release);
    if (refusal !== null) {
      log(`build ${build} was refused: ${refusal}`);
      return null;
    }
    log(`build ${build} passed every check`);
    return { file, release };
  }

  async function downloadUnlessCut(
    release: UpdateRelease,
    cut: AbortSignal,
  ): Promise<string | null> {
    try {
      return await parts.download(release, cut);
    } catch (error) {
      // A download that is cut says only that it was, and not why.
      if (!(cut.reason instanceof CutForABroadcast)) throw cut.aborted ? cut.reason : error;
      log(
        'the download was stopped, as something is under way; it is started again once nothing is',
      );
      return null;
    }
  }

  function handOverIfFree(): void {
    if (state !== 'checked' || !checked || isBusy || isStopped) return;
    state = 'handing';
    const handed = checked;
    checked = null;
    void handOver(handed);
  }

  async function handOver({ file, release }: CheckedFile): Promise<void> {
    try {
      await parts.handOver(file, release);
      state = 'ready';
      log(`build ${release.build} installs when Ondraval next quits`);
    } catch (error) {
      log(`${handedTo} did not take build ${release.build}: ${messageOf(error)}`);
      state = 'waiting';
      lookIn(LOOK_EVERY_MILLISECONDS);
    }
    void clearUp();
  }

  async function clearUp(): Promise<void> {
    clearUpsUnderWay += 1;
    // What can't be removed now is removed by the next clear-up, or at the next start.
    await parts.clearUp().catch(() => {});
    clearUpsUnderWay -= 1;
    lookIfFree();
  }

  return {
    start() {
      const minutes = FIRST_LOOK_AFTER_MILLISECONDS / 60_000;
      const hours = LOOK_EVERY_MILLISECONDS / 3_600_000;
      log(`looking at ${feed} in ${minutes} minutes, then every ${hours} hours`);
      lookIn(FIRST_LOOK_AFTER_MILLISECONDS);
    },
    busyChanged(isBusyNow) {
      if (isBusyNow === isBusy) return;
      isBusy = isBusyNow;
      if (isBusy) {
        cut?.abort(new CutForABroadcast('something is under way'));
      } else {
        handOverIfFree();
        lookIfFree();
      }
    },
    state: () => state,
    stop() {
      isStopped = true;
      forgetTheNextLook?.();
      forgetTheNextLook = null;
      cut?.abort(new CutForABroadcast('the application quits'));
    },
  };
}
