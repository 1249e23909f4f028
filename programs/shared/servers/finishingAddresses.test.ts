import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import {
  filesOf,
  FINISHING_ADDRESSES_FILE_NAME,
  readFinishingAddresses,
  vorbelsOf,
  whyTheAddressesMayNotBeAsked,
  whyTheAddressesMayNotBeUsed,
  writeFinishingAddresses,
} from './finishingAddresses.ts';
import { LIVE_UPLOAD_URL, LIVE_VORBELS_URL } from '../../../protocol/settings.ts';

const LOCAL_VORBELS = 'http://127.0.0.1:8080';
const LOCAL_UPLOADS = 'http://127.0.0.1:1080';
const NOT_HTTPS = 'both addresses must be https://';
const NOT_OWN_VORBELS = 'the vorbels address is not the one this app talks to';
const NOT_LIVE = `an installed app sends recordings to the live ve-zevoda only, ${LIVE_UPLOAD_URL}`;

test.each([
  ['', LIVE_UPLOAD_URL, null],
  ['//', `${LIVE_UPLOAD_URL}:443/files/`, null],
  ['/path', LIVE_UPLOAD_URL, NOT_OWN_VORBELS],
  [':443', LIVE_UPLOAD_URL, NOT_OWN_VORBELS],
  ['', LIVE_UPLOAD_URL.replace('https', 'http'), NOT_HTTPS],
  ['', LIVE_UPLOAD_URL.replace('https', 'HTTPS'), NOT_HTTPS],
  ['', 'https://', NOT_HTTPS],
  ['', null, NOT_HTTPS],
  ['', LIVE_UPLOAD_URL.replace('//', '//user@'), NOT_LIVE],
  ['', LIVE_UPLOAD_URL.replace('//', '//:password@'), NOT_LIVE],
  ['', `${LIVE_UPLOAD_URL}.elsewhere.example`, NOT_LIVE],
  ['', `${LIVE_UPLOAD_URL}:8443`, NOT_LIVE],
])('an installed app given vorbels%s and %s', (vorbelsEnding, uploadAddress, refusal) => {
  const given = { vorbelsAddress: LIVE_VORBELS_URL + vorbelsEnding, uploadAddress };
  expect(whyTheAddressesMayNotBeUsed(given, LIVE_VORBELS_URL, false)).toBe(refusal);
});

const pair = (vorbelsAddress: string, uploadAddress: string) => ({ vorbelsAddress, uploadAddress });
const used = (given: unknown, own: string) => whyTheAddressesMayNotBeUsed(given, own, true);

test('a development run never sends the sign-in of another vorbels to the live ve-zevoda', () => {
  expect(used(pair(LOCAL_VORBELS, LOCAL_UPLOADS), LOCAL_VORBELS)).toBeNull();
  expect(used(pair(LOCAL_VORBELS, `${LIVE_UPLOAD_URL}/files`), LOCAL_VORBELS)).toBe(
    "a run pointed at another vorbels may not send that vorbels' sign-in to the live ve-zevoda",
  );
  expect(
    whyTheAddressesMayNotBeAsked(pair(LOCAL_VORBELS, LIVE_UPLOAD_URL), LOCAL_VORBELS, true),
  ).toBeNull();
  expect(used(pair(LIVE_VORBELS_URL, LOCAL_UPLOADS), LIVE_VORBELS_URL)).toBeNull();
  expect(used(pair(LIVE_VORBELS_URL, LIVE_UPLOAD_URL), LIVE_VORBELS_URL)).toBeNull();
  expect(used(7, LOCAL_VORBELS)).toBe('both addresses must be https:// or http://');
});

test('the addresses that requests are built from', () => {
  for (const path of ['', '/', '/files', '/files/', '/files//']) {
    expect(filesOf(pair('', `https://v${path}`))).toBe('https://v/files/');
  }
  expect(filesOf(pair('', 'https://v/myfiles/'))).toBe('https://v/myfiles/files/');
  expect(vorbelsOf({ vorbelsAddress: 'https://v//', uploadAddress: '' })).toBe('https://v');
});

test('the pair is kept in the run folder, and read only by the app that it was given to', async () => {
  const runFolder = join(temporaryFolder(), 'not', 'there yet');
  const kept = { vorbelsAddress: `${LOCAL_VORBELS}/`, uploadAddress: LOCAL_UPLOADS };
  const read = (own = LOCAL_VORBELS) => readFinishingAddresses(runFolder, own, true);
  expect(await read()).toBeNull();
  const before = { vorbelsAddress: LOCAL_VORBELS, uploadAddress: 'http://127.0.0.1:1' };
  await Promise.all([before, kept].map((pair) => writeFinishingAddresses(runFolder, pair)));
  expect(await read()).toEqual(kept);
  expect(await read('http://127.0.0.1:9999')).toBeNull();
  writeFileSync(join(runFolder, FINISHING_ADDRESSES_FILE_NAME), '{"vorbelsAddress":');
  expect(await read()).toBeNull();
});
