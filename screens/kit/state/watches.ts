/**
 * Things to do, or to wait for, while something is true. After every change, each watch's key is
 * compared with the one before. The watch begins when there is a key, begins again when the key
 * changes, and ends when there is none.
 */

export type Watch = {
  /** Null while there is nothing to do. */
  key(): string | null;
  /** Begins, and may give a function that ends what it began. */
  begin(): (() => void) | void;
};

/** A key for a watch that only depends on something being true. */
export function whileSo(isSo: boolean): string | null {
  return isSo ? 'so' : null;
}

export type Watches = { look(): void; end(): void };

/** A limit, as watches that keep setting each other off would hang the page. */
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
