import { useState } from 'react';

type CountdownNow =
  | { is: 'closed' }
  /** The countdown opens once it is known whether a screen reader is on. */
  | { is: 'opening' }
  | { is: 'open'; counts: boolean };

export type StopCountdownState = {
  now: CountdownNow;
  begin(): void;
  close(): void;
};

const CLOSED: CountdownNow = { is: 'closed' };

/**
 * When `mayBeOpen` is false, the countdown closes: there is nothing to stop, or another question
 * comes first.
 */
export function useStopCountdown(
  mayBeOpen: boolean,
  screenReaderProbe: () => Promise<boolean>,
): StopCountdownState {
  const [now, setNow] = useState(CLOSED);
  if (!mayBeOpen && now.is !== 'closed') setNow(CLOSED);
  return {
    now,
    begin() {
      if (now.is !== 'closed') return;
      const opening: CountdownNow = { is: 'opening' };
      setNow(opening);
      void screenReaderProbe().then((isOn) =>
        setNow((then) => (then === opening ? { is: 'open', counts: !isOn } : then)),
      );
    },
    close: () => setNow(CLOSED),
  };
}
