/** A meeting as its officer holds it, with every process and server there is. */
import { expect, onTestFinished, test } from 'vitest';
import type { Page } from 'playwright-core';
import { MEETING_DUE_NOW } from '../../practice/council/example.ts';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import type { PublishedFrame } from '../../practice/streaming/streaming.ts';
import { decodedSound } from '../../testing/decodedSound.ts';
import {
  getTheMeetingReady,
  goLive,
  lampSays,
  press,
  ratherThanWait,
  signIn,
  stop,
} from '../../testing/officer.ts';
import {
  type OndravalInACouncil,
  startOndravalInACouncil,
} from '../../testing/ondravalInACouncil.ts';
import { until } from '../../testing/until.ts';

/** The AudioSpecificConfig of AAC-LC, 48000 Hz, mono. */
const AAC_48000_MONO = '1188';
/** Of the 32768 that a sample can reach. */
const SILENT_AT_MOST = 4;

async function getAMeetingReady(): Promise<{ ondraval: OndravalInACouncil; page: Page }> {
  const ondraval = await startOndravalInACouncil();
  onTestFinished(ondraval.end);
  const page = await ondraval.page();
  await signIn(page);
  await getTheMeetingReady(page);
  return { ondraval, page };
}

function ordersOf({ vorbels }: PracticeCouncil): [path: string, meeting: unknown][] {
  return vorbels.asked
    .filter(({ method, path }) => method === 'POST' && path.startsWith('/ctrl/'))
    .map(({ path, body }) => [path, (body as { eventid?: unknown }).eventid]);
}

function loudest(frames: readonly PublishedFrame[]): number {
  const sound = frames.map(({ body }, number) => ({ number, sound: body, from: 'room' }) as const);
  return decodedSound(sound).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
}

test('a meeting goes live, is muted, paused and stopped, and each server is told what it must know', async () => {
  const { ondraval, page } = await getAMeetingReady();
  const { council } = ondraval;
  const [stream] = council.streaming.published;
  if (!stream) throw new Error('Nothing is published');
  await press(page, 'Go live');
  const beforeTheStart = stream.frames.length;
  await ratherThanWait(page, 'Go live now');
  await lampSays(page, 'On air');

  await page.getByRole('button', { name: 'Mute (hold)' }).hover();
  await page.mouse.down();
  await lampSays(page, 'Muted');
  await page.mouse.up();
  await lampSays(page, 'On air');
  await press(page, 'Pause');
  await lampSays(page, 'Paused. Nothing from the room is being sent.');
  await press(page, 'Resume');
  await lampSays(page, 'On air');

  await stop(page);
  for (const confirmed of [
    'Ondraval has the stop',
    'Nothing is arriving at the streaming server',
    "Your council's player shows the meeting has finished",
    /^The recording on this device is saved, \d+ s/,
  ]) {
    await page.getByText(confirmed).waitFor();
  }
  expect(ordersOf(council)).toEqual(
    ['prepare', 'start', 'pause', 'start', 'stop'].map((order) => [
      `/ctrl/${order}`,
      MEETING_DUE_NOW,
    ]),
  );
  expect(council.streaming.published).toHaveLength(1);
  expect(stream.ended).toBe('stopped');
  expect(Buffer.from(stream.soundConfig ?? []).toString('hex')).toBe(AAC_48000_MONO);
  expect(beforeTheStart).toBeGreaterThan(0);
  expect(loudest(stream.frames.slice(0, beforeTheStart))).toBeLessThanOrEqual(SILENT_AT_MOST);
  expect(loudest(stream.frames)).toBeGreaterThan(1000);
});

test('a capture that is killed on air publishes nothing until the officer has answered', async () => {
  const { ondraval, page } = await getAMeetingReady();
  const { published } = ondraval.council.streaming;
  await goLive(page);
  await lampSays(page, 'On air');
  const capture = ondraval.seen().processes.find(({ name }) => name === 'Ondraval capture');
  process.kill(capture?.processId ?? NaN, 'SIGKILL');
  await page.getByRole('alert').getByText('Is the meeting still going on?').waitFor();
  await lampSays(page, 'Recording the room. Not yet sending it.');
  expect(published.map(({ ended }) => ended)).toEqual(['cut']);
  await press(page, 'Carry on broadcasting');
  await lampSays(page, 'On air');
  expect(published.map(({ ended }) => ended)).toEqual(['cut', null]);
  expect(ordersOf(ondraval.council).map(([path]) => path)).toEqual([
    '/ctrl/prepare',
    '/ctrl/start',
  ]);
});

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
