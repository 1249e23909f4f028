/**
 * Things to be done, or waited for, while something is so. Each watch is looked at after every
 * change: it begins when its key appears, begins anew when the key changes, and ends with it.
 */

export type Watch = {
  /** Null while there is nothing to do. */
  key(): string | null;
  /** Gives how to end what it began, when that takes anything. */
  begin(): (() => void) | void;
};

/** The key of a watch that depends on nothing else. */
export function whileSo(isSo: boolean): string | null {
  return isSo ? 'so' : null;
}

export type Watches = { look(): void; end(): void };

/** Watches that keep setting each other off would hang the page. */
const ROUNDS_AT_MOST = 100;

export function createWatches(watches: readonly Watch[]): Watches {
  const under = watches.map((watch) => ({
    watch,
    key: null as string | null,
    end: null as (() => void) | null,
  }));
  let isLooking = false;
  let mustLookAgain = false;

  function lookOnce(): void {
    for (const entry of under) {
      const key = entry.watch.key();
      if (key === entry.key) continue;
      entry.key = key;
      entry.end?.();
      entry.end = null;
      if (key !== null) entry.end = entry.watch.begin() ?? null;
    }
  }

  return {
    look() {
      mustLookAgain = true;
      if (isLooking) return;
      isLooking = true;
      try {
        for (let round = 0; mustLookAgain; round += 1) {
          if (round === ROUNDS_AT_MOST) throw new Error('the watches never come to rest');
          mustLookAgain = false;
          lookOnce();
        }
      } finally {
        isLooking = false;
      }
    },
    end() {
      for (const entry of under) entry.end?.();
      under.length = 0;
    },
  };
}
