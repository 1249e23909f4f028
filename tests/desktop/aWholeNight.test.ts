/**
 * A council's whole night and the morning after, with every process and server there is. Only the people
 * are played, and the trouble.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { COUNCIL, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { loudest, SILENT_AT_MOST } from '../../testing/sound/decodedSound.ts';
import {
  getTheMeetingReady,
  lampSays,
  press,
  ratherThanWait,
  signIn,
  stop,
} from '../../testing/application/officer.ts';
import {
  type OndravalInACouncil,
  startOndravalInACouncil,
} from '../../testing/application/ondravalInACouncil.ts';
import { openAMeeting } from '../../testing/screens/openAMeeting.ts';
import { whenSettled } from '../../testing/screens/whenSettled.ts';
import { until } from '../../testing/until.ts';

/** The AudioSpecificConfig of AAC-LC, 48000 Hz, mono. */
const AAC_48000_MONO = '1188';
/** The test broadcast lasts for half a minute. */
const TESTED_WITHIN = { timeout: 90_000 };

test('a meeting is broadcast through every trouble, and is cut, transcribed and published in the morning', async () => {
  const ondraval = await startOndravalInACouncil();
  onTestFinished(ondraval.end);
  const { store, streaming, vorbels } = ondraval.council;
  const ferncombe = councilIn(store, COUNCIL);
  const meeting = ferncombe.meetings.get(MEETING_DUE_NOW);
  const page = await ondraval.page();
  await signIn(page);
  await checkTheNetwork(page);
  await getTheMeetingReady(page);
  await press(page, 'Test broadcast');
  await page.getByText('Every step to listeners worked.').waitFor(TESTED_WITHIN);

  await holdTheMeeting(page, ondraval);
  expect(
    vorbels.asked
      .filter(({ method, path }) => method === 'POST' && path.startsWith('/ctrl/'))
      .map(({ path, body }) => [path, (body as { eventid?: unknown }).eventid]),
  ).toEqual(
    ['prepare', 'start', 'pause', 'start', 'stop'].map((order) => [
      `/ctrl/${order}`,
      MEETING_DUE_NOW,
    ]),
  );
  const streams = streaming.published.filter(({ streamName }) => streamName === COUNCIL);
  // The first stream made way for the test broadcast.
  expect(streams.map(({ ended }) => ended)).toEqual(['stopped', 'cut', 'stopped']);
  expect(Buffer.from(streams[1]?.soundConfig ?? []).toString('hex')).toBe(AAC_48000_MONO);
  expect(meeting?.agenda.map(({ offset }) => offset !== null).slice(0, 3)).toEqual([
    true,
    true,
    false,
  ]);

  const morning = await ondraval.startAgain();
  const recording = () => ferncombe.recordings.get(MEETING_DUE_NOW)?.path ?? '';
  await until("this device's copy, which has no gap", () => recording().includes('-app_'));
  await finishTheMeeting(await morning.page());
  expect(meeting?.published).toBe(true);
});

async function checkTheNetwork(page: Page): Promise<void> {
  await press(page, 'Broadcast');
  await press(page, 'Test the network');
  const found = page.getByRole('list', { name: 'What the network test found' });
  expect((await found.innerText()).split('\n')).toEqual([
    expect.stringContaining('Ondraval was reached'),
    expect.stringContaining('The upload service was reached'),
    expect.stringContaining('A secure connection to the broadcast server was made'),
    expect.stringContaining('The broadcast server accepted a test broadcast'),
  ]);
}

async function holdTheMeeting(page: Page, { council, seen }: OndravalInACouncil): Promise<void> {
  const frames = () =>
    council.streaming.published.findLast(({ streamName }) => streamName === COUNCIL)?.frames ?? [];
  await press(page, 'Go live');
  const beforeTheStart = frames().length;
  await ratherThanWait(page, 'Go live now');
  await lampSays(page, 'On air');
  await page.getByRole('button', { name: 'Start this item: 1 Apologies for absence' }).click();

  await page.getByRole('button', { name: 'Mute (hold)' }).hover();
  await page.mouse.down();
  await lampSays(page, 'Muted');
  await page.mouse.up();
  await lampSays(page, 'On air');
  await adjourn(page);
  expect(councilIn(council.store, COUNCIL).public).toBe(true);
  await page.getByRole('button', { name: 'Start this item: 2 Declarations of interest' }).click();
  await page.getByText('Started at ').waitFor();
  expect(beforeTheStart).toBeGreaterThan(0);
  expect(loudest(frames().slice(0, beforeTheStart))).toBeLessThanOrEqual(SILENT_AT_MOST);
  expect(loudest(frames())).toBeGreaterThan(1000);

  const capture = seen().processes.find(({ name }) => name === 'Ondraval capture');
  process.kill(capture?.processId ?? NaN, 'SIGKILL');
  await page.getByRole('alert').getByText('Is the meeting still going on?').waitFor();
  await lampSays(page, 'Recording the room. Not yet sending it.');
  const sent = council.streaming.published.length;
  expect(council.streaming.published.at(-1)?.ended).toBe('cut');
  await press(page, 'Carry on broadcasting');
  await lampSays(page, 'On air');
  expect(council.streaming.published).toHaveLength(sent + 1);

  await stop(page);
  for (const confirmed of [
    'Ondraval has the stop',
    'Nothing is arriving at the streaming server',
    "Your council's player shows the meeting has finished",
    /^The recording on this device is saved, \d+ s/,
  ]) {
    await page.getByText(confirmed).waitFor();
  }
}

/** Presses in a hurry, where things were a moment ago. */
async function adjourn(page: Page): Promise<void> {
  const sound = page.locator('label', { hasText: 'Adjournment sound' });
  const { x = 0, y = 0 } = (await sound.boundingBox()) ?? {};
  await sound.click();
  await lampSays(page, 'Adjournment sound');
  await page.getByRole('button', { name: 'Pause', exact: true }).dblclick();
  await lampSays(page, 'Paused. Nothing from the room is being sent.');
  await page.getByText('Pausing…').waitFor({ state: 'hidden' });
  await whenSettled(page);
  await page.mouse.click(x + 8, y + 8);
  await press(page, 'Resume');
  await lampSays(page, 'Adjournment sound');
  await sound.click();
  await lampSays(page, 'On air');
}

async function finishTheMeeting(page: Page): Promise<void> {
  await openAMeeting(page, 'Past', 'Full Council', 'Edit the recording');
  await page.getByRole('textbox', { name: 'Starts at', exact: true }).fill('0:00:02');
  await press(page, 'Save as a new version');
  await page.getByText('The new version is in use.').waitFor();
  await page.getByRole('tab', { name: 'Transcript' }).click();
  await press(page, 'Transcribe this meeting');
  await page.getByText(/^Transcribed: \d+ lines/).waitFor();
  await page.getByRole('tab', { name: 'Publishing' }).click();
  await press(page, 'Publish');
  await page.getByText('Published', { exact: true }).waitFor();
}
