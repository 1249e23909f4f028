import { useEffect, useRef } from 'react';

/** With each new number, but not with the first: it was read when it was made. */
export function useReadingAgain(readAgain: () => void, reads: number): void {
  const lastRead = useRef(reads);
  useEffect(() => {
    if (lastRead.current === reads) return;
    lastRead.current = reads;
    readAgain();
  }, [readAgain, reads]);
}
