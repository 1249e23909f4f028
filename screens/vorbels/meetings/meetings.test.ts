import { expect, test } from 'vitest';
import { FORUM, MEETING_DUE_NOW } from '../../../practice/council/example.ts';
import {
  SESSION,
  signedInWith,
  startScreensVorbels,
} from '../../../testing/servers/screensVorbels.ts';
import { askCommitteeSystemRefresh, readAgendaItems } from './agenda.ts';
import { readTheDownload } from './download.ts';
import { londonNow } from '../../words/days.ts';
import {
  AGENDA_ITEM_GONE_TEXT,
  CreateUncertain,
  MEETING_GONE_TEXT,
  createMeeting,
  deleteMeeting,
  publishMeeting,
  tagAgendaItemNow,
  tagChapter,
  updateMeeting,
} from './meetingChanges.ts';
import {
  type Meeting,
  isUpcoming,
  meetingsOfKind,
  readAllMeetings,
  readTodaysMeetings,
  searchMeetings,
} from './meetings.ts';

const COUNCIL = 'ferncombe';
const idsOf = (list: Meeting[]) => list.map(({ id }) => id);
const DETAILS = { title: 'Forum', day: '2026-03-05', time: '18:30', venue: null };

function meeting(facts: Partial<Meeting>): Meeting {
  return {
    ...DETAILS,
    id: 1,
    published: false,
    hasRecording: false,
    pointsAtRecording: false,
    transcribes: false,
    source: 'hand',
    ...facts,
  };
}

test('makes a meeting, changes it, publishes it, starts its items and deletes it', async () => {
  await startScreensVorbels();
  const agenda = [
    { title: 'Welcome', startSeconds: null },
    { title: 'Parking', startSeconds: 90 },
  ];
  const id = await createMeeting(SESSION, DETAILS, agenda);
  await publishMeeting(SESSION, id, true);
  await updateMeeting(SESSION, id, { ...DETAILS, venue: 'Corn Exchange' }, null);
  const made = (await readAllMeetings(SESSION)).find((one) => one.id === id);
  expect(made).toEqual(meeting({ id, venue: 'Corn Exchange', published: true }));

  const items = await readAgendaItems(SESSION, id);
  expect(items[1]).toMatchObject({ title: 'Parking', startedAtSeconds: 90 });
  const [welcome = 0, parking = 0] = items.map((item) => item.id);
  await tagChapter(SESSION, id, welcome, 0);
  await tagChapter(SESSION, id, parking, null);
  const [first, second] = await readAgendaItems(SESSION, id);
  expect(first).toMatchObject({ startedAtSeconds: null, storedStartSeconds: 0 });
  expect(second).toMatchObject({ storedStartSeconds: null });
  expect(await tagAgendaItemNow(SESSION, id, welcome)).toBe('tagged');
  expect(await tagAgendaItemNow(SESSION, id, 1)).toBe('itemUnknown');
  await expect(tagChapter(SESSION, id, 1, 5)).rejects.toThrow(AGENDA_ITEM_GONE_TEXT);

  await deleteMeeting(SESSION, id);
  await expect(deleteMeeting(SESSION, id)).rejects.toThrow(MEETING_GONE_TEXT);
  const gone = publishMeeting(signedInWith('old token'), id, true);
  await expect(gone).rejects.toMatchObject({ status: 401, message: 'Signed out' });
});

// If such a meeting were made again, the council would have it twice.
test.each([
  [{ status: 502, body: {} }, true],
  [{ status: 408, body: { message: 'Too slow' } }, true],
  [{ status: 200, body: 'made' }, true],
  [{ status: 200, body: { success: 1, id: 0 } }, true],
  [{ status: 400, body: { message: 'No title' } }, false],
  [{ status: 200, body: { success: 0, message: 'Event Not Created' } }, false],
])(
  'a new meeting whose request is answered with %j may have been made: %j',
  async (answer, isUncertain) => {
    const vorbels = await startScreensVorbels();
    vorbels.script('POST /event/create', { answer });
    const failure = await createMeeting(SESSION, DETAILS, []).catch((error: unknown) => error);
    expect(failure instanceof CreateUncertain).toBe(isUncertain);
  },
);

test('reads a meeting however vorbels writes it', async () => {
  const vorbels = await startScreensVorbels();
  const date = '2026-03-05T18:30:00.000Z';
  const event = [
    { id: 7, title: '', venue: '', date, path: 'null', assetid: '3', published: '1' },
    { id: 8, title: 'A', venue: 'B', date, path: 'a.mp4', mgov_id: '0', cmis_id: '17' },
    { id: '9', title: 'C', date },
    { id: 10, title: 'D' },
  ];
  vorbels.script('GET /info/event/all/:council', { answer: { body: { success: 1, event } } });
  expect(await readAllMeetings(SESSION)).toEqual([
    meeting({ id: 7, title: 'Meeting 7', published: true, pointsAtRecording: true }),
    meeting({ id: 8, title: 'A', venue: 'B', hasRecording: true, source: 'cmis' }),
  ]);
});

test("finds today's meetings", async () => {
  await startScreensVorbels();
  const today = await readTodaysMeetings(SESSION);
  const ids = new Set(today.map(({ id }) => id));
  expect(ids).toEqual(new Set([MEETING_DUE_NOW, MEETING_DUE_NOW + 1]));
});

test('counts a meeting as coming up until four hours after its time, unless it is recorded', () => {
  // London is an hour ahead of UTC in July.
  const now = londonNow(Date.parse('2026-07-06T13:00:00Z'));
  expect(now).toEqual({ day: '2026-07-06', time: '14:00' });
  const today = { day: now.day };
  expect(isUpcoming(meeting({ ...today, time: '10:01' }), now)).toBe(true);
  expect(isUpcoming(meeting({ ...today, time: '10:00' }), now)).toBe(false);
  expect(isUpcoming(meeting({ ...today, time: '18:00', hasRecording: true }), now)).toBe(false);
  expect(isUpcoming(meeting({ day: '2026-07-07', hasRecording: true }), now)).toBe(true);
});

test('orders the lists by day, time and id, and finds titles by their words', () => {
  const now = { day: '2026-03-05', time: '12:00' };
  const meetings = [
    meeting({ id: 2, day: '2026-03-06', time: '10:00', title: 'Planning Committee' }),
    meeting({ id: 1, day: '2026-03-06', time: '10:00' }),
    meeting({ id: 3, day: '2026-03-05', time: '18:00', published: true }),
    meeting({ id: 9, day: '2026-03-04', time: '10:00' }),
    meeting({ id: 10, day: '2026-03-04', time: '10:00' }),
  ];
  expect(idsOf(meetingsOfKind('upcoming', meetings, now))).toEqual([3, 1, 2]);
  expect(idsOf(meetingsOfKind('past', meetings, now))).toEqual([10, 9]);
  expect(idsOf(meetingsOfKind('unpublished', meetings, now))).toEqual([2, 1, 10, 9]);
  expect(idsOf(searchMeetings(meetings, '  committee   PLAN '))).toEqual([2]);
  expect(searchMeetings(meetings, ' ')).toHaveLength(5);
  const titles = ['Children’s Services', "Children's Services"].map((title) => meeting({ title }));
  expect(searchMeetings(titles, "children's")).toHaveLength(2);
  expect(searchMeetings(titles, 'Children’s')).toHaveLength(2);
});

test('reads agenda items in their order, with what can be read of them', async () => {
  const vorbels = await startScreensVorbels();
  const chapters = [
    { id: 5, chapter: '  ', offset: -1, updatedAt: 'never' },
    { id: 4, number: ' 3a ', chapter: ' Parking ', chapindex: 2, offset: 90 },
    { id: 3, number: 3, chapter: 'Budget', chapindex: 2, updatedAt: '2026-03-05T18:30:00Z' },
    { id: 'x', chapindex: 0 },
  ];
  vorbels.script('GET /info/chapters/:council/:meeting', {
    answer: { body: { success: 1, chapters } },
  });
  const none = { startedAtSeconds: null, storedStartSeconds: null, writtenAtMs: null };
  const writtenAtMs = Date.parse('2026-03-05T18:30:00Z');
  expect(await readAgendaItems(SESSION, 1)).toEqual([
    {
      ...none,
      id: 3,
      key: 'Budget 0',
      number: '3',
      title: 'Budget',
      storedTitle: 'Budget',
      writtenAtMs,
    },
    {
      ...none,
      id: 4,
      key: ' Parking  0',
      number: '3a',
      title: 'Parking',
      storedTitle: ' Parking ',
      startedAtSeconds: 90,
      storedStartSeconds: 90,
    },
    { ...none, id: 5, key: '   0', number: null, title: 'Agenda item', storedTitle: '  ' },
  ]);
});

test('asks for the committee system to be read again, where there is one', async () => {
  const vorbels = await startScreensVorbels();
  expect(await askCommitteeSystemRefresh(SESSION)).toBe('asked');
  // vorbels answers with only this number once it has begun.
  vorbels.script('POST /data/updateexternaldata', { answer: { body: 0 } });
  expect(await askCommitteeSystemRefresh(SESSION)).toBe('asked');
  vorbels.script('POST /data/updateexternaldata', { answer: { body: 'busy' } });
  await expect(askCommitteeSystemRefresh(SESSION)).rejects.toThrow();
  vorbels.script('POST /data/updateexternaldata', null);
  vorbels.council(COUNCIL).committeeSystem = null;
  expect(await askCommitteeSystemRefresh(SESSION)).toBe('noCommitteeSystem');
});

test('offers a download only from an address that can be trusted', async () => {
  const vorbels = await startScreensVorbels();
  const ready = {
    recordingAvailable: true,
    fileAvailable: true,
    assetId: 3,
    name: 'a.mp4',
    size: -1,
    address: 'https://archive/a.mp4',
    expiresAtMs: 9,
  };
  const read = (body: unknown) => {
    vorbels.script('GET /editing/download/:council/:meeting', { answer: { body } });
    return readTheDownload(SESSION, FORUM);
  };
  const { recordingAvailable: available, ...file } = ready;
  expect(await read({ success: 1, ...ready })).toEqual({ available, ...file, size: null });
  expect(await read({ success: 1, recordingAvailable: false })).toEqual({ available: false });
  const insecure = { success: 1, ...ready, address: 'http://archive/a.mp4' };
  await expect(read(insecure)).rejects.toThrow('the app does not understand');
  const signedOut = read({ success: 0, message: 'Account Not Found' });
  await expect(signedOut).rejects.toMatchObject({ status: 401 });
});
