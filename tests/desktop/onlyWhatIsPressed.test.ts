/** The officer's last press decides what is on air: tried with every process and server there is. */
import { readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { COUNCIL, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { loudest, SILENT_AT_MOST } from '../../testing/sound/decodedSound.ts';
import { goLive, lampSays, press, stop } from '../../testing/application/officer.ts';
import { until } from '../../testing/until.ts';
import { captureIn, getAMeetingReady } from './ondravalUnderTest.ts';

const ELEVEN_MINUTES = 660_000;

test('a page that is loaded again puts no room on air for a meeting that another device took live', async () => {
  const { page, store, vorbels, streaming } = await getAMeetingReady();
  Object.assign(councilIn(store, COUNCIL), { action: 'streaming', eventId: MEETING_DUE_NOW });
  const asked = vorbels.asked.length;
  await page.reload();
  const rowsRead = () =>
    vorbels.asked.slice(asked).filter(({ path }) => path.startsWith('/info/ctrl/')).length;
  await until('the row to be read again and again', () => rowsRead() >= 3);
  await lampSays(
    page,
    'Ondraval shows this council broadcasting a meeting. This device is not sending it.',
  );
  expect(loudest(streaming.published[0]?.frames ?? [])).toBeLessThanOrEqual(SILENT_AT_MOST);
});

test('a Stop that the capture obeys late is told to vorbels at once, and shown as one', async () => {
  const { ondraval, page, vorbels } = await getAMeetingReady();
  await goLive(page);
  await lampSays(page, 'On air');
  const capture = captureIn(ondraval);
  process.kill(capture, 'SIGSTOP');
  await stop(page);
  await page.getByText("This device's broadcast could not be stopped.").waitFor();
  process.kill(capture, 'SIGCONT');
  await page.getByText('Ondraval has the stop').waitFor();
  expect(vorbels.asked.filter(({ path }) => path === '/ctrl/stop')).toHaveLength(1);
});

test('whoever turns back to a meeting lost long ago is asked once, and the next begins from Home', async () => {
  const { ondraval, page: before, store, streaming } = await getAMeetingReady();
  await goLive(before);
  await lampSays(before, 'On air');
  ondraval.act({ do: 'sleep' });
  const later = await ondraval.startAgain(() => makeTheLossOlder(ondraval.dataFolder));
  const page = await later.page();
  await page.getByText('Is the meeting still going on?').waitFor();
  const sent = streaming.published.length;
  await press(page, 'Carry on broadcasting');
  await lampSays(page, 'On air');
  expect(streaming.published).toHaveLength(sent + 1);

  await stop(page);
  await page.getByText('Ondraval has the stop').waitFor();
  const { meetings } = councilIn(store, COUNCIL);
  const { date = '' } = meetings.get(MEETING_DUE_NOW) ?? {};
  Object.assign(meetings.get(MEETING_DUE_NOW + 1) ?? {}, { date });
  await press(page, 'Home');
  await page.getByRole('button', { name: /^Broadcast this meeting/ }).click();
  await lampSays(page, 'Ready to go live. The room is not being broadcast yet.');
});

function makeTheLossOlder(dataFolder: string): void {
  const recordings = join(dataFolder, 'capture', 'recordings');
  const then = new Date(Date.now() - ELEVEN_MINUTES);
  for (const file of readdirSync(recordings, { recursive: true, encoding: 'utf8' })) {
    utimesSync(join(recordings, file), then, then);
  }
}
