/** Saves changes from a meeting's page, while others may be changing the same meeting. */
import {
  ChangedByBoth,
  changedByBothText,
  orWasItDone,
  saveAmongMany,
} from '../../kit/state/changedByMany.ts';
import { type AgendaItem, readAgendaItems } from '../../vorbels/meetings/agenda.ts';
import {
  AGENDA_ITEM_GONE_TEXT,
  deleteMeeting,
  publishMeeting,
  tagChapter,
} from '../../vorbels/meetings/meetingChanges.ts';
import { type Meeting, readAllMeetings } from '../../vorbels/meetings/meetings.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { hoursMinutesSeconds } from '../../recording/editingTimes.ts';
import { checkTheMeetingMayBeDeleted, refuseChangesWhileOnAir } from './meetingPermissions.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

/** Saves where an item starts in the recording. `item` is the item as the page shows it. */
export async function saveTheStart(
  session: VorbelsSession,
  meetingId: number,
  item: AgendaItem,
  startSeconds: number | null,
): Promise<void> {
  await refuseChangesWhileOnAir(session, meetingId);
  let there = item;
  const { changedByBoth } = await saveAmongMany({
    seen: new Map([['start', item.storedStartSeconds]]),
    wanted: new Map([['start', startSeconds]]),
    async read() {
      const items = await readAgendaItems(session, meetingId);
      const found =
        items.find(({ id }) => id === item.id) ?? items.find(({ key }) => key === item.key);
      if (found === undefined) throw new VorbelsError(200, AGENDA_ITEM_GONE_TEXT);
      there = found;
      return new Map([['start', found.storedStartSeconds]]);
    },
    send: () => tagChapter(session, meetingId, there.id, startSeconds),
  });
  if (changedByBoth.length === 0) return;
  const { storedStartSeconds: start } = there;
  throw new ChangedByBoth(
    changedByBothText(
      start === null ? 'It has no start now.' : `It now starts at ${hoursMinutesSeconds(start)}.`,
    ),
  );
}

export async function publishTheMeeting(
  session: VorbelsSession,
  meetingId: number,
  publish: boolean,
): Promise<void> {
  await orWasItDone(publishMeeting(session, meetingId, publish), async () => {
    const meeting = await findTheMeeting(session, meetingId);
    return meeting?.published === publish;
  });
}

export async function deleteTheMeeting(session: VorbelsSession, meetingId: number): Promise<void> {
  await checkTheMeetingMayBeDeleted(session, meetingId);
  await orWasItDone(deleteMeeting(session, meetingId), async () => {
    return (await findTheMeeting(session, meetingId)) === null;
  });
}

async function findTheMeeting(session: VorbelsSession, meetingId: number): Promise<Meeting | null> {
  const meetings = await readAllMeetings(session);
  return meetings.find(({ id }) => id === meetingId) ?? null;
}
