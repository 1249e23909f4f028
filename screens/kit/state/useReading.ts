import { useCallback, useEffect, useEffectEvent, useState } from 'react';

/** Something that a screen reads when it opens. Once read, it stays while it is read again. */
export type Reading<Value> = { isReading: boolean } & (
  | { read: 'loading' }
  /** `failure` is set when it could not be read again. */
  | { read: 'loaded'; value: Value; failure: unknown }
  | { read: 'failed'; failure: unknown }
);

const LOADING = { isReading: true, read: 'loading' } as const;

/**
 * Reads at once, when `readFor` changes, and when `readAgain` is called. An answer is dropped when
 * a newer read has begun.
 */
export function useReading<Value>(
  read: () => Promise<Value>,
  readFor = '',
): {
  reading: Reading<Value>;
  readAgain: () => void;
  /**
   * Changes the value here after it was changed at the server. It stays so until the next answer.
   */
  change: (changed: (value: Value) => Value) => void;
} {
  const [reading, setReading] = useState<Reading<Value>>(LOADING);
  const [asked, setAsked] = useState(0);
  const [readingFor, setReadingFor] = useState(readFor);
  if (readFor !== readingFor) {
    setReadingFor(readFor);
    setReading(LOADING);
  }
  const readNow = useEffectEvent(read);
  useEffect(() => {
    let isWanted = true;
    const answer = (next: (before: Reading<Value>) => Reading<Value>) => {
      if (isWanted) setReading(next);
    };
    readNow().then(
      (value) => answer(() => ({ isReading: false, read: 'loaded', value, failure: null })),
      (failure: unknown) => answer((before) => failed(before, failure)),
    );
    return () => void (isWanted = false);
  }, [readFor, asked]);
  const readAgain = useCallback(() => {
    setReading((before) => ({ ...before, isReading: true }));
    setAsked((times) => times + 1);
  }, []);
  const change = useCallback((changed: (value: Value) => Value) => {
    setReading((before) =>
      before.read === 'loaded' ? { ...before, value: changed(before.value) } : before,
    );
  }, []);
  return { reading, readAgain, change };
}

function failed<Value>(before: Reading<Value>, failure: unknown): Reading<Value> {
  return before.read === 'loaded'
    ? { ...before, isReading: false, failure }
    : { isReading: false, read: 'failed', failure };
}
