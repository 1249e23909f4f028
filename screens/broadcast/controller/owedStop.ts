/**
 * The Stop of a council's meeting that vorbels may not have yet: written as it is pressed, and gone
 * once vorbels has it. It outlives a sign-out and a page that is loaded again, as nothing but this
 * tab tells vorbels of a browser's Stop.
 */
import type { BroadcastMemory } from './broadcastMemory.ts';
import type { Controller } from './controller.ts';

export type OwedStop = { council: string | null; meetingId: number; pressedAt: number };

export function oweTheStop({ tab }: BroadcastMemory, stop: OwedStop): void {
  tab.keep(keptAs(stop.council), `${stop.meetingId} ${stop.pressedAt}`);
}

/** Null too for a recording without a meeting, as vorbels never knew about it. */
export function theStopOwed({ parts }: Controller): OwedStop | null {
  const { council, memory } = parts;
  const [meetingId, pressedAt] = memory.tab.read(keptAs(council))?.split(' ').map(Number) ?? [];
  return meetingId && pressedAt ? { council, meetingId, pressedAt } : null;
}

export function noStopIsOwed({ parts }: Controller): void {
  parts.memory.tab.forget(keptAs(parts.council));
}

function keptAs(council: string | null): string {
  return `ondraval-owed-stop-${council}`;
}
