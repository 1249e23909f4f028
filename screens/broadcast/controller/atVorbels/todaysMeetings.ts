/** Today's meetings, read from vorbels again and again. */
import { every, type Timers } from '../../../../tools/timers.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';
import { dayInLondon } from '../../../words/days.ts';
import type { Controller } from '../controller.ts';
import type { BroadcastCalls } from '../controllerParts.ts';
import type { MeetingsRead } from '../controllerState.ts';
import {
  askForTheMeetings,
  keepTheMeetings,
  showThatTheyLoad,
  type MeetingsListed,
} from '../known/meetings.ts';
import { messageOf } from '../failures.ts';
import { readTheRowQuietly } from './row.ts';

const LOOKED_AT_EVERY_MILLISECONDS = 10_000;

/** What the list needs from the broadcast that shows it. */
export type MeetingsParts = {
  known: { readonly meetings: MeetingsListed };
  parts: {
    vorbels: Pick<BroadcastCalls, 'readTodaysMeetings'>;
    now(): number;
  };
  changed(): void;
};

export async function refreshTheMeetings(controller: Controller): Promise<void> {
  readTheRowQuietly(controller);
  await readTheMeetingsAnew(controller);
}

export async function readTheMeetingsAnew(of: MeetingsParts): Promise<void> {
  showThatTheyLoad(of.known.meetings);
  of.changed();
  await readTheMeetings(of);
}

/** The old list stays in view until the new one is there, and also if the read fails. */
export async function readTheMeetings({ known, parts, changed }: MeetingsParts): Promise<void> {
  const { meetings } = known;
  const thisRead = askForTheMeetings(meetings);
  const day = dayInLondon(parts.now());
  const read = await parts.vorbels.readTodaysMeetings().then(
    (today): MeetingsRead => ({ read: 'loaded', meetings: today }),
    (failure: unknown): MeetingsRead => ({ read: 'failed', message: messageOf(failure) }),
  );
  // A later read may have begun in the meantime.
  if (thisRead !== meetings.reads) return;
  if (read.read === 'failed' && meetings.list.read === 'loaded') return;
  keepTheMeetings(meetings, read, day);
  changed();
}

/** If the page stays open over night, yesterday's meetings must not be offered as today's. */
export function leaveTheMeetingsOfAnOldDay(of: MeetingsParts): void {
  const { list, day } = of.known.meetings;
  if (list.read !== 'loaded' || day === dayInLondon(of.parts.now())) return;
  void readTheMeetingsAnew(of);
}

export function watchForANewDay(of: MeetingsParts, timers: Timers): Watch {
  return {
    key: () => whileSo(of.known.meetings.list.read !== 'loading'),
    begin: () =>
      every(timers, LOOKED_AT_EVERY_MILLISECONDS, () => {
        leaveTheMeetingsOfAnOldDay(of);
        // A laptop that was opened is awake before its network is back.
        if (of.known.meetings.list.read === 'failed') void readTheMeetings(of);
      }),
  };
}

/** The officer may have changed the meetings elsewhere before coming back to this page. */
export function lookAtTheMeetingsAgain(controller: Controller): void {
  leaveTheMeetingsOfAnOldDay(controller);
  if (controller.known.meetings.list.read !== 'loading') void readTheMeetings(controller);
}
