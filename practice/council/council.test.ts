import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';
import { runFfmpeg } from '../archive/ffmpeg.ts';
import { copyForTheCouncil } from './builtCopy.ts';
import { startPracticeCouncil } from './council.ts';
import { ADMIN, COUNCIL, FORUM, MEETING_DUE_NOW, MICROSOFT_ACCOUNT } from './example.ts';
import BUILT_IN from './settings.json' with { type: 'json' };

async function start() {
  const council = await startPracticeCouncil({ folder: temporaryFolder() });
  onTestFinished(() => council.close());
  let token = '';
  const ask = async (
    method: 'GET' | 'POST' | 'PUT',
    path: string,
    body?: unknown,
    server = council.vorbels.plainAddress,
  ): Promise<Record<string, unknown>> => {
    const answer = await fetch(server + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
    const said = (await answer.json()) as Record<string, unknown>;
    return { ...said, status: answer.status };
  };
  return {
    ...council,
    ask,
    async signIn() {
      const { council: account, ...typed } = ADMIN;
      token = String((await ask('POST', '/auth/session', { account, ...typed }))['token']);
    },
  };
}

test('signs in by password, by the code of a reset, and by Microsoft once a council is chosen', async () => {
  const { ask, signIn, store } = await start();
  const { council: account, email } = ADMIN;
  expect(await ask('GET', '/auth/session')).toMatchObject({ status: 401, success: 0 });
  const wrong = { account, email, password: 'guessed' };
  expect(await ask('POST', '/auth/session', wrong)).toMatchObject({ status: 401 });
  await signIn();
  expect(await ask('GET', '/auth/session')).toMatchObject({
    success: 1,
    person: { id: 1, name: 'Priya Nair', email, role: 'admin' },
    account: { uid: COUNCIL, title: 'Ferncombe Borough Council' },
    session: { signedInWith: 'password' },
    update: { state: 'current' },
    terms: { accepted: true },
  });

  await ask('POST', '/auth/session/reset', { account, email });
  const changed = { invitation: store.emails.at(-1)?.code, password: 'another-password' };
  expect(await ask('POST', '/auth/session/invitation', changed)).toMatchObject({ success: 1 });
  expect(await ask('POST', '/auth/session/invitation', changed)).toMatchObject({ status: 401 });
  const now = { account, email, password: 'another-password' };
  expect(await ask('POST', '/auth/session', now)).toMatchObject({ success: 1 });

  store.microsoftTokens.set('from Microsoft', MICROSOFT_ACCOUNT);
  const microsoftToken = 'from Microsoft';
  const toChoose = await ask('POST', '/auth/session/microsoft', { microsoftToken });
  expect(toChoose).toMatchObject({ status: 409, master: 0 });
  expect(toChoose['councils']).toHaveLength(3);
  const chosen = { microsoftToken, account: 'wharfe' };
  expect(await ask('POST', '/auth/session/microsoft', chosen)).toMatchObject({
    account: { uid: 'wharfe' },
    session: { signedInWith: 'microsoft' },
  });
});

test('takes a meeting through its broadcast, and refuses wrong requests in words', async () => {
  const { ask, signIn } = await start();
  const order = (what: string, eventid = MEETING_DUE_NOW) =>
    ask('POST', `/ctrl/${what}`, { account: COUNCIL, eventid });
  expect(await order('prepare')).toMatchObject({ status: 200, message: 'Account Not Found' });
  await signIn();
  expect(await order('prepare', 1)).toMatchObject({ message: 'Event Not Found' });
  await order('prepare');
  const row = async () =>
    (await ask('GET', `/info/ctrl/${COUNCIL}`))['ctrl'] as Record<string, unknown>;
  expect(await row()).toMatchObject({ action: 'offline', eventid: MEETING_DUE_NOW });
  expect(await order('pause')).toMatchObject({ success: 0, message: 'Broadcast Not Running' });
  expect(await order('start')).toMatchObject({ message: 'Broadcast Started', pushPublish: true });
  expect(await order('pause')).toMatchObject({ success: 1, message: 'Broadcast Paused' });
  const paused = await row();
  expect(await order('start')).toMatchObject({ message: 'Broadcast Resumed' });
  const resumed = await row();
  expect(resumed).toEqual({ ...paused, action: 'streaming', startedatms: expect.any(Number) });
  expect(resumed['startedatms']).toBeGreaterThan(Number(paused['startedatms']));
  await order('stop');
  expect(await row()).toMatchObject({ eventid: null, lastbroadcasteventid: MEETING_DUE_NOW });
  const { afterStop } = await ask('GET', `/info/stream/${COUNCIL}`);
  expect(afterStop).toMatchObject({ stoppedAt: expect.any(String) });
});

const page = (archive: string) => `fetch("${archive}/a.png"); fetch("${BUILT_IN.uploadUrl}")`;

test('cuts a recording into one that plays, and takes a correction only for its broadcast', async () => {
  const { ask, signIn, store, archive, transcription } = await start();
  await signIn();
  const meeting = FORUM - 1;
  const about = `${COUNCIL}/${meeting}`;
  const inUse = async () =>
    (await ask('GET', `/editing/versions/${about}`))['current'] as {
      assetId: number;
      file: string;
    };
  const keep = [
    [10_000, 60_000],
    [90_000, 120_000],
  ];
  const { assetId: fromAssetId } = await inUse();
  const change = { fromAssetId, keep, pauses: [[60_000, 90_000]] };
  expect(await ask('POST', `/editing/trim/${about}`, change)).toMatchObject({ success: 1 });
  await until('the version', async () => (await inUse()).assetId !== fromAssetId);
  // The sentence spoken in the pause's place takes three seconds.
  const kept = [
    [10_000, 60_000, 0],
    [90_000, 120_000, 53_000],
  ];
  expect(await inUse()).toMatchObject({ kept, sentencePauses: [[60_000, 90_000]] });
  expect(await ask('POST', `/editing/trim/${about}`, change)).toMatchObject({ success: 0 });
  const { file } = await inUse();
  const played = await fetch(`${archive.plainAddress}/${COUNCIL}/${file}`, {
    headers: { range: 'bytes=4-7' },
  });
  expect([played.status, await played.text()]).toEqual([206, 'ftyp']);
  const made = store.files.get(`/${COUNCIL}/${file}`) as { path: string };
  const { said } = await runFfmpeg(['-i', made.path, '-t', '0', '-f', 'null', '-']);
  expect(said).toContain('Duration: 00:01:23');

  const lines = `/api/councils/${COUNCIL}/meetings/${meeting}/speakers`;
  const run = store.councils.get(COUNCIL)?.transcripts.get(meeting)?.startedAt;
  const name = (of: unknown) =>
    ask('PUT', lines, { speakerMap: [], run: of }, transcription.plainAddress);
  expect(await name('an earlier one')).toMatchObject({ status: 412 });
  expect(await name(run)).toMatchObject({ status: 200 });
});

test("gives a build the council's own addresses", () => {
  const folder = temporaryFolder();
  const [built, copy] = [join(folder, 'out'), join(folder, 'copy')];
  mkdirSync(join(built, 'screens'), { recursive: true });
  writeFileSync(join(built, 'screens', 'index.js'), page(BUILT_IN.archiveUrl));
  copyForTheCouncil(built, copy, { archiveUrl: 'http://127.0.0.1:4000' });
  expect(readFileSync(join(copy, 'screens', 'index.js'), 'utf8')).toBe(
    page('http://127.0.0.1:4000'),
  );
});
