/*
 * Runs sendTheRecording through createUploadWire against a practice upload service, with its notes
 * kept in a temporary folder. Each test gets a service, folder and joined file of its own, may
 * then queue answers or change the notes, and calls send once or more. The notes on disk are all
 * that one send hands to the next, so a second call stands for a later run. What is checked is the
 * outcome, the order of the requests, the notes and the log lines.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { NOTHING_CHOSEN } from '../../../testing/newNotes.ts';
import {
  startUploadService,
  type Conduct,
  type RequestKind,
} from '../../../practice/uploads/uploadService.ts';
import { temporaryFolder } from '../../../testing/temporaryFolder.ts';
import { JOINED_FILE_NAME } from '../joining/joinedRecording.ts';
import { readSendingNotes } from '../notes/sendingNotes.ts';
import {
  itsMeetingIs,
  theJoinedFileIs,
  uploadBegunIfStillOf,
  uploadHasReached,
} from '../notes/sendingSteps.ts';
import { sendTheRecording, type RecordingToSend } from './recordingSender.ts';
import { createUploadWire } from './uploadWire.ts';

/**
 * Names the recording's folder, and so stands in the prefix of each log line that the sender
 * writes.
 */
const ID = 'northby-7-20260301T190000Z';
const PERSON = 3;
/**
 * Small enough for one request to carry, so an undisturbed upload is one create and one send. The
 * tests that break off at 100,000 bytes stop halfway.
 */
const LENGTH = 200_000;

/**
 * The hash and length must be noted before the first send: the sender takes both from the notes,
 * not from the file, and throws when no SHA-256 is kept.
 */
async function aRecordingToSend() {
  const service = await startUploadService({
    folder: temporaryFolder(),
    // The session token is simply the person's number as text, so token '3' makes the upload
    // person 3's.
    personOf: (token) => Number(token),
  });
  onTestFinished(() => service.stop());
  const folder = join(temporaryFolder(), ID);
  mkdirSync(folder);
  const bytes = Buffer.alloc(LENGTH, 'sound');
  writeFileSync(join(folder, JOINED_FILE_NAME), bytes);
  await theJoinedFileIs(folder, createHash('sha256').update(bytes).digest('hex'), LENGTH);
  const lines: string[] = [];
  const recording: RecordingToSend = {
    council: 'northby',
    meetingId: 7,
    began: 1_700_000_000_000,
    chosen: { meetingChosenId: 0, councilChosen: null },
  };
  // Read through a function at each turn of the sender's loop, so stop() also counts for a send
  // made after it.
  let stopping = false;
  const parts = {
    wire: createUploadWire(),
    filesAddress: `${service.address}/files/`,
    stopping: () => stopping,
    clock: () => 1234,
    // Takes off the prefix with the folder's name, so that the tests compare only what was said.
    log: (line: string) => void lines.push(line.replace(`finishing ${ID}: `, '')),
    sendingChanged() {},
  };
  return {
    service,
    folder,
    lines,
    // The token and the upload stay PERSON's whatever is passed. signedInNow is only what the
    // sender hears when it asks afresh, which it does after a 404 to an ask or a send. The look
    // always gives null, so it never holds bytes back.
    send(signedInNow = PERSON) {
      const whoIsSignedInNow = async () => signedInNow;
      const who = { sessionToken: String(PERSON), person: PERSON, whoIsSignedInNow };
      return sendTheRecording(parts, folder, recording, who, async () => null);
    },
    notes: () => readSendingNotes(folder),
    // Counts over all the sends of a test, not only the last one.
    requests: () => service.requests.map(({ kind }) => kind).join(' '),
    stop: () => (stopping = true),
  };
}

test('a recording arrives whole, as the person signed in, and is sent', async () => {
  const { service, send, notes, lines, requests } = await aRecordingToSend();
  expect(await send()).toBe('sent');
  expect(requests()).toBe('create send');
  const [upload] = await service.uploads();
  expect(upload).toMatchObject({ bytes: LENGTH, metadata: { person: '3', meeting: '7' } });
  expect(await notes()).toMatchObject({ sentAtClock: 1234, uploads: [{ sentBytes: LENGTH }] });
  expect(lines).toEqual([
    'sending 200000 bytes to ve-zevoda',
    'sent 200000 of 200000 bytes',
    've-zevoda has all of it',
  ]);
});

type Told = [RequestKind, number, Record<string, string>?];

// A 400 to a create is forgiven once, as the second create leaves out when the recording began. A
// 204 with offset 5 is not the 200,000 expected, so the sender asks before it sends more. Two 409s
// end the send: the first notes that it asked after sending from 0, and the second finds it still
// at 0, which is no further. For the same reason only two of the nine 204s with offset 0 are used.
test.each<[Told[], outcome: string, requests: string, lastLine: string]>([
  [[['create', 400]], 'sent', 'create create send', 've-zevoda has all of it'],
  [
    [
      ['create', 400],
      ['create', 400],
    ],
    'tryLater',
    'create create',
    've-zevoda answered 400: trying later',
  ],
  [
    [['create', 401]],
    'waitsForASignIn',
    'create',
    've-zevoda says the session has ended: waiting for a sign-in',
  ],
  [
    [['create', 403]],
    'notThisCouncil',
    'create',
    've-zevoda says the person signed in is not at northby',
  ],
  [[['create', 409]], 'tryLater', 'create', 've-zevoda says the meeting is live: trying later'],
  [[['create', 302]], 'tryLater', 'create', 've-zevoda answered 302: trying later'],
  [
    [['create', 201, { Location: 'http://127.0.0.1:1/files/1' }]],
    'tryLater',
    'create',
    've-zevoda gave the upload an address that is not its own: trying later',
  ],
  [
    [['send', 204]],
    'tryLater',
    'create send',
    've-zevoda did not say how much it holds: trying later',
  ],
  [
    [['send', 204, { 'Upload-Offset': '5' }]],
    'sent',
    'create send ask send',
    've-zevoda has all of it',
  ],
  [[['send', 409]], 'sent', 'create send ask send', 've-zevoda has all of it'],
  [
    [
      ['send', 409],
      ['send', 409],
    ],
    'tryLater',
    'create send ask send',
    've-zevoda will not take bytes from 0, where it says it is: trying later',
  ],
  [
    Array.from({ length: 9 }, () => ['send', 204, { 'Upload-Offset': '0' }]),
    'tryLater',
    'create send ask send',
    've-zevoda will not take bytes from 0, where it says it is: trying later',
  ],
  [[['send', 404]], 'sent', 'create send create send', 've-zevoda has all of it'],
  [
    [
      ['send', 404],
      ['send', 404],
    ],
    'tryLater',
    'create send create send',
    've-zevoda has lost the upload twice in one run: trying later',
  ],
  [
    [['send', 423]],
    'beingPassedOn',
    'create send',
    've-zevoda has every byte and is passing it on',
  ],
  [
    [
      ['send', 460],
      ['send', 460],
    ],
    'sent',
    'create send create send create send',
    've-zevoda has all of it',
  ],
])('told %j, it ends with %s', async (told, outcome, asked, lastLine) => {
  const { service, send, requests, lines } = await aRecordingToSend();
  // Each answer waits for a request of its own kind: of two 404s for a send, the second meets the
  // send after a new create, which is answered as usual.
  for (const [kind, answer, headers = {}] of told) service.doNext(kind, { answer, headers });
  expect(await send()).toBe(outcome);
  expect(requests()).toBe(asked);
  expect(lines.at(-1)).toBe(lastLine);
});

// The third 460 is the last, as a new start needs a count below 3. A 404 refuses for good only on
// a create; on a send it means that the upload has gone.
test.each<[Told[], because: string, why: string]>([
  [[['create', 404]], 'noSuchMeeting', 'vorbels has no meeting 7 for northby'],
  [[['send', 413]], 'tooBig', 'it is too big'],
  [[['create', 415]], 'notARecording', 've-zevoda does not take it for a recording'],
  [
    [
      ['send', 460],
      ['send', 460],
      ['send', 460],
    ],
    'wrongSha256',
    'what arrived did not match its SHA-256, 3 times',
  ],
])('told %j, it is refused for good', async (told, because, why) => {
  const { service, send, notes, lines } = await aRecordingToSend();
  for (const [kind, answer] of told) service.doNext(kind, { answer });
  expect(await send()).toBe('refused');
  expect((await notes()).refusedBecause).toBe(because);
  expect(lines.at(-1)).toBe(`ve-zevoda will not take it, and it will not be sent again: ${why}`);
});

// A dropped connection and a 503 both end the first run with the upload's address already noted,
// so the second run begins with an ask instead of a create.
test.each<[Conduct, outcome: string]>([
  [{ dropAfterBytes: 100_000 }, 'tryLater'],
  [{ answer: 503, afterBytes: 100_000 }, 'tryLater'],
])('a send let down by %j is carried on, and never begun again', async (conduct, outcome) => {
  const { service, send, requests } = await aRecordingToSend();
  service.doNext('send', conduct);
  expect(await send()).toBe(outcome);
  expect(await send()).toBe('sent');
  expect(requests()).toBe('create send ask send');
});

test('an upload being passed on is only asked about, until ve-zevoda has it', async () => {
  const { service, send, requests, notes } = await aRecordingToSend();
  service.passingOn = true;
  expect(await send()).toBe('beingPassedOn');
  expect(await send()).toBe('beingPassedOn');
  // All the bytes are noted as arrived although the recording is not yet sent, and the later runs
  // only ask.
  expect((await notes()).uploads).toMatchObject([{ sentBytes: LENGTH }]);
  service.passingOn = false;
  expect(await send()).toBe('sent');
  expect(requests()).toBe('create send ask ask');
});

test('an upload that somebody else began is kept for them', async () => {
  const { service, folder, send, notes, lines } = await aRecordingToSend();
  const theirs = `${service.address}/files/theirs`;
  // Person 8's address is under this service's own files address, or the sender would forget it
  // before it began.
  await uploadBegunIfStillOf(folder, 8, theirs, NOTHING_CHOSEN);
  await uploadHasReached(folder, 8, LENGTH);
  expect(await send()).toBe('sent');
  expect(lines[0]).toContain("holds every byte of it as someone else's upload");
  expect((await notes()).uploads.map(({ person }) => person)).toEqual([8, PERSON]);
  // Signed out while ve-zevoda was asked.
  service.doNext('ask', { answer: 404 });
  // Person 3's upload is asked about and answered 404, but nobody is signed in now, so its note is
  // kept and no new upload is begun.
  expect(await send(0)).toBe('tryLater');
  expect((await notes()).uploads).toHaveLength(2);
});

test('the token never goes to an address kept from another ve-zevoda', async () => {
  const { folder, send, requests, lines } = await aRecordingToSend();
  const elsewhere = await startUploadService({ folder: temporaryFolder() });
  onTestFinished(() => elsewhere.stop());
  // Noted as PERSON's own, so this is the address that would be asked about first if it were not
  // forgotten.
  await uploadBegunIfStillOf(folder, PERSON, `${elsewhere.address}/files/1`, NOTHING_CHOSEN);
  expect(await send()).toBe('sent');
  expect(lines[0]).toContain('it is forgotten, and nothing is sent to it');
  expect(elsewhere.requests).toEqual([]);
  expect(requests()).toBe('create send');
});

test('nothing is sent once another meeting is chosen, or a stop asked', async () => {
  const { service, folder, send, requests, stop } = await aRecordingToSend();
  const by = { person: PERSON, name: 'A Clerk' };
  const meeting = { meetingId: 9, meetingTitle: 'Planning' };
  // The recording still carries the choices from before this one, so noting the new upload's
  // address fails after the create and before any byte.
  await itsMeetingIs(folder, 'imported', meeting, by, false, 1);
  expect(await send()).toBe('meetingChanged');
  stop();
  expect(await send()).toBe('stopped');
  // The one create is the first send's. The second stops before its first request.
  expect(requests()).toBe('create');
  expect(await service.uploads()).toMatchObject([{ bytes: 0 }]);
});

test('a step that cannot be noted ends the send before a byte goes', async () => {
  const { folder, send, requests, lines } = await aRecordingToSend();
  // A folder where the note's file is to be written makes the write fail with EISDIR, while the
  // notes can still be read. The create has gone by then, but the address must be noted before any
  // byte follows.
  mkdirSync(join(folder, 'finishing.json.writing'));
  expect(await send()).toBe('tryLater');
  expect(lines.at(-1)).toContain('could not note how the sending went: EISDIR');
  expect(requests()).toBe('create');
});
