/** The desk's sections about the council itself, in a real browser with vorbels and the archive behind them. */
import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { COUNCIL } from '../../practice/council/example.ts';
import { councilIn } from '../../practice/council/store.ts';
import { FFMPEG } from '../../testing/sound/decodedSound.ts';
import { type Screens, startScreens } from '../../testing/screens/screens.ts';

let screens: Screens;
beforeAll(async () => void (screens = await startScreens()));
afterAll(() => screens.close());

async function open(section: string): Promise<Page> {
  const page = await screens.open({ signedInAs: 1 });
  await press(page, section);
  return page;
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

test('photos arrive upright, small and on white, and a file that is none is refused', async () => {
  const page = await open('Councillors');
  const add = async (name: string, file: Buffer) => {
    const chooser = page.waitForEvent('filechooser');
    await press(page, `Add a photo of ${name}`);
    await (await chooser).setFiles({ name: 'photo', mimeType: 'image/png', buffer: file });
  };
  await add('Ruth Calloway', Buffer.from('no photo'));
  await page.getByText('That file could not be read as a photo.').waitFor();

  // A photo taken with the camera held sideways: its left half is the upper one.
  const halves = 'color=red:s=2000x3000[left];color=blue:s=2000x3000[right];[left][right]hstack';
  await add('Owen Marsh', turned(drawn(halves, 'mjpeg')));
  await page.getByText('The photo of Owen Marsh is added.').waitFor();
  const sideways = arrivedPhotoOf('Owen Marsh');
  expect([sideways.width, sideways.height]).toEqual([384, 512]);
  expect(sideways.colourAt(0.5, 0.1)).toBe('red');
  expect(sideways.colourAt(0.5, 0.9)).toBe('blue');

  await add('Lucy Tranter', drawn('color=black@0:s=300x200,format=rgba', 'apng'));
  await page.getByText('The photo of Lucy Tranter is added.').waitFor();
  const clear = arrivedPhotoOf('Lucy Tranter');
  expect([clear.width, clear.height, clear.colourAt(0.5, 0.5)]).toEqual([300, 200, 'white']);
  await page.getByRole('button', { name: 'Change the photo of Lucy Tranter' }).waitFor();
});

test('a name can be typed for somebody new after news of another change', async () => {
  const page = await open('Councillors');
  await press(page, 'Remove Owen Marsh');
  await page.getByText('Owen Marsh is removed.').waitFor();
  await press(page, 'Add someone');
  await page.keyboard.type('Nadia Rahman');
  expect(await page.getByLabel('Name 2').inputValue()).toBe('Nadia Rahman');
});

test('a person is invited, invited again, made an Admin and removed', async () => {
  const { store } = screens.council;
  const { people } = councilIn(store, COUNCIL);
  const page = await open('Settings');
  const email = 'nadia.rahman@ferncombe.gov.uk';
  await page.getByLabel('Their name').fill(' Nadia Rahman ');
  await page.getByLabel('Their email').fill(email);
  await page.keyboard.press('Enter');
  await page.getByText(`Their code is on its way to ${email}`).waitFor();
  expect(await page.getByLabel('Their name').inputValue()).toBe('');

  await press(page, 'Nadia Rahman, Member · Invited');
  await press(page, 'Send the invitation again, Nadia Rahman');
  await page.getByText('A new invitation code is on its way').waitFor();
  expect(store.emails.map(({ to }) => to)).toEqual([email, email]);
  await press(page, 'Make an Admin, Nadia Rahman');
  await page.getByText('Nadia Rahman is an Admin now.').waitFor();
  expect(people.at(-1)).toMatchObject({ name: 'Nadia Rahman', role: 'admin' });

  await press(page, 'Remove Nadia Rahman');
  await press(page, 'Remove Nadia Rahman');
  await page.getByText('Nadia Rahman is removed, and signed out everywhere.').waitFor();
  await page.getByRole('button', { name: /^Nadia/ }).waitFor({ state: 'detached' });
  expect(people.map(({ email }) => email)).not.toContain(email);
});

test.each([
  ['Settings', null, 'Their name'],
  ['Councillors', 'Key terms', 'A new key term'],
])('what is typed in %s is left only after a question', async (section, tab, field) => {
  const page = await open(section);
  if (tab !== null) await page.getByRole('tab', { name: tab }).click();
  await page.getByLabel(field).fill('Nadia');
  await press(page, 'Back');
  await press(page, 'Stay here');
  expect(await page.getByLabel(field).inputValue()).toBe('Nadia');
});

test("a channel is disconnected, and another chosen on Google's page", async () => {
  const page = await open('Settings');
  await press(page, 'Disconnect this channel');
  await press(page, 'Disconnect');
  const opened = page.waitForEvent('popup');
  await press(page, 'Connect a YouTube channel');
  const google = await opened;
  await page.getByText("Choose the channel on Google's page.").waitFor();
  await google.getByRole('link', { name: 'Practice channel' }).click();
  await page.getByText(/^Connected to Ferncombe Borough Council by Priya Nair on/).waitFor();
  expect(await page.getByText("Choose the channel on Google's page.").count()).toBe(0);
});

test("the chart tells the day that is pointed at, and a year's chosen tab stays", async () => {
  const rows = [
    { date: '2024-03-05', viewers: 120 },
    { date: '2024-03-05', viewers: 1 },
    { date: '2024-05-07', viewers: 0 },
  ];
  const path = `/static/analytics/live/${COUNCIL}/${COUNCIL}-live-2024.json`;
  screens.council.store.files.set(path, { type: 'application/json', body: JSON.stringify(rows) });
  const page = await open('Statistics');
  await page.getByRole('tab', { name: '2024' }).click();
  const chart = page.getByLabel(
    'Daily viewers in 2024: 2 broadcast days, busiest 120 on 5 Mar 2024.',
  );
  const { width = 0 } = (await chart.boundingBox()) ?? {};
  await chart.hover({ position: { x: width * 0.9, y: 5 } });
  expect(await page.locator('.chart__day').innerText()).toBe('5 Mar 2024: 1 viewer');
  expect(await chart.getByRole('img', { name: '5 Mar 2024: 120 viewers' }).count()).toBe(1);

  await page.getByRole('tab', { name: 'On-demand reports' }).click();
  await page.getByRole('link', { name: /^Interactive on-demand report for/ }).waitFor();
  await page.getByRole('tab', { name: 'Live viewers' }).click();
  const table = page.getByRole('table', { name: 'Days with viewers in 2024, newest first' });
  expect(await table.getByRole('row').allInnerTexts()).toEqual([
    'Day\tViewers',
    '5 Mar 2024\t1',
    '5 Mar 2024\t120',
  ]);
});

function drawn(filter: string, format: string): Buffer {
  const picture = ['-frames:v', '1', '-f', format, 'pipe:1'];
  return execFileSync(FFMPEG, ['-v', 'error', '-f', 'lavfi', '-i', filter, ...picture]);
}

/** Adds to a photo's data that the camera was held on its side. */
function turned(jpeg: Buffer): Buffer {
  const record = '45786966000049492a0008000000010012010300010000000600000000000000';
  const length = (record.length / 2 + 2).toString(16).padStart(4, '0');
  return Buffer.concat([
    jpeg.subarray(0, 2),
    Buffer.from(`ffe1${length}${record}`, 'hex'),
    jpeg.subarray(2),
  ]);
}

function arrivedPhotoOf(name: string) {
  const { store } = screens.council;
  const { photo } = councilIn(store, COUNCIL).roster.find((member) => member.name === name) ?? {};
  const file = store.files.get(photo ?? '');
  const jpeg = Buffer.from(file && 'body' in file ? file.body : '');
  const frame = jpeg.indexOf(Buffer.from('ffc0', 'hex'));
  const [height, width] = [jpeg.readUInt16BE(frame + 5), jpeg.readUInt16BE(frame + 7)];
  const decode = ['-v', 'error', '-i', 'pipe:0', '-f', 'rawvideo', '-pix_fmt', 'rgb24', 'pipe:1'];
  const colours = execFileSync(FFMPEG, decode, { input: jpeg });
  return {
    width,
    height,
    colourAt(across: number, down: number): string {
      const at = (Math.floor(height * down) * width + Math.floor(width * across)) * 3;
      const lit = [...colours.subarray(at, at + 3)].map((part) => Number(part > 127)).join('');
      return { '100': 'red', '001': 'blue', '111': 'white' }[lit] ?? lit;
    },
  };
}
