import { useCallback, useEffect, useRef, useState } from 'react';

/**
 * Runs one action at a time that a press began, so that its button can be shown as pending. `run`
 * drops presses meanwhile. Once the screen has gone, nothing is changed any more.
 */
export function useAction(): {
  /** The name of the action that runs, or null. */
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
