/**
 * A press of Broadcast this meeting: the line is the meeting's from that moment, though the capture
 * says so only once the broadcast has begun. The time of the last press is kept, as what was sent
 * before it is no longer shown to the officer as sent.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeWhole } from '../../shared/files/writeWhole.ts';
import { recordFromJson } from '../../../tools/records.ts';
import type { Timers } from '../../../tools/timers.ts';
import { createTurns } from '../../shared/turns.ts';
import { aClockIn } from './callReaders.ts';

export type HoldOfAPress = {
  isOn(): boolean;
  /** Begins the hold, or begins it again. */
  begin(): void;
};

const BROADCAST_PRESSED_FILE = 'broadcast-pressed.json';
const BROADCAST_PRESSED_HOLDS_THE_LINE_FOR_MILLISECONDS = 120_000;

const inTurn = createTurns();

/**
 * Only the timer ends the hold. It can fire early, while a clock would still say that the hold is
 * on.
 */
export function holdTheLineForAPress(timers: Timers, letGo: () => void): HoldOfAPress {
  let cancel: (() => void) | null = null;
  return {
    isOn: () => cancel !== null,
    begin() {
      cancel?.();
      cancel = timers.after(BROADCAST_PRESSED_HOLDS_THE_LINE_FOR_MILLISECONDS, () => {
        cancel = null;
        letGo();
      });
    },
  };
}

export function noteThePress(runFolder: string, atClock: number): Promise<void> {
  return inTurn(() =>
    writeWhole(join(runFolder, BROADCAST_PRESSED_FILE), JSON.stringify({ atClock })),
  );
}

/** When Broadcast this meeting was last pressed here; 0 for never. */
export async function lastPressedAtClock(runFolder: string): Promise<number> {
  const text = await readFile(join(runFolder, BROADCAST_PRESSED_FILE), 'utf8').catch(() => '');
  return aClockIn(recordFromJson(text)?.['atClock']) ?? 0;
}
