/** Saves the details and agenda of a meeting that others may have changed since the form was opened. */
import { ChangedByBoth, changedByBothText, saveAmongMany } from '../../kit/state/changedByMany.ts';
import { isolated, quotedLast } from '../../words/names.ts';
import { type AgendaItem, readAgendaItems } from '../../vorbels/meetings/agenda.ts';
import {
  MEETING_GONE_TEXT,
  type MeetingDetails,
  updateMeeting,
} from '../../vorbels/meetings/meetingChanges.ts';
import { readAllMeetings } from '../../vorbels/meetings/meetings.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import {
  agendaIn,
  type AgendaRow,
  detailsIn,
  draftFor,
  type EditFor,
  type MeetingDraft,
} from './meetingDraft.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

export type MeetingSaved =
  | { details: MeetingDetails; refusal: null }
  /**
   * Nothing was sent. The form goes on from the meeting as it is now, with everything that was
   * typed.
   */
  | { refusal: ChangedByBoth; formFor: EditFor; draft: MeetingDraft };

type Part = 'title' | 'day' | 'time' | 'venue' | 'agenda';
/** A part has one text, and the agenda one for each item. */
type Written = readonly { text: string; item: number | 'added' | null }[];
type Parts = ReadonlyMap<Part, Written>;

export async function saveTheMeeting(
  session: VorbelsSession,
  formFor: EditFor,
  draft: MeetingDraft,
): Promise<MeetingSaved> {
  const { id } = formFor.meeting;
  let there = formFor;
  const { now, changedByBoth } = await saveAmongMany<Part, Written>({
    seen: partsOf(draftFor(formFor), formFor),
    wanted: partsOf(draft, formFor),
    isTheSame,
    async read() {
      const [meetings, agenda] = await Promise.all([
        readAllMeetings(session),
        readAgendaItems(session, id),
      ]);
      const meeting = meetings.find((listed) => listed.id === id);
      if (meeting === undefined) throw new VorbelsError(200, MEETING_GONE_TEXT);
      there = { is: 'edit', meeting, agenda };
      return partsOf(draftFor(there), formFor);
    },
    send(whole) {
      const isAgendaChanged = isAnother('agenda', whole, partsOf(draftFor(there), formFor));
      const agenda = isAgendaChanged ? agendaIn(tiedTo(there.agenda, draft)) : null;
      return updateMeeting(session, id, detailsOf(whole), agenda);
    },
  });
  if (changedByBoth.length === 0) return { details: detailsOf(now), refusal: null };
  return {
    refusal: new ChangedByBoth(
      changedByBothText(...changedByBoth.map((part) => howItIsNow(part, there))),
    ),
    formFor: there,
    draft: goingOnFrom(there, draft, formFor),
  };
}

/**
 * Items are compared by the ids that this person was shown. An item that was made since has null.
 */
function partsOf(draft: MeetingDraft, { agenda }: EditFor): Parts {
  const { title, day, time, venue } = detailsIn(draft);
  const shown = new Set(agenda.map(({ id }) => id));
  return new Map([
    ['title', inOneText(title)],
    ['day', inOneText(day)],
    ['time', inOneText(time)],
    ['venue', inOneText(venue ?? '')],
    [
      'agenda',
      draft.rows.map(({ keptId, title: text }) => ({
        text: text.trim(),
        item: keptId === null ? 'added' : shown.has(keptId) ? keptId : null,
      })),
    ],
  ]);
}

function inOneText(text: string): Written {
  return [{ text, item: null }];
}

/**
 * An item that was removed and added again with the same name counts as another one, as it has lost
 * its documents. vorbels makes all items again when an agenda changes, so an item that was made
 * since can be any with the same name.
 */
function isTheSame(one: Written, other: Written): boolean {
  return (
    one.length === other.length &&
    one.every(({ text, item }, at) => {
      const there = other[at];
      const isTheItem = item === null || there?.item === null || item === there?.item;
      return text === there?.text && isTheItem;
    })
  );
}

function isAnother(part: Part, one: Parts, other: Parts): boolean {
  return !isTheSame(one.get(part) ?? [], other.get(part) ?? []);
}

function detailsOf(parts: Parts): MeetingDetails {
  const part = (name: Part) => parts.get(name)?.[0]?.text ?? '';
  return {
    title: part('title'),
    day: part('day'),
    time: part('time'),
    venue: part('venue') || null,
  };
}

/** Keeps what was changed in the form, and takes the rest from the meeting as it is now. */
function goingOnFrom(now: EditFor, draft: MeetingDraft, before: EditFor): MeetingDraft {
  const [seen, typed, there] = [draftFor(before), draft, draftFor(now)];
  const [partsSeen, partsTyped] = [partsOf(seen, before), partsOf(typed, before)];
  const isChanged = (part: Part) => isAnother(part, partsSeen, partsTyped);
  return {
    title: (isChanged('title') ? typed : there).title,
    day: (isChanged('day') ? typed : there).day,
    time: (isChanged('time') ? typed : there).time,
    venue: (isChanged('venue') ? typed : there).venue,
    rows: isChanged('agenda') ? tiedTo(now.agenda, typed).rows : there.rows,
  };
}

/**
 * Gives each row the id and the start that its item has now, as others may have set the start
 * since. If vorbels has made the items again, they are found by their titles.
 */
function tiedTo(agenda: readonly AgendaItem[], draft: MeetingDraft): MeetingDraft {
  const untied = [...agenda];
  const rows = draft.rows.map((row): AgendaRow => {
    if (row.keptId === null) return row;
    const sameItem = untied.findIndex(({ id }) => id === row.keptId);
    const at =
      sameItem >= 0
        ? sameItem
        : untied.findIndex(({ storedTitle }) => storedTitle === row.storedTitle);
    const [item] = at < 0 ? [] : untied.splice(at, 1);
    if (item === undefined) return { ...row, keptId: null };
    return { ...row, keptId: item.id, startSeconds: item.storedStartSeconds };
  });
  return { ...draft, rows };
}

function howItIsNow(part: Part, now: EditFor): string {
  const { title, day, time, venue, rows } = draftFor(now);
  switch (part) {
    case 'title':
      return `The title is now ${quotedLast(title)}`;
    case 'day':
      return `The day is now ${day}.`;
    case 'time':
      return `The time is now ${time}.`;
    case 'venue':
      return venue === '' ? 'There is no venue now.' : `The venue is now ${quotedLast(venue)}`;
    default: {
      const titles = rows.map((row) => `“${isolated(row.title)}”`).join(', ');
      return titles === '' ? 'The agenda is empty now.' : `The agenda items are now ${titles}.`;
    }
  }
}
