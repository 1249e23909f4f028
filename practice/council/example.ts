/**
 * The council that the practice servers show: Ferncombe Borough Council, with a meeting due now, a
 * year of earlier ones and people of every kind. Its days move with today.
 */
import {
  type AgendaItem,
  type Council,
  type Meeting,
  type Store,
  councilIn,
  emptyStore,
  newPerson,
} from './store.ts';

/**
 * Serves both as the council's key in the store and as a part of the archive's paths, so the two
 * stay in step.
 */
export const COUNCIL = 'ferncombe';
/** The person to sign in as. */
export const ADMIN = {
  council: COUNCIL,
  email: 'priya.nair@ferncombe.gov.uk',
  password: 'practice-makes-perfect',
};
/**
 * Keeps the council and password of ADMIN. The person made for this address gets no role below, so
 * the default of `newPerson` makes her a plain member.
 */
export const MEMBER = { ...ADMIN, email: 'hannah.doyle@ferncombe.gov.uk' };
/** This account signs in to three councils with Microsoft. */
export const MICROSOFT_ACCOUNT = ADMIN.email;

/**
 * The ids of the meetings are kept apart: 48300 to 48305 are due now or coming, the forum has
 * 48213 and the earlier ones count down from 48212 to 48171. All are below the 50,000 from which
 * `nextId` counts up, so a new meeting can't take one of them.
 */
export const MEETING_DUE_NOW = 48_300;
/** A meeting that was made by hand and recorded, and is not published yet. */
export const FORUM = 48_213;

const DAY = 86_400_000;

const CHAMBER = 'Council Chamber, Town Hall';

/** The meetings of each eight weeks, the latest first: title, venue, clock, and days before today. */
const EARLIER: readonly [string, string | null, string, number][] = [
  ['Planning Committee', 'Committee Room 1', '18:00', 7],
  ['Overview and Scrutiny Committee', CHAMBER, '18:30', 14],
  ['Cabinet', CHAMBER, '17:00', 21],
  ['Licensing Committee', null, '10:00', 28],
  ['Planning Committee', 'Committee Room 1', '18:00', 35],
  ['Full Council', CHAMBER, '18:30', 42],
  ['Audit and Governance Committee', 'Committee Room 2', '18:00', 49],
];
/**
 * The columns are those of EARLIER, but the days count forward from today.
 */
const COMING: readonly [string, string, string, number][] = [
  ['Planning Committee', 'Committee Room 1', '18:00', 7],
  ['Cabinet', CHAMBER, '17:00', 12],
  ['Overview and Scrutiny Committee', CHAMBER, '18:30', 19],
  ['Full Council', CHAMBER, '18:30', 49],
];
/**
 * Must stay above the largest number of days in EARLIER, 49, or the rounds would overlap and the
 * latest would no longer come first.
 */
const EIGHT_WEEKS = 56;
/**
 * Six rounds of seven meetings make 42, the oldest of them 49 + 5 * 56 = 329 days before today.
 */
const TIMES_BACK = 6;

const FULL_COUNCIL_AGENDA = [
  'Apologies for absence',
  'Declarations of interest',
  'Minutes of the last meeting',
  "Mayor's announcements",
  'Questions from members of the public',
  'Budget and council tax',
  'Local plan: responses to the consultation',
  'Appointments to outside bodies',
  'Motions on notice',
];
const SHORT_AGENDA = FULL_COUNCIL_AGENDA.slice(0, 3);
/**
 * Each title has the second of the recording at which it begins, or null for an item that has no
 * place in it yet.
 */
const FORUM_AGENDA: readonly [string, number | null][] = [
  ['Welcome and introductions', 102],
  ['Market Square: what the survey said', 347],
  ['Parking and the bus station', 1490],
  ['Empty shops: the grant scheme', 2846],
  ['Questions from the floor', 3718],
  ['Next steps', null],
];

export function exampleStore(now = Date.now()): Store {
  const store = emptyStore();
  // Has to come before the people are made, as they copy the terms from the store as the version
  // they accepted.
  store.terms = '2026-01-05';
  const council = councilIn(store, COUNCIL);
  Object.assign(council, {
    title: 'Ferncombe Borough Council',
    website: 'https://www.ferncombe.gov.uk/',
    committeeSystem: { kind: 'mgov', address: 'https://democracy.ferncombe.gov.uk/' },
    publicPage: 'https://www.ondraval.example/ferncombe',
  });
  addThePeople(store, council, now);
  addTheMeetings(council, now);

  const elsewhere = {
    harrowmere: 'Harrowmere District Council',
    wharfe: 'Upper Wharfe Town Council',
  };
  // Each council gets a person object of its own with the same id and Microsoft account, so a
  // change to her in one council leaves the others alone.
  for (const [name, title] of Object.entries(elsewhere)) {
    const other = councilIn(store, name);
    other.title = title;
    other.people.push(priyaNair(store));
  }
  return store;
}

function addThePeople(store: Store, { people }: Council, now: number): void {
  // Spread into those who have joined. The two without it keep a null password and no accepted
  // terms, and have an invitation code instead.
  const known = { termsAccepted: store.terms, password: ADMIN.password };
  // A negative number gives a time ahead: `daysAgo(-5)` lets one invitation run for five more
  // days, while `daysAgo(20)` makes the other one long expired.
  const daysAgo = (days: number) => new Date(now - days * DAY).toISOString();
  people.push(
    priyaNair(store),
    newPerson({
      ...known,
      id: 2,
      name: 'Owen Marsh',
      email: 'owen.marsh@ferncombe.gov.uk',
      role: 'admin',
      lastSignInAt: daysAgo(12),
    }),
    newPerson({
      ...known,
      id: 3,
      name: 'Hannah Doyle',
      email: MEMBER.email,
      microsoft: MEMBER.email,
      lastSignInAt: daysAgo(7),
    }),
    newPerson({
      id: 4,
      name: 'Tom Ashdown',
      email: 'tom.ashdown@ferncombe.gov.uk',
      code: { text: 'an-invitation-for-tom', until: daysAgo(-5) },
    }),
    newPerson({ ...known, id: 5, name: 'Ruth Calloway', email: 'ruth.calloway@ferncombe.gov.uk' }),
    newPerson({
      id: 6,
      name: 'Sam Okafor',
      email: 'sam.okafor@ferncombe.gov.uk',
      code: { text: 'an-invitation-too-old', until: daysAgo(20) },
    }),
  );
}

function priyaNair({ terms }: Store): Council['people'][number] {
  return newPerson({
    id: 1,
    name: 'Priya Nair',
    email: ADMIN.email,
    role: 'admin',
    password: ADMIN.password,
    microsoft: MICROSOFT_ACCOUNT,
    termsAccepted: terms,
  });
}

function addTheMeetings({ meetings }: Council, now: number): void {
  // Takes only the day from the shifted moment and puts the given clock on it. On 5 March 2026,
  // `on(7, '18:00')` gives 2026-03-12T18:00:00.000Z, where the Z is a matter of form: the clock is
  // the town's.
  const on = (days: number, clock: string) =>
    `${londonTime(now + days * DAY).slice(0, 10)}T${clock}:00.000Z`;
  // Spread first in each meeting, so that fields written after it win. Without `as const` the
  // source would widen to string and no longer fit a Meeting.
  const fromTheSystem = { source: 'mgov', transcription: true, published: false } as const;

  // Cuts off the last digit of the minutes and puts a 0 there, which rounds down to ten minutes:
  // 18:34 becomes 18:30. The meeting has thus always just begun or is about to be late.
  const dueNow: Meeting['date'] = `${londonTime(now).slice(0, 15)}0:00.000Z`;
  // Both dates have the same shape, so comparing them as text below compares them as times. At
  // 20:17 the due date is 20:10, which is later than 19:00 and is used for both meetings.
  const atSeven = on(0, '19:00');

  meetings.set(MEETING_DUE_NOW, {
    ...fromTheSystem,
    title: 'Full Council',
    venue: CHAMBER,
    date: dueNow,
    agenda: agendaOf(MEETING_DUE_NOW, FULL_COUNCIL_AGENDA),
  });
  meetings.set(MEETING_DUE_NOW + 1, {
    ...fromTheSystem,
    title: 'Licensing Sub-Committee',
    venue: 'Committee Room 1',
    // The meeting that is due stays the first of the day, late in the evening too.
    date: dueNow > atSeven ? dueNow : atSeven,
    transcription: false,
    agenda: agendaOf(MEETING_DUE_NOW + 1, FULL_COUNCIL_AGENDA.slice(0, 4)),
  });
  for (const [at, [title, venue, clock, days]] of COMING.entries()) {
    const id = MEETING_DUE_NOW + 2 + at;
    // Only meetings less than two weeks away have an agenda: those in 7 and 12 days get three
    // items, those in 19 and 49 days none.
    const agenda = days < 14 ? agendaOf(id, SHORT_AGENDA) : [];
    meetings.set(id, { ...fromTheSystem, title, venue, date: on(days, clock), agenda });
  }

  meetings.set(FORUM, {
    title: 'Town centre forum',
    venue: 'Corn Exchange',
    date: on(-23, '19:00'),
    published: false,
    transcription: true,
    source: 'hand',
    agenda: agendaOf(
      FORUM,
      FORUM_AGENDA.map(([title]) => title),
    ).map((item, at) => ({
      ...item,
      offset: FORUM_AGENDA[at]?.[1] ?? null,
    })),
  });
  // Counts down across all rounds, so a smaller id is an older meeting.
  let id = FORUM;
  for (let round = 0; round < TIMES_BACK; round += 1) {
    for (const [title, venue, clock, days] of EARLIER) {
      id -= 1;
      // A meeting without a venue stands for one that was not published. That is one in each
      // round, which leaves 36 published.
      const published = venue !== null;
      const date = on(-days - round * EIGHT_WEEKS, clock);
      const agenda = agendaOf(id, SHORT_AGENDA);
      meetings.set(id, { ...fromTheSystem, title, venue, date, published, agenda });
    }
  }
}

function agendaOf(meeting: number, titles: readonly string[]): AgendaItem[] {
  // The ids stay unique across meetings as long as an agenda has at most 100 items. The third item
  // of meeting 48300 gets id 4830002 and number 3.
  return titles.map((title, at) => ({
    id: meeting * 100 + at,
    number: String(at + 1),
    title,
    offset: null,
    updatedAt: '2026-01-05T09:00:00.000Z',
  }));
}

/** The day and clock in Ferncombe, written as vorbels does: `2026-03-05T18:30`. */
function londonTime(moment: number): Meeting['date'] {
  // The Swedish locale writes the date as year, month, day with a space before a 24-hour clock, so
  // only the space needs changing. The time zone brings in summer time, whatever zone the machine
  // is in.
  const inLondon = new Intl.DateTimeFormat('sv-SE', {
    timeZone: 'Europe/London',
    dateStyle: 'short',
    timeStyle: 'short',
  });
  return inLondon.format(moment).replace(' ', 'T');
}
