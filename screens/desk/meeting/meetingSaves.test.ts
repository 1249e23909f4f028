import { expect, test } from 'vitest';
import { COUNCIL, FORUM } from '../../../practice/council/example.ts';
import { SESSION, startScreensVorbels } from '../../../testing/servers/screensVorbels.ts';
import { readAgendaItems } from '../../vorbels/meetings/agenda.ts';
import { deleteTheMeeting, publishTheMeeting, saveTheStart } from './meetingSaves.ts';

const ABOUT = [SESSION, FORUM] as const;
const readTheLastItem = async () => (await readAgendaItems(SESSION, FORUM)).at(-1);
const ANSWER_LOST = { delivery: { cutAfterBodyBytes: 5 } } as const;

test("an item's start that a colleague has set is shown before another takes its place", async () => {
  const vorbels = await startScreensVorbels();
  const last = vorbels.council(COUNCIL).meetings.get(FORUM)?.agenda.at(-1);
  const shown = await readTheLastItem();
  const tags = () => vorbels.asked.filter(({ path }) => path === '/chapter/tag').length;
  if (!last || !shown) throw new Error('no item');
  last.offset = 4000;
  await expect(saveTheStart(...ABOUT, shown, 4100)).rejects.toThrow(
    'Someone else has changed this too, so nothing is saved yet. It now starts at 1:06:40.',
  );
  expect([last.offset, tags()]).toEqual([4000, 0]);

  vorbels.script('POST /chapter/tag', ANSWER_LOST);
  const shownNow = (await readTheLastItem()) ?? shown;
  await saveTheStart(...ABOUT, shownNow, 4100);
  await saveTheStart(...ABOUT, shownNow, 4100);
  expect([last.offset, tags()]).toEqual([4100, 1]);
});

test('a meeting is published or deleted though the answer was lost', async () => {
  const vorbels = await startScreensVorbels();
  const { meetings, recordings } = vorbels.council(COUNCIL);
  vorbels.script('POST /event/publish', ANSWER_LOST);
  await publishTheMeeting(...ABOUT, true);
  expect(meetings.get(FORUM)?.published).toBe(true);

  const answer = { status: 503 };
  vorbels.script('POST /event/unpublish', { answer });
  await expect(publishTheMeeting(...ABOUT, false)).rejects.toMatchObject(answer);

  recordings.delete(FORUM);
  Object.assign(meetings.get(FORUM) ?? {}, { transcription: false });
  vorbels.script('POST /event/delete', ANSWER_LOST);
  await deleteTheMeeting(...ABOUT);
  expect(meetings.has(FORUM)).toBe(false);
});
