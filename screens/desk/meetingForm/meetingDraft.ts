/**
 * A meeting while it is typed into the form: the fields' texts, what is wrong with them, and what
 * is sent.
 */
import { characterCount } from '../../kit/sizes.ts';
import type { AgendaItem } from '../../vorbels/meetings/agenda.ts';
import type { MeetingDetails, NewAgendaItem } from '../../vorbels/meetings/meetingChanges.ts';
import type { Meeting } from '../../vorbels/meetings/meetings.ts';

export type FormFor =
  | {
      is: 'new';
      /** Today's date in London. */
      today: string;
      /** The meetings that were listed when the form was opened. Empty if the list wasn't known. */
      knownIds: readonly number[];
    }
  | EditFor;

/**
 * The meeting as it was when the form was opened, or as a colleague's change has since been shown.
 */
export type EditFor = { is: 'edit'; meeting: Meeting; agenda: readonly AgendaItem[] };

/** Every detail of a meeting as a text, and its agenda. */
export type MeetingDraft = Record<keyof MeetingDetails, string> & { rows: readonly AgendaRow[] };

export type AgendaRow = {
  /** The row's key within the form. */
  key: string;
  /**
   * The id of an item that vorbels has. Null for one that was added here, whose start is null too.
   */
  keptId: number | null;
  title: string;
  storedTitle: string;
  startSeconds: number | null;
};

/** What is wrong, by the field's name or the row's key. */
export type Problems = Readonly<Record<string, string>>;

const LONGEST_TITLE = 255;
const LONGEST_VENUE = 16_383;
const USUAL_TIME = '10:00';
const WRITTEN_DAY = /^(\d{1,2})\/(\d{1,2})\/(\d{4}|\d{2})$/;
const HOURS_AND_MINUTES = /^([01]\d|2[0-3]):[0-5]\d$/;

export function draftFor(formFor: FormFor): MeetingDraft {
  if (formFor.is === 'new') {
    return { title: '', day: asWritten(formFor.today), time: USUAL_TIME, venue: '', rows: [] };
  }
  const rows = formFor.agenda.map(({ id, storedTitle, storedStartSeconds }) => ({
    key: `item ${id}`,
    keptId: id,
    title: storedTitle,
    storedTitle,
    startSeconds: storedStartSeconds,
  }));
  return { ...asTyped(formFor.meeting), rows };
}

/** The draft as it would be typed with the most care, so that two can be compared. */
export function tidied(draft: MeetingDraft): MeetingDraft {
  return { ...draft, ...asTyped(detailsIn(draft)) };
}

/** Enter in the last item makes a new one, which whoever has typed the whole agenda leaves empty. */
export function withoutAnEmptyLastItem(draft: MeetingDraft): MeetingDraft {
  const last = draft.rows.at(-1);
  const isLeftEmpty = last?.keptId === null && last.title.trim() === '';
  return isLeftEmpty ? { ...draft, rows: draft.rows.slice(0, -1) } : draft;
}

/** True when the agenda must be sent, for which vorbels makes all its items again. */
export function isAgendaChanged(draft: MeetingDraft, formFor: FormFor): boolean {
  return formFor.is === 'edit' && !isTheSameAgenda(draft.rows, draftFor(formFor).rows);
}

export function isUnsaved(draft: MeetingDraft, formFor: FormFor): boolean {
  const { rows, ...texts } = draftFor(formFor);
  return (
    Object.entries(texts).some(([name, text]) => draft[name as keyof MeetingDetails] !== text) ||
    !isTheSameAgenda(draft.rows, rows) ||
    draft.rows.some(({ title }, at) => title !== rows[at]?.title)
  );
}

/** Titles that differ only in spaces at their ends are the same. */
export function isTheSameAgenda(
  rows: readonly AgendaRow[],
  others: readonly AgendaRow[],
  isTheSameItem = (id: number | null, other: number | null) => id === other,
): boolean {
  return (
    rows.length === others.length &&
    rows.every(({ keptId, title }, at) => {
      const other = others[at];
      return title.trim() === other?.title.trim() && isTheSameItem(keptId, other.keptId);
    })
  );
}

/** A title that has not been changed is accepted even if it is too long. */
export function whatIsWrong(draft: MeetingDraft, formFor: FormFor): Problems {
  const storedTitle = formFor.is === 'edit' ? formFor.meeting.title : '';
  const wrong: Record<string, string | null> = {
    title: whatIsWrongWithTheTitle(draft.title.trim(), storedTitle.trim()),
    day: isARealDay(readDay(draft.day)) ? null : 'Give the day, such as 25/11/2026.',
    time: HOURS_AND_MINUTES.test(readTime(draft.time)) ? null : 'Give the time, such as 18:30.',
    venue: tooLong('The venue', LONGEST_VENUE, draft.venue.trim()),
  };
  for (const [at, row] of draft.rows.entries()) wrong[row.key] = whatIsWrongWithARow(row, at + 1);
  return Object.fromEntries(
    Object.entries(wrong).filter((entry): entry is [string, string] => entry[1] !== null),
  );
}

export function isARealDay(text: string): boolean {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(text)) return false;
  const day = new Date(`${text}T00:00:00Z`);
  return !Number.isNaN(day.getTime()) && day.toISOString().startsWith(text);
}

export function detailsIn(draft: MeetingDraft): MeetingDetails {
  const { title, day, time, venue } = draft;
  return {
    title: title.trim(),
    day: readDay(day),
    time: readTime(time),
    venue: venue.trim() || null,
  };
}

export function agendaIn({ rows }: MeetingDraft): NewAgendaItem[] {
  return rows.map(({ title, startSeconds }) => ({ title: title.trim(), startSeconds }));
}

function asTyped({ title, day, time, venue }: MeetingDetails): Omit<MeetingDraft, 'rows'> {
  return { title, day: asWritten(day), time, venue: venue ?? '' };
}

function whatIsWrongWithTheTitle(title: string, storedTitle: string): string | null {
  if (title === '') return 'Give the meeting a title.';
  return title === storedTitle ? null : tooLong('The title', LONGEST_TITLE, title);
}

function whatIsWrongWithARow({ keptId, title, storedTitle }: AgendaRow, n: number): string | null {
  const given = title.trim();
  if (keptId !== null && given === storedTitle.trim()) return null;
  if (given === '') return `Give item ${n} a name, or remove it.`;
  return tooLong(`Item ${n}`, LONGEST_TITLE, given);
}

function tooLong(label: string, limit: number, text: string): string | null {
  const count = characterCount(text);
  return count > limit
    ? `${label} can be at most ${limit} characters long. It has ${count}.`
    : null;
}

/**
 * The day as it is written in Britain. The browser's own date fields follow its language, and the
 * second of December could be read as the twelfth of February.
 */
export function asWritten(day: string): string {
  return day.split('-').toReversed().join('/');
}

/** Accepts "2/11/2026" and "2/11/26" as well as "2026-11-02". */
function readDay(text: string): string {
  const [, day = '', month = '', year] = WRITTEN_DAY.exec(text.trim()) ?? [];
  if (!year) return text.trim();
  return [year.padStart(4, '20'), month.padStart(2, '0'), day.padStart(2, '0')].join('-');
}

/**
 * Removes seconds. Any other ending stays and is refused, as it can mean another time, such as
 * "7:30pm".
 */
function readTime(text: string): string {
  const time = text.trim().replace(/^(\d?\d:[0-5]\d):[0-5]\d$/, '$1');
  return /^\d:/.test(time) ? `0${time}` : time;
}
