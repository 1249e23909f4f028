/** A vorbels that is gone when the officer needs it, with every process and server there is. */
import { expect, test } from 'vitest';
import { loudest, SILENT_AT_MOST } from '../../testing/sound/decodedSound.ts';
import { goLive, lampSays, stop } from '../../testing/application/officer.ts';
import { until } from '../../testing/until.ts';
import { getAMeetingReady } from './ondravalUnderTest.ts';

test('vorbels is killed once it has prepared the meeting: the room stays unheard, and that is said', async () => {
  const { page, vorbels, streaming } = await getAMeetingReady();
  // Closed after the meeting is prepared but before Go live is pressed, so the request to start
  // finds no server.
  await vorbels.close();
  await goLive(page);
  await page
    .getByText(
      'Ondraval could not be reached to start the meeting. Nothing from the room is being sent. Press Go live again.',
    )
    .waitFor();
  // A stream may be published by now, but its frames may be no louder than the level that counts
  // as silence.
  expect(loudest(streaming.published[0]?.frames ?? [])).toBeLessThanOrEqual(SILENT_AT_MOST);
});

test('vorbels is killed once it has started the meeting: the room is sent and recorded, and nothing more is claimed', async () => {
  const { page, vorbels, streaming } = await getAMeetingReady();
  await goLive(page);
  // The start must have reached vorbels before it is closed, or this would be the case of the test
  // above.
  await until('the start', () => vorbels.asked.some(({ path }) => path === '/ctrl/start'));
  await vorbels.close();
  await lampSays(page, 'Sending. Ondraval has not confirmed it is arriving.');
  await stop(page);
  await page.getByText('Ondraval has not confirmed the stop.').waitFor();
  await page.getByText('The recording on this device is saved').waitFor();
  // The stream is ended by the stop itself, although vorbels is no longer there to confirm it.
  expect(streaming.published[0]?.ended).toBe('stopped');
});
