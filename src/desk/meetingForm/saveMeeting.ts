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

export type MeetingSaved =
  | { details: MeetingDetails; refusal: null }
  /** Nothing was sent. The form goes on from what is there now, with what was typed in it. */
  | { refusal: ChangedByBoth; formFor: EditFor; draft: MeetingDraft };

type Part = 'title' | 'day' | 'time' | 'venue' | 'agenda';

export async function saveTheMeeting(
  token: string,
  council: string,
  formFor: EditFor,
  draft: MeetingDraft,
): Promise<MeetingSaved> {
  const { id } = formFor.meeting;
  let there = formFor;
  const { now, changedByBoth } = await saveAmongMany<Part, string>({
    seen: partsOf(draftFor(formFor)),
    wanted: partsOf(draft),
    async read() {
      const [meetings, agenda] = await Promise.all([
        readAllMeetings(token, council),
        readAgendaItems(council, id),
      ]);
      const meeting = meetings.find((listed) => listed.id === id);
      if (meeting === undefined) throw new VorbelsError(200, MEETING_GONE_TEXT);
      there = { is: 'edit', meeting, agenda };
      return partsOf(draftFor(there));
    },
    send(whole) {
      const isAgendaChanged = whole.get('agenda') !== partsOf(draftFor(there)).get('agenda');
      const agenda = isAgendaChanged ? agendaIn(tiedTo(there.agenda, draft)) : null;
      return updateMeeting(token, council, id, detailsOf(whole), agenda);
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

function partsOf(draft: MeetingDraft): Map<Part, string> {
  const { title, day, time, venue } = detailsIn(draft);
  const titles = agendaIn(draft).map((item) => item.title);
  return new Map([
    ['title', title],
    ['day', day],
    ['time', time],
    ['venue', venue ?? ''],
    ['agenda', JSON.stringify(titles)],
  ]);
}

function detailsOf(parts: ReadonlyMap<Part, string>): MeetingDetails {
  const part = (name: Part) => parts.get(name) ?? '';
  return {
    title: part('title'),
    day: part('day'),
    time: part('time'),
    venue: part('venue') || null,
  };
}

/** What was changed in the form stays in it; the rest is as it is now. */
function goingOnFrom(now: EditFor, draft: MeetingDraft, before: EditFor): MeetingDraft {
  const [seen, typed, there] = [draftFor(before), draft, draftFor(now)];
  const [partsSeen, partsTyped] = [partsOf(seen), partsOf(typed)];
  const isChanged = (part: Part) => partsSeen.get(part) !== partsTyped.get(part);
  return {
    title: (isChanged('title') ? typed : there).title,
    day: (isChanged('day') ? typed : there).day,
    time: (isChanged('time') ? typed : there).time,
    venue: (isChanged('venue') ? typed : there).venue,
    rows: isChanged('agenda') ? tiedTo(now.agenda, typed).rows : there.rows,
  };
}

/**
 * Ties the rows to the items that are there now, whose starts they keep: others may have set them since.
 * vorbels makes the items of a changed agenda again; those are known by their titles.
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
