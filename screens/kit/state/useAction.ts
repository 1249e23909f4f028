import { useCallback, useEffect, useRef, useState } from 'react';

/**
 * Runs one thing at a time that a press began: the button that pressed it shows that it is pending,
 * and nothing is touched any more once the screen has gone. `run` drops a press meanwhile.
 */
export function useAction(): {
  /** The name given to `run`, while it runs. */
  running: string | null;
  run(action: () => Promise<void>, name?: string): void;
} {
  const [running, setRunning] = useState<string | null>(null);
  const isRunning = useRef(false);
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => void (isShown.current = false);
  }, []);
  const run = useCallback((action: () => Promise<void>, name = '') => {
    if (isRunning.current) return;
    isRunning.current = true;
    setRunning(name);
    void action().finally(() => {
      isRunning.current = false;
      if (isShown.current) setRunning(null);
    });
  }, []);
  return { running, run };
}
