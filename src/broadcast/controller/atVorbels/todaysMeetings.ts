/** Today's meetings as vorbels lists them, read again and again. */
import { dayInLondon } from '../../../words/days.ts';
import type { Controller } from '../controller.ts';
import type { HeldMeetings, MeetingsRead } from '../controllerState.ts';
import { messageOf } from '../failures.ts';
import { readTheRowQuietly } from './row.ts';

export async function refreshTheMeetings(controller: Controller): Promise<void> {
  const meetings: HeldMeetings = controller.held.meetings;
  meetings.list = { read: 'loading' };
  controller.changed();
  readTheRowQuietly(controller);
  await readTheMeetings(controller);
}

/** What is shown of them stays until the new list is there, or for want of one. */
export async function readTheMeetings({ held, parts, changed }: Controller): Promise<void> {
  const meetings: HeldMeetings = held.meetings;
  meetings.reads += 1;
  const thisRead = meetings.reads;
  const day = dayInLondon(parts.now());
  const read = await parts.vorbels.readTodaysMeetings(parts.council).then(
    (today): MeetingsRead => ({ read: 'loaded', meetings: today }),
    (failure: unknown): MeetingsRead => ({ read: 'failed', message: messageOf(failure) }),
  );
  // They may have been asked for again meanwhile.
  if (thisRead !== meetings.reads) return;
  if (read.read === 'failed' && meetings.list.read === 'loaded') return;
  meetings.list = read;
  meetings.day = day;
  changed();
}

/** The page may stay open over night, and yesterday's meetings must not be offered as today's. */
export function leaveTheMeetingsOfAnOldDay(controller: Controller): void {
  const { list, day } = controller.held.meetings;
  if (list.read !== 'loaded' || day === dayInLondon(controller.parts.now())) return;
  void refreshTheMeetings(controller);
}

/** Whoever comes back to the page may have changed them elsewhere. */
export function lookAtTheMeetingsAgain(controller: Controller): void {
  leaveTheMeetingsOfAnOldDay(controller);
  if (controller.held.meetings.list.read !== 'loading') void readTheMeetings(controller);
}
