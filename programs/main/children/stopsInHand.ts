/**
 * The stops that vorbels has taken and that are not yet written down. Each is given to one finishing
 * process after another until one has answered, as a recording without its stop is taken for one that
 * nobody stopped.
 */
import type { PlainAnswer } from '../../../protocol/bridge.ts';
import { settledWithin, type Timers } from '../../../tools/timers.ts';

export type StopsInHand = {
  /** `atClock` is when the stop was first reported. */
  add(recording: string, atClock: number): Promise<PlainAnswer>;
  /** Gives every stop to a process that has just become ready. */
  giveThemAll(): void;
  /** Settles once every stop is written down, however long that takes. */
  written(): Promise<void>;
};

export type StopsInHandParts = {
  readonly isReady: () => boolean;
  /** A stop that no process has answered stays in hand. */
  readonly give: (
    recording: string,
    atClock: number,
  ) => Promise<{ readonly isAnswered: boolean; readonly answer: PlainAnswer }>;
  readonly log: (line: string) => void;
  readonly timers: Timers;
};

type StopInHand = {
  readonly recording: string;
  readonly atClock: number;
  /** Whether the process that runs now has been given it. */
  isGiven: boolean;
  readonly written: PromiseWithResolvers<PlainAnswer>;
};

const NOTED_WITHIN_MILLISECONDS = 5000;

export const MESSAGE_STOP_NOT_YET_NOTED =
  'This device has not yet noted that vorbels has the stop. It is noted as soon as it can be.';

export function createStopsInHand({ isReady, give, log, timers }: StopsInHandParts): StopsInHand {
  const inHand = new Map<string, StopInHand>();

  async function giveOne(stop: StopInHand): Promise<void> {
    if (stop.isGiven || !isReady()) return;
    stop.isGiven = true;
    const { isAnswered, answer } = await give(stop.recording, stop.atClock);
    if (isAnswered) {
      inHand.delete(stop.recording);
      stop.written.resolve(answer);
      return;
    }
    stop.isGiven = false;
    if (!answer.ok) {
      log(`that vorbels has the stop of ${stop.recording} is not yet noted: ${answer.message}`);
    }
  }

  return {
    async add(recording, atClock) {
      let stop = inHand.get(recording);
      if (!stop) {
        stop = { recording, atClock, isGiven: false, written: Promise.withResolvers() };
        inHand.set(recording, stop);
      }
      void giveOne(stop);
      const { promise } = stop.written;
      return (await settledWithin(timers, NOTED_WITHIN_MILLISECONDS, promise))
        ? promise
        : { ok: false, message: MESSAGE_STOP_NOT_YET_NOTED };
    },
    giveThemAll() {
      for (const stop of inHand.values()) void giveOne(stop);
    },
    async written() {
      // More stops can be reported meanwhile.
      while (inHand.size > 0) {
        await Promise.all([...inHand.values()].map((stop) => stop.written.promise));
      }
    },
  };
}
