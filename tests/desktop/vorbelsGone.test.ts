/** A vorbels that is gone when the officer needs it, with every process and server there is. */
import { expect, onTestFinished, test } from 'vitest';
import type { Page } from 'playwright-core';
import { loudest, SILENT_AT_MOST } from '../../testing/sound/decodedSound.ts';
import {
  getTheMeetingReady,
  goLive,
  lampSays,
  signIn,
  stop,
} from '../../testing/application/officer.ts';
import {
  type OndravalInACouncil,
  startOndravalInACouncil,
} from '../../testing/application/ondravalInACouncil.ts';
import { until } from '../../testing/until.ts';

async function getAMeetingReady(): Promise<{ ondraval: OndravalInACouncil; page: Page }> {
  const ondraval = await startOndravalInACouncil();
  onTestFinished(ondraval.end);
  const page = await ondraval.page();
  await signIn(page);
  await getTheMeetingReady(page);
  return { ondraval, page };
}

test('vorbels is killed once it has prepared the meeting: the room stays unheard, and that is said', async () => {
  const { ondraval, page } = await getAMeetingReady();
  const { vorbels, streaming } = ondraval.council;
  await vorbels.close();
  await goLive(page);
  await page
    .getByText(
      'Ondraval could not be reached to start the meeting. Nothing from the room is being sent. Press Go live again.',
    )
    .waitFor();
  expect(loudest(streaming.published[0]?.frames ?? [])).toBeLessThanOrEqual(SILENT_AT_MOST);
});

test('vorbels is killed once it has started the meeting: the room is sent and recorded, and nothing more is claimed', async () => {
  const { ondraval, page } = await getAMeetingReady();
  const { vorbels, streaming } = ondraval.council;
  await goLive(page);
  await until('the start', () => vorbels.asked.some(({ path }) => path === '/ctrl/start'));
  await vorbels.close();
  await lampSays(page, 'Sending. Ondraval has not confirmed it is arriving.');
  await stop(page);
  await page.getByText('Ondraval has not confirmed the stop.').waitFor();
  await page.getByText('The recording on this device is saved').waitFor();
  expect(streaming.published[0]?.ended).toBe('stopped');
});
