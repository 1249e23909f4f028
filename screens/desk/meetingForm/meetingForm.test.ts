import { expect, test } from 'vitest';
import { COUNCIL } from '../../../practice/council/example.ts';
import { SESSION, startScreensVorbels } from '../../../testing/servers/screensVorbels.ts';
import type { AgendaItem } from '../../vorbels/meetings/agenda.ts';
import type { Meeting } from '../../vorbels/meetings/meetings.ts';
import { makeMeeting, MESSAGE_MAY_HAVE_BEEN_MADE } from './makeMeeting.ts';
import {
  agendaIn,
  detailsIn,
  draftFor,
  type FormFor,
  isAgendaChanged,
  isARealDay,
  isUnsaved,
  type MeetingDraft,
  whatIsWrong,
} from './meetingDraft.ts';

const DETAILS = { title: 'Harbour forum', day: '2026-11-02', time: '18:30', venue: null };
const MEETING = { details: DETAILS, agenda: [] };
const A_MEETING_LISTED = [48_213];
const make = (knownIds: readonly number[]) => makeMeeting(SESSION, MEETING, knownIds);
const ANSWER_LOST = { delivery: { cutAfterBodyBytes: 5 } } as const;

test('a new meeting is looked for after a lost answer, and never made again', async () => {
  const vorbels = await startScreensVorbels();
  const { meetings } = vorbels.council(COUNCIL);
  vorbels.script('POST /event/create', ANSWER_LOST);
  const known = [...meetings.keys()];
  const found = await make(known);
  expect(found).toEqual({ id: [...meetings.keys()].at(-1), wasFound: true });

  // There are now two such meetings, and nobody can say which is the new one.
  await expect(make(known)).rejects.toThrow(MESSAGE_MAY_HAVE_BEEN_MADE);
  const reads = () => vorbels.asked.filter(({ method }) => method === 'GET').length;
  const before = reads();
  await expect(make([])).rejects.toThrow(MESSAGE_MAY_HAVE_BEEN_MADE);
  expect(reads()).toBe(before);

  const answer = { status: 400, body: { success: 0 } };
  vorbels.script('POST /event/create', { answer });
  await expect(make(A_MEETING_LISTED)).rejects.not.toThrow(MESSAGE_MAY_HAVE_BEEN_MADE);
});

const ITEM: AgendaItem = {
  id: 7,
  key: ' 0',
  number: null,
  title: 'Agenda item',
  storedTitle: ' ',
  startedAtSeconds: null,
  storedStartSeconds: 0,
  writtenAtMs: null,
};
const LONG = 'x'.repeat(256);
const EDITED: FormFor = {
  is: 'edit',
  meeting: { ...DETAILS, id: 1, title: LONG } as Meeting,
  agenda: [ITEM, { ...ITEM, id: 8, storedTitle: LONG }],
};
const ADDED = { key: 'added', keptId: null, title: '', storedTitle: '', startSeconds: null };

test.each<[string, Partial<MeetingDraft>, object]>([
  ['what was stored is held to no limit', {}, {}],
  [
    'each field says what is wrong with it',
    { title: ' ', day: '30/2/2026', time: '24:00', venue: 'x'.repeat(16_384) },
    {
      title: 'Give the meeting a title.',
      day: 'Give the day, such as 25/11/2026.',
      time: 'Give the time, such as 18:30.',
      venue: 'The venue can be at most 16383 characters long. It has 16384.',
    },
  ],
  [
    'characters are counted as people do',
    { title: '🌊'.repeat(256), time: '18:30:00' },
    { title: 'The title can be at most 255 characters long. It has 256.' },
  ],
  ...['7:30pm', '12:305', '12:30:5', '12:30:60'].map(
    (time): [string, Partial<MeetingDraft>, object] => [
      `${time} is no time`,
      { title: '🌊', time },
      { time: 'Give the time, such as 18:30.' },
    ],
  ),
  [
    'an item that was added needs a name',
    { rows: [ADDED] },
    { added: 'Give item 1 a name, or remove it.' },
  ],
])('%s', (_name, changed, wrong) => {
  expect(whatIsWrong({ ...draftFor(EDITED), ...changed }, EDITED)).toEqual(wrong);
});

test('a day and a time are taken as people write them', () => {
  const draft = { ...draftFor(EDITED), day: ' 2/11/2026', time: '9:30' };
  expect(draftFor(EDITED).day).toBe('02/11/2026');
  expect(detailsIn(draft)).toMatchObject({ day: '2026-11-02', time: '09:30' });
  expect(detailsIn({ ...draft, day: '2026-11-02' }).day).toBe('2026-11-02');
  expect(detailsIn({ ...draft, day: '5/1/27' }).day).toBe('2027-01-05');
});

test('only real days are taken', () => {
  expect(['2026-02-29', '2028-02-29', '2026-2-9'].map(isARealDay)).toEqual([false, true, false]);
});

test('items in another order are a changed agenda, and each keeps its start', () => {
  const draft = draftFor(EDITED);
  const [first, second] = draft.rows;
  const spaced = { ...draft, rows: draft.rows.map((row) => ({ ...row, title: `${row.title} ` })) };
  expect([isUnsaved(draft, EDITED), isUnsaved(spaced, EDITED)]).toEqual([false, true]);
  expect(isAgendaChanged(spaced, EDITED)).toBe(false);
  const moved = { ...draft, rows: [second, first].flatMap((row) => row ?? []) };
  expect(isAgendaChanged(moved, EDITED)).toBe(true);
  expect(agendaIn(moved)).toEqual([
    { title: LONG, startSeconds: 0 },
    { title: '', startSeconds: 0 },
  ]);
});
