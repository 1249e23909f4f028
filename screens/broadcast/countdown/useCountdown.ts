/*
 * Counts down in steps of one second, from five to zero, and starts again from five whenever
 * counting is switched on.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { every, realTimers } from '../../../tools/timers.ts';

export const COUNTS_FROM_SECONDS = 5;
const ONE_STEP_MILLISECONDS = 1000;

/** Gives the seconds that are left, and calls `onDone` after the last. */
export function useCountdown(isCounting: boolean, onDone: () => void): number {
  const [left, setLeft] = useState(COUNTS_FROM_SECONDS);
  // The effect can call the newest onDone without depending on it, so a new function on each
  // render doesn't restart the count.
  const done = useEffectEvent(onDone);
  useEffect(() => {
    if (!isCounting) return undefined;
    let seconds = COUNTS_FROM_SECONDS;
    setLeft(seconds);
    const stop = every(realTimers, ONE_STEP_MILLISECONDS, () => {
      seconds -= 1;
      setLeft(seconds);
      // The fifth step brings 5 down to 0, and stopping there keeps onDone to one call.
      if (seconds > 0) return;
      stop();
      done();
    });
    return stop;
  }, [isCounting]);
  return left;
}
