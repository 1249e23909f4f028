/*
 * Checks, through the page and the questions asked, that a half-filled form survives both ways of
 * closing when the officer stays, and that the application ends once leaving is confirmed.
 */
import { expect, onTestFinished, test } from 'vitest';
import { press, signIn } from '../../testing/application/officer.ts';
import { startOndravalInACouncil } from '../../testing/application/ondravalInACouncil.ts';

const TITLE = 'Extraordinary Council';

test('what is typed and not saved is not lost with the window, or a quit, without a question', async () => {
  const ondraval = await startOndravalInACouncil();
  onTestFinished(ondraval.end);
  const page = await ondraval.page();
  await signIn(page);
  await press(page, 'Meetings');
  await press(page, 'New meeting');
  const title = page.getByLabel('Title').first();
  await title.fill(TITLE);

  for (const deed of ['closeTheWindow', 'quit'] as const) {
    ondraval.act({ do: deed });
    await ondraval.shows('the question', ({ questions }) => questions.length > 0);
    expect(ondraval.seen().questions).toMatchObject([
      { message: 'Close Ondraval without saving?' },
    ]);
    ondraval.act({ press: 'Stay here' });
    // The question has to be gone before the next round, or that round's wait would be met by the
    // old question and not by one that the second deed raised.
    await ondraval.shows('no question', ({ questions }) => questions.length === 0);
    expect(await title.inputValue()).toBe(TITLE);
  }
  ondraval.act({ do: 'closeTheWindow' });
  await ondraval.shows('the question', ({ questions }) => questions.length > 0);
  ondraval.act({ press: 'Close without saving' });
  expect(await ondraval.ended).toBe(0);
});
