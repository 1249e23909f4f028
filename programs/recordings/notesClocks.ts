/** The clocks that stamp a recording's notes, and what two stamps tell when compared. */
import { randomUUID } from 'node:crypto';
import { uptime } from 'node:os';
import type { NotesClocks } from './recordingNotes.ts';

/**
 * Two times of the computer's start may differ by this much: the calendar clock is adjusted, and a
 * Mac counts the time since its start otherwise.
 */
const SAME_BOOT_WITHIN_MILLISECONDS = 120_000;

export function newCaptureProcessId(): string {
  return randomUUID();
}

export function realNotesClocks(processId: string): NotesClocks {
  return {
    clockMilliseconds: Date.now,
    sinceBootMilliseconds: () => Math.round(uptime() * 1000),
    processId,
    processMilliseconds: () => performance.now(),
  };
}

/** When the computer started, by the calendar clock, in whole seconds. */
export function bootedAtClock(clockMilliseconds: number, sinceBootMilliseconds: number): number {
  return Math.round((clockMilliseconds - sinceBootMilliseconds) / 1000) * 1000;
}

/** Whether two times, each worked out on its own, are of the same start of the computer. */
export function areOfOneBoot(first: number, second: number): boolean {
  return Math.abs(first - second) <= SAME_BOOT_WITHIN_MILLISECONDS;
}
