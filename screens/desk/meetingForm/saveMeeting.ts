/** Saves the details and agenda of a meeting that others may have changed since the form was opened. */
import { ChangedByBoth, changedByBothText, saveAmongMany } from '../../kit/state/changedByMany.ts';
import { isolated, quotedLast } from '../../words/names.ts';
import { countWord } from '../../words/times.ts';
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
  asWritten,
  detailsIn,
  draftFor,
  type EditFor,
  isAgendaChanged,
  isTheSameAgenda,
  type MeetingDraft,
  tidied,
} from './meetingDraft.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

export type MeetingSaved =
  | { details: MeetingDetails; refusal: null }
  /**
   * Nothing was sent. The form goes on from the meeting as it is now, with everything that was
   * typed.
   */
  | { refusal: ChangedByBoth; formFor: EditFor; draft: MeetingDraft };

type Part = keyof MeetingDraft;

/** Of each kind of change to the agenda. Others are counted. */
const TITLES_QUOTED = 3;

export async function saveTheMeeting(
  session: VorbelsSession,
  formFor: EditFor,
  draft: MeetingDraft,
): Promise<MeetingSaved> {
  const { id } = formFor.meeting;
  const shown = new Set<number | null>([null, ...formFor.agenda.map((item) => item.id)]);
  let there = formFor;
  const { whole, changedByBoth } = await saveAmongMany<Part, MeetingDraft[Part]>({
    seen: partsOf(draftFor(formFor)),
    wanted: partsOf(draft),
    isTheSame: (one, other) =>
      typeof one === 'string' || typeof other === 'string'
        ? one === other
        : isTheSameAgenda(one, other, (item, another) => {
            // vorbels makes all items again when an agenda changes, so an item that was made since
            // can be any with the same title.
            return item === another || !shown.has(item) || !shown.has(another);
          }),
    async read() {
      const [meetings, agenda] = await Promise.all([
        readAllMeetings(session),
        readAgendaItems(session, id),
      ]);
      const meeting = meetings.find((listed) => listed.id === id);
      if (meeting === undefined) throw new VorbelsError(200, MEETING_GONE_TEXT);
      there = { is: 'edit', meeting, agenda };
      return partsOf(draftFor(there));
    },
    send(whole) {
      const changed = draftOf(whole, there);
      const agenda = isAgendaChanged(changed, there) ? agendaIn(changed) : null;
      return updateMeeting(session, id, detailsIn(changed), agenda);
    },
  });
  const now = draftOf(whole, there);
  if (changedByBoth.length === 0) return { details: detailsIn(now), refusal: null };
  const howItIsNow = changedByBoth.map((part) => HOW_IT_IS_NOW[part](there, formFor));
  return {
    refusal: new ChangedByBoth(changedByBothText(...howItIsNow)),
    formFor: there,
    draft: now,
  };
}

function partsOf(draft: MeetingDraft): ReadonlyMap<Part, MeetingDraft[Part]> {
  return new Map(Object.entries(tidied(draft)) as [Part, MeetingDraft[Part]][]);
}

function draftOf(parts: ReadonlyMap<Part, unknown>, { agenda }: EditFor): MeetingDraft {
  const draft = Object.fromEntries(parts) as MeetingDraft;
  return { ...draft, rows: tiedTo(agenda, draft.rows) };
}

/**
 * Gives each row the id and the start that its item has now, as others may have set the start
 * since. If vorbels has made the items again, they are found by their titles.
 */
function tiedTo(agenda: readonly AgendaItem[], rows: readonly AgendaRow[]): AgendaRow[] {
  const untied = [...agenda];
  return rows.map((row) => {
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
}

const HOW_IT_IS_NOW: Record<Part, (now: EditFor, before: EditFor) => string> = {
  title: ({ meeting }) => `The title is now ${quotedLast(meeting.title)}`,
  day: ({ meeting }) => `The day is now ${asWritten(meeting.day)}.`,
  time: ({ meeting }) => `The time is now ${meeting.time}.`,
  venue: ({ meeting: { venue } }) =>
    venue === null ? 'There is no venue now.' : `The venue is now ${quotedLast(venue)}`,
  rows: (now, before) => howTheAgendaIsNow(titlesIn(now), titlesIn(before)),
};

/** Says only what has changed, as nobody would find that in a long agenda. */
function howTheAgendaIsNow(now: readonly string[], before: readonly string[]): string {
  if (now.length === 0) return 'The agenda is empty now.';
  const [added, gone] = [without(now, before), without(before, now)];
  const changes = [
    added.length > 0 && `now has ${quoted(added)}`,
    gone.length > 0 && `no longer has ${quoted(gone)}`,
  ].filter((change) => change !== false);
  if (changes.length === 0) return 'The agenda items are in another order now.';
  return `The agenda ${changes.join(' and ')}.`;
}

function titlesIn({ agenda }: EditFor): string[] {
  return agenda.map(({ title }) => title);
}

/** A title that is there twice is taken out only as often as the others have it. */
function without(titles: readonly string[], others: readonly string[]): readonly string[] {
  return others.reduce((left, title) => {
    const at = left.indexOf(title);
    return at < 0 ? left : left.toSpliced(at, 1);
  }, titles);
}

function quoted(titles: readonly string[]): string {
  const first = titles.slice(0, TITLES_QUOTED).map((title) => `“${isolated(title)}”`);
  const others = titles.length - first.length;
  return first.join(', ') + (others > 0 ? ` and ${countWord(others, 'other item')}` : '');
}
