/*
 * Checks how secrets are struck out of the log, how a long log is shortened, and how an owed log
 * reaches support. The sending tests share aLogOwed, which sets up a run folder with two log
 * files, a local upload service and a keeper that already owes a log. A test then scripts the
 * service's next answers with doNext, calls run once for each attempt, and compares the returned
 * boolean, what is still owed and what the service received. State passes from one run to the next
 * through the files in the run folder.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startUploadService } from '../../../practice/uploads/uploadService.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import type { SignedInPerson } from '../vorbels/finishingAnswers.ts';
import {
  LOG_TO_SUPPORT_FILE,
  logsToSupport,
  STRUCK_COPY_FILE,
  THE_LOG_HAS_BEEN_SENT,
} from './logToSupport.ts';
import { lastWholeLines, scrubbed } from './scrubbedLog.ts';
import { createUploadWire } from './uploadWire.ts';

// An unquoted value ends at the first space, while a quoted one is struck out whole. The key must
// be a word of its own, so sessionToken= and passwords= stay. An @ after the path has begun marks
// no password. The last row has the session token itself, which is struck out both as it stands
// and percent-encoded.
test.each([
  ['password=abc def', 'password=<struck-out> def'],
  ['Secret : "two words" kept', 'Secret : <struck-out> kept'],
  ['Authorization: Bearer   abc.def kept', 'Authorization: Bearer <struck-out> kept'],
  ['said bearer\nabc', 'said bearer <struck-out>'],
  ['rtmp://user:p:w@host/live', 'rtmp://user:<struck-out>@host/live'],
  ['http://host:80/a@b', 'http://host:80/a@b'],
  ['Bearer [the session token] kept', 'Bearer <struck-out> kept'],
  ['sessionToken=abc passwords=abc', 'sessionToken=abc passwords=abc'],
  ['a\0b', 'a b'],
  ['at my+token/ and my%2Btoken%2F', 'at <struck-out> and <struck-out>'],
])('%j leaves the computer as %j', (text, struck) => {
  expect(scrubbed(text, 'my+token/')).toBe(struck);
});

test('the end of a long log begins with a whole line', () => {
  expect(lastWholeLines('one\ntwo\n', 8).toString()).toBe('one\ntwo\n');
  expect(lastWholeLines('one\ntwo\n', 7).toString()).toBe('two\n');
  // The last four bytes are exactly the line "two\n", yet nothing is left: once the start is cut
  // off, everything through the first newline goes. Without a newline, as in the next case, the
  // cut end stays as it is.
  expect(lastWholeLines('one\ntwo\n', 4).toString()).toBe('');
  expect(lastWholeLines('onetwo', 3).toString()).toBe('two');
});

async function aLogOwed() {
  const runFolder = temporaryFolder();
  writeFileSync(join(runFolder, 'capture.previous.log'), 'before\n');
  writeFileSync(join(runFolder, 'capture.log'), 'token=abc\n');
  const service = await startUploadService({ folder: temporaryFolder() });
  onTestFinished(() => service.stop());
  const lines: string[] = [];
  // The keeper reads the address through this object at each call, so a test can move it to
  // another service between runs.
  const parts = { files: `${service.address}/files/` };
  const keeper = logsToSupport({
    runFolder,
    clock: () => 99,
    log: (line) => void lines.push(line),
    sessionToken: () => 'the token',
    filesAddress: () => parts.files,
    changed() {},
  });
  // The request is noted at 5 and the clock stands at 99, so owedSince and sentAt cannot be
  // mistaken for each other.
  await keeper.owed(5);
  let signedIn: SignedInPerson = { kind: 'signedIn', person: 3, council: 'northby' };
  return {
    runFolder,
    service,
    keeper,
    lines,
    parts,
    signIn: (answer: SignedInPerson) => (signedIn = answer),
    // Each call is one attempt of the same keeper. The sign-in answer is looked up when asked for,
    // so signIn takes effect from the next run.
    run: (wire = createUploadWire()) =>
      keeper.sendWhatIsOwed({ whoIsSignedIn: async () => signedIn }, wire, () => false),
    requests: () => service.requests.map(({ kind }) => kind).join(' '),
    kept: async () => {
      const uploads = await service.uploads();
      return uploads.map(({ path }) => readFileSync(path, 'utf8'));
    },
  };
}

test('a log that is owed has its secrets struck out once and is sent, and then no longer owed', async () => {
  const { runFolder, service, keeper, lines, run, kept } = await aLogOwed();
  expect(await keeper.asked()).toEqual({ owedSince: 5, sentAt: 0 });
  expect(await run()).toBe(false);
  expect(await kept()).toEqual(['before\ntoken=<struck-out>\n']);
  expect((await service.uploads())[0]?.metadata).toMatchObject({ kind: 'log', council: 'northby' });
  expect(lines).toEqual([THE_LOG_HAS_BEEN_SENT]);
  expect(await keeper.asked()).toEqual({ owedSince: 0, sentAt: 99 });
  // The copy is removed once the log has gone, so that a later request is not answered with old
  // lines.
  expect(existsSync(join(runFolder, STRUCK_COPY_FILE))).toBe(false);
  expect(await run()).toBe(false);
});

test('a send cut off carries on with the same bytes, and a press meanwhile stays owed', async () => {
  const { runFolder, service, keeper, run, requests, kept } = await aLogOwed();
  service.doNext('send', { answer: 503 });
  expect(await run()).toBe(true);
  // The copy already made still has its noted size, so later runs send it and leave this line out.
  // It arrives only with the second upload.
  writeFileSync(join(runFolder, 'capture.log'), 'written since\n');
  service.doNext('ask', { answer: 503 });
  expect(await run()).toBe(true);
  const running = run();
  // The upload has an address by now, so this request changes only the date and leaves the copy in
  // place. When the send ends, 6 differs from the 5 it began with: the log stays owed and the run
  // returns true.
  await keeper.owed(6);
  expect(await running).toBe(true);
  expect(requests()).toBe('create send ask ask send');
  expect(await keeper.asked()).toEqual({ owedSince: 6, sentAt: 99 });
  expect(await run()).toBe(false);
  expect((await kept()).toSorted()).toEqual([
    'before\ntoken=<struck-out>\n',
    'before\nwritten since\n',
  ]);
});

test('a log that is asked for again while its upload begins is copied afresh by the next run', async () => {
  const { runFolder, keeper, lines, run, kept } = await aLogOwed();
  const wire = createUploadWire();
  // The request comes after the copy is made but before the upload's address is kept. With no
  // address, owed removes the copy and its SHA-256, so the run finds that its own no longer
  // matches, sends no bytes and returns true.
  const createLog: typeof wire.createLog = async (...asked) => {
    writeFileSync(join(runFolder, 'capture.log'), 'written since\n');
    await keeper.owed(6);
    return wire.createLog(...asked);
  };
  expect(await run({ ...wire, createLog })).toBe(true);
  expect(await run()).toBe(false);
  expect(lines).toEqual([THE_LOG_HAS_BEEN_SENT]);
  expect(await kept()).toContain('before\nwritten since\n');
});

test('the token never goes to an address kept from another ve-zevoda', async () => {
  const { runFolder, service, parts, run, requests } = await aLogOwed();
  const elsewhere = await startUploadService({ folder: temporaryFolder() });
  onTestFinished(() => elsewhere.stop());
  const here = parts.files;
  parts.files = `${elsewhere.address}/files/`;
  // The upload is begun elsewhere and its address kept, but the log has not gone. Back at the
  // first address the run creates a new upload there, and the other service stays at its two
  // requests, create and send.
  elsewhere.doNext('send', { answer: 503 });
  expect(await run()).toBe(true);
  expect(readFileSync(join(runFolder, LOG_TO_SUPPORT_FILE), 'utf8')).toContain(elsewhere.address);
  parts.files = here;
  expect(await run()).toBe(false);
  expect(requests()).toBe('create send');
  expect(elsewhere.requests).toHaveLength(2);
  expect(await service.uploads()).toHaveLength(1);
});

// Each row gives the scripted answers, whether a run must come back, whether the log is still
// owed, and a part of the last log line. The two booleans differ for a 401: the log is owed, but
// only a sign-in can help. A 413 gives the log up when it answers create, and is tried later when
// it answers send. A run begins an upload again at most once, so a single 404 still ends with the
// log sent, while 404 and then 460 leaves it for later.
test.each<[['create' | 'ask' | 'send', number][], comesBack: boolean, owed: boolean, line: string]>(
  [
    [
      [['create', 413]],
      false,
      false,
      'will not take the log (it answered 413), so it is not sent again',
    ],
    [[['send', 413]], true, true, 've-zevoda answered 413 to the log to support: trying later'],
    [[['send', 404]], false, false, THE_LOG_HAS_BEEN_SENT],
    [
      [
        ['send', 404],
        ['send', 460],
      ],
      true,
      true,
      'answered 460',
    ],
    [
      [
        ['send', 409],
        ['send', 409],
      ],
      true,
      true,
      'answered 409',
    ],
    [[['send', 423]], false, false, THE_LOG_HAS_BEEN_SENT],
    [[['create', 401]], false, true, 'the log to support waits for a sign-in'],
    [[['send', 204]], true, true, 'did not say how much of the log it holds'],
  ],
)('told %j, a run comes back for the log: %s', async (told, comesBack, owed, line) => {
  const { service, keeper, lines, run } = await aLogOwed();
  for (const [kind, answer] of told) service.doNext(kind, { answer });
  expect(await run()).toBe(comesBack);
  expect((await keeper.asked()).owedSince).toBe(owed ? 5 : 0);
  expect(lines.at(-1)).toContain(line);
});

test('it waits for someone to sign in, and an empty log is not sent', async () => {
  const { runFolder, keeper, lines, signIn, run, requests } = await aLogOwed();
  signIn({ kind: 'ended', person: 0, council: null });
  expect(await run()).toBe(false);
  signIn({ kind: 'notSaid', person: 0, council: null });
  expect(await run()).toBe(true);
  expect((await keeper.asked()).owedSince).toBe(5);
  // Neither run before got as far as making a copy, so the emptied files are what is read now. An
  // empty log clears the request but leaves sentAt at 0, as nothing was sent.
  for (const name of ['capture.log', 'capture.previous.log'])
    writeFileSync(join(runFolder, name), '');
  signIn({ kind: 'signedIn', person: 3, council: 'northby' });
  expect(await run()).toBe(false);
  expect(lines.at(-1)).toBe('finishing: the log is empty, so nothing is sent to support');
  expect(await keeper.asked()).toEqual({ owedSince: 0, sentAt: 0 });
  expect(requests()).toBe('');
});
