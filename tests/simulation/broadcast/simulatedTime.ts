/**
 * The clock of a simulation. What is due runs in order, one thing at a time, and the next only once
 * all that the last one set off has come to rest. So one seed always leads to the same life.
 */
import { setImmediate } from 'node:timers/promises';

export type SimulatedTime = {
  /** Milliseconds since the simulation began. */
  now(): number;
  after(milliseconds: number, run: () => void): () => void;
  pass(milliseconds: number): Promise<void>;
  /** Lets time pass in which nothing runs. What was due meanwhile runs at the next pass. */
  skip(milliseconds: number): void;
};

/** Streams hand their bytes on over a few turns of the event loop. */
const QUIET_TURNS_AT_REST = 3;
const FILES_AT_WORK = /^(FSReq|CloseReq)/;

export function createSimulatedTime(): SimulatedTime {
  type Due = { readonly at: number; readonly run: () => void };
  const waiting = new Set<Due>();
  let now = 0;

  function nextDue(until: number): Due | null {
    let next: Due | null = null;
    for (const due of waiting) {
      if (due.at <= until && (next === null || due.at < next.at)) next = due;
    }
    return next;
  }

  return {
    now: () => now,
    after(milliseconds, run) {
      const due = { at: now + milliseconds, run };
      waiting.add(due);
      return () => void waiting.delete(due);
    },
    async pass(milliseconds) {
      const until = now + milliseconds;
      await rest();
      for (let due = nextDue(until); due !== null; due = nextDue(until)) {
        waiting.delete(due);
        now = Math.max(now, due.at);
        due.run();
        await rest();
      }
      now = until;
    },
    skip: (milliseconds) => void (now += milliseconds),
  };
}

async function rest(): Promise<void> {
  for (let quiet = 0; quiet < QUIET_TURNS_AT_REST; quiet += 1) {
    await setImmediate();
    // Work on real files is done by other threads, and ends at any time.
    if (process.getActiveResourcesInfo().some((what) => FILES_AT_WORK.test(what))) quiet = -1;
  }
}
