/**
 * Handles the time from the press of Go live to the end of the countdown. The countdown is only
 * open while going live is possible, and only runs by itself where the officer can see it.
 */
import { every, type Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import {
  MESSAGE_COUNTDOWN_CONNECTION_LOST,
  MESSAGE_COUNTDOWN_IN_BACKGROUND,
  MESSAGE_NOT_GONE_LIVE_CONNECTION_LOST,
} from '../words/countdown.ts';

export type GoLivePressState = {
  /** True between the press and the opening of the countdown. */
  isPending: boolean;
  countdown: { counts: boolean } | null;
  /** Why the press or the countdown came to nothing. */
  message: string | null;
  /** How often the countdown has closed by itself. */
  timesClosed: number;
};

export type GoLivePressParts = {
  screenReaderProbe(): Promise<boolean>;
  isInFront(): boolean;
  onLeavingTheFront(listener: () => void): () => void;
  readTheSwitchesAgain(): void;
  readTheSwitchesQuietly(): void;
  timers: Timers;
};

export type GoLivePressNow = { isOffered: boolean; isConnected: boolean; isAnswering: boolean };

export type GoLivePress = Readable<GoLivePressState> & {
  follow(now: GoLivePressNow): void;
  press(): void;
  /** Call this when the officer cancels or goes live. */
  close(): void;
  end(): void;
};

const SWITCHES_READ_EVERY_MILLISECONDS = 5000;

export const GO_LIVE_NOT_PRESSED: GoLivePressState = {
  isPending: false,
  countdown: null,
  message: null,
  timesClosed: 0,
};

export function createGoLivePress(parts: GoLivePressParts): GoLivePress {
  const store = createStore(GO_LIVE_NOT_PRESSED);
  const change = (next: Partial<GoLivePressState>) => store.set({ ...store.state(), ...next });
  let now: GoLivePressNow = { isOffered: false, isConnected: false, isAnswering: false };
  let hasEnded = false;
  let hasLeftTheFront = false;
  let stopReading: (() => void) | null = null;

  function close(): void {
    stopReading?.();
    stopReading = null;
    change({ countdown: null });
  }

  function closeByItself(message: string | null): void {
    close();
    change({ message, timesClosed: store.state().timesClosed + 1 });
  }

  function whyNotConnected(counts: boolean): string | null {
    if (now.isConnected) return null;
    return counts ? MESSAGE_COUNTDOWN_CONNECTION_LOST : MESSAGE_NOT_GONE_LIVE_CONNECTION_LOST;
  }

  function open(counts: boolean): void {
    change({ isPending: false, countdown: { counts } });
    // The dialog may stay open for long, so the switches are read again.
    if (!counts) {
      stopReading = every(
        parts.timers,
        SWITCHES_READ_EVERY_MILLISECONDS,
        parts.readTheSwitchesQuietly,
      );
    }
  }

  async function press(): Promise<void> {
    if (store.state().isPending || store.state().countdown) return;
    hasLeftTheFront = false;
    change({ isPending: true, message: null });
    parts.readTheSwitchesAgain();
    const counts = !(await parts.screenReaderProbe());
    if (hasEnded) return;
    if (counts && (hasLeftTheFront || !parts.isInFront())) {
      change({ isPending: false, message: MESSAGE_COUNTDOWN_IN_BACKGROUND });
    } else if (!now.isOffered) {
      change({ isPending: false, message: whyNotConnected(counts) });
    } else open(counts);
  }

  const stopListening = parts.onLeavingTheFront(() => {
    hasLeftTheFront = true;
    if (store.state().countdown?.counts) closeByItself(MESSAGE_COUNTDOWN_IN_BACKGROUND);
  });

  return {
    state: store.state,
    subscribe: store.subscribe,
    follow(next) {
      now = next;
      const { countdown } = store.state();
      if (countdown && !(now.isConnected && now.isAnswering)) {
        closeByItself(whyNotConnected(countdown.counts));
      }
    },
    press: () => void press(),
    close,
    end() {
      hasEnded = true;
      stopListening();
      stopReading?.();
    },
  };
}
