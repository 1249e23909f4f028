/** The clocks with which a recording's notes are stamped, and what two stamps say together. */
import { randomUUID } from 'node:crypto';
import { uptime } from 'node:os';
import type { NotesClocks } from './recordingNotes.ts';

/** Allows for a small change of the calendar clock, and for a Mac's time since its start. */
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

/** Whether two reckonings of the computer's start are of one start. */
export function areOfOneBoot(first: number, second: number): boolean {
  return Math.abs(first - second) <= SAME_BOOT_WITHIN_MILLISECONDS;
}
