import { useEffect, useRef } from 'react';

/**
 * Calls `readAgain` with each new number. The first number needs no call, as everything is read
 * when it is made.
 */
export function useReadingAgain(readAgain: () => void, reads: number): void {
  const lastRead = useRef(reads);
  useEffect(() => {
    if (lastRead.current === reads) return;
    lastRead.current = reads;
    readAgain();
  }, [readAgain, reads]);
}
