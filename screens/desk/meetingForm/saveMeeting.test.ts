import { expect, test } from 'vitest';
import { COUNCIL, FORUM } from '../../../practice/council/example.ts';
import { SESSION, startScreensVorbels } from '../../../testing/servers/screensVorbels.ts';
import { readAgendaItems } from '../../vorbels/meetings/agenda.ts';
import { readAllMeetings } from '../../vorbels/meetings/meetings.ts';
import { draftFor, type EditFor, type MeetingDraft } from './meetingDraft.ts';
import { saveTheMeeting } from './saveMeeting.ts';

/** Opens the form, so that a colleague can change the meeting before it is saved. */
async function openTheForm() {
  const vorbels = await startScreensVorbels();
  const meeting = vorbels.council(COUNCIL).meetings.get(FORUM);
  const listed = (await readAllMeetings(SESSION)).find(({ id }) => id === FORUM);
  if (!meeting || !listed) throw new Error('no meeting');
  const formFor: EditFor = {
    is: 'edit',
    meeting: listed,
    agenda: await readAgendaItems(SESSION, FORUM),
  };
  const save = (draft: MeetingDraft, from = formFor) => saveTheMeeting(SESSION, from, draft);
  const updates = () => vorbels.asked.filter(({ path }) => path === '/event/update').length;
  return { vorbels, meeting, formFor, draft: draftFor(formFor), save, updates };
}

test("a corrected title puts back neither a colleague's time and venue nor an item's start", async () => {
  const { meeting, draft, save } = await openTheForm();
  Object.assign(meeting, { date: '2026-11-25T19:00:00.000Z', venue: 'Guildhall' });
  const [first] = meeting.agenda;
  if (first) first.offset = 75;
  const added = { key: 'added', keptId: null, title: 'Votes', storedTitle: '', startSeconds: null };
  const rows = [...draft.rows, added];
  expect(await save({ ...draft, title: 'The forum', rows })).toEqual({
    refusal: null,
    details: { title: 'The forum', day: '2026-11-25', time: '19:00', venue: 'Guildhall' },
  });
  expect(meeting).toMatchObject({ title: 'The forum', date: '2026-11-25T19:00:00.000Z' });
  expect([meeting.agenda[0]?.offset, meeting.agenda.at(-1)?.title]).toEqual([75, 'Votes']);
});

test('what both changed is shown first, and goes with the next save', async () => {
  const { vorbels, meeting, draft, save, updates } = await openTheForm();
  Object.assign(meeting, { venue: 'Guildhall', title: 'Town forum' });
  const typed = { ...draft, venue: 'Library' };
  const refused = await save(typed);
  expect(updates()).toBe(0);
  if (refused.refusal === null) throw new Error('it was sent');
  expect(refused.refusal.message).toBe(
    'Someone else has changed this too, so nothing is saved yet. The venue is now “Guildhall”. What is not saved is still here: save again to use it instead.',
  );
  expect(refused.draft).toMatchObject({ venue: 'Library', title: 'Town forum' });

  vorbels.script('POST /event/update', { delivery: { cutAfterBodyBytes: 5 } });
  await save(refused.draft, refused.formFor);
  await save(refused.draft, refused.formFor);
  expect([meeting, updates()]).toMatchObject([{ venue: 'Library', title: 'Town forum' }, 1]);
});

test('an agenda that both changed keeps the starts of the items that it still has', async () => {
  const { meeting, draft, save } = await openTheForm();
  // The colleague's save has vorbels make every item again, without the last one.
  await save({ ...draft, rows: draft.rows.slice(0, -1) });
  const starts = new Map(meeting.agenda.map(({ title, offset }) => [title, offset]));
  const rows = draft.rows.toReversed();
  const refused = await save({ ...draft, rows });
  if (refused.refusal === null) throw new Error('it was sent');
  expect(refused.refusal.message).toContain('The agenda no longer has “Next steps”.');
  await save(refused.draft, refused.formFor);
  expect(meeting.agenda.map(({ title }) => title)).toEqual(rows.map(({ title }) => title));
  for (const { title, offset } of meeting.agenda) {
    if (starts.has(title)) expect(offset).toBe(starts.get(title));
  }
});

test('an item that is removed and added again under its name is another one', async () => {
  const { meeting, draft, save } = await openTheForm();
  const [first, ...others] = draft.rows;
  const added = { key: 'added', keptId: null, storedTitle: '', startSeconds: null };
  await save({ ...draft, rows: [{ ...added, title: first?.title ?? '' }, ...others] });
  expect(meeting.agenda[0]).toMatchObject({ title: first?.title, offset: null });
});

test.each<[string, (titles: readonly string[]) => readonly string[]]>([
  [
    'The agenda now has “Motion 1”, “Motion 2”, “Motion 3” and 57 other items and no longer has “Next steps”.',
    (titles) => [
      ...titles.slice(0, -1),
      ...Array.from({ length: 60 }, (_, at) => `Motion ${at + 1}`),
    ],
  ],
  ['The agenda now has “Next steps”.', (titles) => [...titles, 'Next steps']],
  ['The agenda items are in another order now.', (titles) => titles.toReversed()],
  ['The agenda is empty now.', () => []],
])('of an agenda that both changed, only the difference is told: %s', async (told, change) => {
  const { draft, save } = await openTheForm();
  const titles = change(draft.rows.map(({ title }) => title));
  const added = { key: 'added', keptId: null, storedTitle: '', startSeconds: null };
  await save({ ...draft, rows: titles.map((title) => ({ ...added, title })) });
  const refused = await save({ ...draft, rows: draft.rows.slice(1) });
  expect(refused.refusal?.message).toContain(` nothing is saved yet. ${told} What is not saved`);
});
