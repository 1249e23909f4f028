/**
 * Stops this device's broadcast when nobody is signed in. vorbels can't be told then, so the
 * officer learns only what this device can confirm.
 */
import type { Recording } from '../../../protocol/finishProtocol.ts';
import type { DeviceCapture } from '../../capture/deviceCapture.ts';
import { every, type Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { StoppedSummaryFacts } from '../controller/controllerState.ts';
import { createWatches, whileSo } from '../../kit/state/watches.ts';
import { MESSAGE_COULD_NOT_STOP } from '../words/stopping.ts';
import type { DeviceCaptureWatch } from './deviceCaptureWatch.ts';

export type StoppingOutsideState = {
  /**
   * Turns false when the capture goes idle, when a Stop isn't taken, or else after
   * `STOPPING_FOR_MILLISECONDS`.
   */
  isStopping: boolean;
  problem: string | null;
  /** What the summary shows. It stays until the capture is busy again. */
  stopped: StoppedSummaryFacts | null;
  /** The stopped recording, once this device lists it as over. */
  listed: Recording | null;
};

export type StoppingOutside = Readable<StoppingOutsideState> & {
  stop(leaveOutTheUnconfirmed: boolean): void;
  end(): void;
};

export type StoppingOutsideParts = {
  watch: Pick<DeviceCaptureWatch, 'state' | 'subscribe' | 'stop'>;
  nativeCapture: DeviceCapture | null;
  onStoppedHereOnly(recording: string | null): void;
  timers: Timers;
  now(): number;
};

const STOPPING_FOR_MILLISECONDS = 3000;
const LISTED_WITHIN_MILLISECONDS = 10_000;
const LOOKED_FOR_EVERY_MILLISECONDS = 1000;

const NOTHING_STOPPED: StoppingOutsideState = {
  isStopping: false,
  problem: null,
  stopped: null,
  listed: null,
};

export function createStoppingOutside(parts: StoppingOutsideParts): StoppingOutside {
  const { watch, nativeCapture, timers } = parts;
  const store = createStore(NOTHING_STOPPED);
  const isIdle = () => watch.state().status.phase === 'idle';
  const isLookingForTheRecording = () => store.state().stopped?.recordingSaved === 'waiting';
  // Each entry runs `begin` when its key starts to hold, and what `begin` returned when it no
  // longer does. The keys are looked at again after each `change` and whenever the watch reports
  // something.
  const watches = createWatches([
    {
      key: () => whileSo(isIdle()),
      begin() {
        change({ isStopping: false, problem: null });
        // Only a status that ended as 'stopped' shows that the unanswered Stop was obeyed. After
        // another ending it is dropped.
        if (watch.state().status.ended === 'stopped') obeyedLate?.();
        obeyedLate = null;
        // Clearing `stopped` also ends the search for the recording, since nothing is 'waiting'
        // any more.
        return () => change({ stopped: null, listed: null });
      },
    },
    {
      key: () => whileSo(store.state().isStopping),
      begin: () => timers.after(STOPPING_FOR_MILLISECONDS, () => change({ isStopping: false })),
    },
    {
      key: () => whileSo(isLookingForTheRecording()),
      begin: lookForTheRecording,
    },
  ]);
  let hasEnded = false;
  /** Shows a Stop that the capture did not answer but obeyed later. */
  let obeyedLate: (() => void) | null = null;

  function change(changed: Partial<StoppingOutsideState>): void {
    if (hasEnded) return;
    store.set({ ...store.state(), ...changed });
    watches.look();
  }

  async function look(): Promise<void> {
    const recordings = (await nativeCapture?.recordings().catch(() => [])) ?? [];
    // Read after the await, as the summary may have been cleared or settled in the meantime. A
    // failed or absent list counts as empty, so the next look tries again.
    const { stopped } = store.state();
    const listed = recordings.find(({ id, over }) => over && id === stopped?.recording);
    if (listed && isLookingForTheRecording()) settle('confirmed', listed);
  }

  // Looks at once and then every second. Settling takes `recordingSaved` away from 'waiting',
  // which ends this watch and cancels both timers, so a confirmed recording isn't turned into
  // 'notConfirmed' when the 10 seconds are over.
  function lookForTheRecording(): () => void {
    void look();
    const endings = [
      every(timers, LOOKED_FOR_EVERY_MILLISECONDS, () => void look()),
      timers.after(LISTED_WITHIN_MILLISECONDS, () => settle('notConfirmed', null)),
    ];
    return () => {
      for (const end of endings) end();
    };
  }

  function settle(recordingSaved: 'confirmed' | 'notConfirmed', listed: Recording | null): void {
    const { stopped } = store.state();
    if (stopped) change({ stopped: { ...stopped, recordingSaved }, listed });
  }

  async function stop(leaveOutTheUnconfirmed: boolean): Promise<void> {
    // Taken before the await, because the status may have moved on when `showIt` runs, perhaps
    // much later through `obeyedLate`.
    const { recording, meetingId, meetingTitle, recordedSeconds } = watch.state().status;
    const showIt = () => {
      change({
        stopped: {
          meetingId,
          meetingTitle: meetingId > 0 ? meetingTitle : null,
          recording,
          recordedSeconds: recordedSeconds || null,
          stopTaken: 'notConfirmed',
          nothingArriving: 'notConfirmed',
          playerFinished: 'notConfirmed',
          recordingSaved: recording === null ? 'notConfirmed' : 'waiting',
          recordedOnly: true,
          startedAtVorbelsMs: null,
          stoppedAtClock: parts.now(),
        },
      });
      parts.onStoppedHereOnly(recording);
    };
    change({ isStopping: true, problem: null });
    // A new Stop replaces an earlier unanswered one, whose older facts could otherwise be shown.
    obeyedLate = null;
    // The answer may be lost although the capture has the Stop.
    if ((await watch.stop(leaveOutTheUnconfirmed)) || isIdle()) {
      showIt();
      return;
    }
    obeyedLate = showIt;
    change({ isStopping: false, problem: MESSAGE_COULD_NOT_STOP });
  }

  const stopFollowing = watch.subscribe(() => watches.look());
  // The first look must come after `hasEnded` and `obeyedLate` are declared. If the capture is
  // idle already, `begin` uses both here, and reading a `let` before its declaration throws.
  watches.look();
  return {
    state: store.state,
    subscribe: store.subscribe,
    stop: (leaveOutTheUnconfirmed) => void stop(leaveOutTheUnconfirmed),
    end() {
      // Set first, so that an ending which calls `change` during the teardown, or an answer that
      // arrives later, no longer alters the state.
      hasEnded = true;
      stopFollowing();
      watches.end();
    },
  };
}
