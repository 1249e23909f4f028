/**
 * The Stop of a council's meeting that vorbels may not have yet: written as it is pressed, and gone
 * once vorbels has it. It outlives a sign-out and a page that is loaded again, as nothing but this
 * tab tells vorbels of a browser's Stop.
 */
import type { BroadcastMemory } from './broadcastMemory.ts';
import type { Controller } from './controller.ts';

export type OwedStop = { council: string | null; meetingId: number; pressedAt: number };

export function oweTheStop({ tab }: BroadcastMemory, stop: OwedStop): void {
  const { council, meetingId, pressedAt } = stop;
  // vorbels never knew about a recording without a meeting.
  if (meetingId > 0) tab.keep(keptAs(council), `${meetingId} ${pressedAt}`);
}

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
