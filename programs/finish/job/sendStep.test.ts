import { hash } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { addPart, noteThatThePartWentToWowza } from '../../recordings/noteOperations.ts';
import { realNotesClocks } from '../../recordings/notesClocks.ts';
import { NOTES_FILE_NAME, notesToJson } from '../../recordings/recordingNotes.ts';
import {
  COUNCIL,
  createJobBench,
  HOUR,
  MINUTE,
  NOW,
  PERSON,
  STARTED,
} from '../../../testing/benches/jobBench.ts';
import { NOTHING_CHOSEN, newNotes } from '../../../testing/newNotes.ts';
import type { RecordingMadeHere } from '../../../testing/recordingOnDisk.ts';
import { until } from '../../../testing/until.ts';
import { JOINED_FILE_NAME } from '../joining/joinedRecording.ts';
import { changeTheFinishingFile } from '../notes/finishingFile.ts';
import {
  itIsReleased,
  itIsSetAside,
  itsCouncilIs,
  itsMeetingIs,
  theJoinedFileIs,
  uploadBegunIfStillOf,
} from '../notes/sendingSteps.ts';
import { createSendingNow } from '../rules/sinceTheAppStarted.ts';
import { createUploadWire, LARGEST_REQUEST_BYTES } from '../sending/uploadWire.ts';
import { FellSilent } from '../sending/wireRequest.ts';
import {
  createFinishingVorbels,
  type FinishingVorbelsClient,
} from '../vorbels/finishingVorbels.ts';
import { beganOf } from './sendStep.ts';

const WHO = { person: PERSON, name: 'A' };
/** A capture that did not see the meeting whole: the recording is due whatever Wowza has. */
const DUE = { evidence: null };

type Bench = Awaited<ReturnType<typeof createJobBench>>;

test.each([
  [
    'cut',
    (bench: Bench, job: ReturnType<Bench['job']>) => {
      bench.broadcasting = true;
      job.cutTheSend();
    },
  ],
  ['stopped', (_bench: Bench, job: ReturnType<Bench['job']>) => job.stopNow()],
])('a send that is %s carries on where it was, at a later run', async (_what, cut) => {
  const bench = await createJobBench();
  const recording = bench.aRecording(DUE);
  bench.uploads.doNext('send', 'stall');
  const job = bench.job();
  const result = job.run();
  await until('the send', () => bench.uploads.requests.some(({ kind }) => kind === 'send'));
  expect(bench.sendingNow.goingAs(recording.id)).toBe(PERSON);
  cut(bench, job);
  expect(await result).toBe('comeBack');
  expect(bench.sendingNow.isGoing(recording.id)).toBe(false);
  bench.broadcasting = false;
  expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
  expect(bench.uploads.requests.map(({ kind }) => kind)).toEqual(['create', 'send', 'ask', 'send']);
});

test('after one unanswered upload nothing more is sent in the run', async () => {
  const bench = await createJobBench();
  const recordings = [7, 8, 9].map((meetingId) => bench.aRecording({ ...DUE, meetingId }));
  await bench.uploads.stop();
  const job = bench.job();
  expect(await job.run()).toBe('comeBack');
  expect(job.leftNothingDueToComeBackTo()).toBe(false);
  const failed = bench.linesSaid().filter((line) => line.includes('could not be reached'));
  expect(failed).toHaveLength(1);
  for (const recording of recordings) {
    expect(await bench.notesOf(recording)).toMatchObject({ keptWaitingFor: 'ondraval' });
  }
});

test('one upload that always drops holds up no other recording', async () => {
  const bench = await createJobBench();
  const [dropped, next] = [7, 8].map((meetingId) => bench.aRecording({ ...DUE, meetingId }));
  bench.uploads.doNext('send', { dropAfterBytes: 0 });
  expect((await bench.run()).result).toBe('comeBack');
  expect(await bench.notesOf(dropped!)).toMatchObject({ sentAtClock: 0 });
  expect(await bench.notesOf(next!)).toMatchObject({ sentAtClock: NOW });
});

const silence = () => Promise.reject(new FellSilent('no byte came from ve-zevoda for 60000 ms'));
const aWireThatFallsSilent = () => ({ ...createUploadWire(), ask: silence, send: silence });

test('an upload that meets silence ends the sends of a run, and is the last in the next', async () => {
  const bench = await createJobBench();
  const [silent, next] = [7, 8].map((meetingId) => bench.aRecording({ ...DUE, meetingId }));
  expect((await bench.run({ newWire: aWireThatFallsSilent })).result).toBe('comeBack');
  expect(bench.uploads.requests).toHaveLength(1);
  await bench.run({ newWire: aWireThatFallsSilent });
  expect((await bench.notesOf(silent!)).uploads).toHaveLength(1);
  expect((await bench.notesOf(next!)).uploads).toHaveLength(1);
});

test.each([
  [401, 'signIn'],
  [403, 'anotherCouncil'],
])('ve-zevoda answering %i leaves the recording waiting for a person', async (answer, waitsFor) => {
  const bench = await createJobBench();
  const [first, second] = [7, 8].map((meetingId) => bench.aRecording({ ...DUE, meetingId }));
  bench.uploads.doNext('create', { answer });
  expect((await bench.run()).result).toBe('nothingMoreToDo');
  const notes = await Promise.all([first, second].map((one) => bench.notesOf(one!)));
  expect(notes).toMatchObject([{ keptWaitingFor: waitsFor }, { sentAtClock: NOW }]);
  expect(bench.asked().filter((route) => route === 'GET /auth/session')).toHaveLength(2);
});

test("an address that is not ve-zevoda's is forgotten before anything is asked", async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording(DUE);
  bench.token = null;
  await bench.run();
  bench.token = 'the token';
  await uploadBegunIfStillOf(
    recording.folder,
    PERSON,
    `${bench.vorbels.address}/files/1`,
    NOTHING_CHOSEN,
  );
  expect((await bench.run()).result).toBe('nothingMoreToDo');
  expect(bench.uploads.requests[0]?.kind).toBe('create');
  expect(bench.asked().filter((route) => route.includes('/files/'))).toEqual([]);
});

/** A vorbels that answers about the meeting's recording only once a person has decided something. */
function oncePeopleHave(decided: () => Promise<unknown>) {
  return (address: string): FinishingVorbelsClient => {
    const vorbels = createFinishingVorbels(address);
    return {
      ...vorbels,
      async recordingOf(...asked) {
        await decided();
        return vorbels.recordingOf(...asked);
      },
    };
  };
}

test('a recording taken off the list while vorbels is asked is not sent', async () => {
  const bench = await createJobBench();
  const { folder } = bench.aRecording(DUE);
  const vorbelsAt = oncePeopleHave(() => itIsSetAside(folder, WHO, NOW));
  expect((await bench.run({ vorbelsAt })).result).toBe('nothingMoreToDo');
  expect(bench.uploads.requests).toEqual([]);
});

/**
 * A recording as a kill leaves it between the last byte and the note of it, with a copy at vorbels
 * an hour later.
 */
async function oneThatArrivedUnnoted() {
  const bench = await createJobBench();
  const recording = bench.aRecording(DUE);
  await bench.run();
  const [upload] = bench.uploads.requests.filter(({ kind }) => kind === 'send');
  await changeTheFinishingFile(recording.folder, (record) => {
    delete record['sentAtClock'];
    record['uploads'] = [
      { person: PERSON, address: `${bench.uploads.address}${upload?.path}`, sentBytes: 0 },
    ];
  });
  bench.council.recordings.set(7, { path: 'northby-app_7.mp4', recordedAtMs: null });
  bench.now += HOUR;
  return { bench, recording };
}

test('a recording that arrived whole, without a note of it, is not held because vorbels shows it', async () => {
  const { bench, recording } = await oneThatArrivedUnnoted();
  bench.uploads.doNext('ask', { answer: 500 });
  expect((await bench.run()).result).toBe('comeBack');
  expect(await bench.notesOf(recording)).toMatchObject({ heldBecause: null, sentAtClock: 0 });
  expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
  expect(await bench.uploads.uploads()).toHaveLength(1);
});

test.each([
  [401, { keptWaitingFor: 'signIn' }],
  [403, { keptWaitingFor: 'anotherCouncil' }],
  [415, { refusedBecause: 'notARecording' }],
  [423, { keptWaitingFor: 'ondraval', uploads: [{ sentBytes: expect.any(Number) as number }] }],
])('asked whether it has arrived, ve-zevoda answers %i, and that counts', async (answer, noted) => {
  const { bench, recording } = await oneThatArrivedUnnoted();
  const before = bench.uploads.requests.length;
  bench.uploads.doNext('ask', { answer });
  await bench.run();
  expect(await bench.notesOf(recording)).toMatchObject({ heldBecause: null, ...noted });
  expect(bench.uploads.requests.slice(before)).toHaveLength(1);
});

test('silence about whether a recording has arrived ends the sends of the run', async () => {
  const { bench } = await oneThatArrivedUnnoted();
  bench.aRecording({ ...DUE, meetingId: 8 });
  const before = bench.uploads.requests.length;
  expect((await bench.run({ newWire: aWireThatFallsSilent })).result).toBe('comeBack');
  expect(bench.uploads.requests).toHaveLength(before);
});

test('a whole upload that ve-zevoda has lost is sent again, though a copy is at vorbels', async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording(DUE);
  bench.uploads.passingOn = true;
  await bench.run();
  bench.uploads.passingOn = false;
  bench.now += HOUR;
  bench.council.recordings.set(7, { path: 'northby-app_7.mp4', recordedAtMs: null });
  bench.uploads.doNext('ask', { answer: 404 });
  // The process is killed once the upload has begun again.
  bench.uploads.doNext('send', 'stall');
  const job = bench.job();
  const result = job.run();
  const sends = () => bench.uploads.requests.filter(({ kind }) => kind === 'send');
  await until('the second send', () => sends().length === 2);
  job.stopNow();
  await result;
  expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
  expect(await bench.notesOf(recording)).toMatchObject({
    heldBecause: null,
    sentAtClock: bench.now,
  });
});

test('a whole upload that ve-zevoda has lost is not sent over a later broadcast', async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording(DUE);
  bench.uploads.passingOn = true;
  await bench.run();
  bench.council.recordings.set(7, { path: 'northby_7.mp4', recordedAtMs: STARTED + HOUR });
  bench.uploads.doNext('ask', { answer: 404 });
  await bench.run();
  expect(await bench.notesOf(recording)).toMatchObject({ heldBecause: 'laterBroadcast' });
  expect(bench.uploads.requests.map(({ kind }) => kind)).toEqual(['create', 'send', 'ask']);
});

const HELD = /^held, neither sent nor counted as not needed: .*\. It stays on the computer until/;
const HELD_AGAIN = /^held again, though someone pressed Send it anyway: .*\. It is kept until/;

function release(bench: Bench, { folder }: RecordingMadeHere): Promise<boolean> {
  bench.now += MINUTE;
  return itIsReleased(folder, WHO, bench.now);
}

test('a hold that a person has answered never holds again, whatever else holds', async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording({ ...DUE, beganAgo: 2 * HOUR });
  const isHeldFor = async (because: string, line: RegExp) => {
    const { said } = await bench.run();
    expect(said.at(-1)).toMatch(line);
    expect(await bench.notesOf(recording)).toMatchObject({ heldBecause: because });
  };
  // A later recording here, and one at vorbels that cannot be dated: two holds at once.
  const later = bench.aRecording();
  bench.held = [later.id];
  bench.council.recordings.set(7, { path: 'northby-app_7.mp4', recordedAtMs: null });
  await isHeldFor('laterBroadcast', HELD);
  expect(await release(bench, recording)).toBe(true);
  bench.now += HOUR;
  await isHeldFor('recordingAtVorbelsNotDated', HELD_AGAIN);
  await release(bench, recording);
  expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
});

test('a recording that people have cut since is not made whole again, until someone says so', async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording(DUE);
  bench.council.recordings.set(7, { path: 'cut.mp4', recordedAtMs: STARTED });
  const isHeldFor = async (...versions: object[]) => {
    const answer = { body: { success: 1, versions } };
    bench.vorbels.script('GET /editing/versions/:council/:meeting', { answer });
    await bench.run();
    expect(await bench.notesOf(recording)).toMatchObject({ heldBecause: 'meetingHasARecording' });
    await release(bench, recording);
  };
  bench.vorbels.script('GET /editing/versions/:council/:meeting', { answer: { status: 500 } });
  expect((await bench.run()).result).toBe('comeBack');
  const [joinedByVorbels, cut] = [{ madeBy: null }, { madeBy: 'Ann', madeAtMs: bench.now }];
  await isHeldFor(joinedByVorbels, cut);
  await isHeldFor(cut, { madeBy: 'Ann', madeAtMs: bench.now + 1 });
  expect(bench.uploads.requests).toEqual([]);
  const answer = { body: { success: 1, versions: [cut] } };
  bench.vorbels.script('GET /editing/versions/:council/:meeting', { answer });
  await bench.run();
  expect(await bench.notesOf(recording)).toMatchObject({ sentAtClock: bench.now });
});

/** Gives the recording a joined file that takes two requests. */
async function makeItsFileLong({ folder }: RecordingMadeHere): Promise<void> {
  const joined = Buffer.alloc(LARGEST_REQUEST_BYTES + 1);
  writeFileSync(join(folder, JOINED_FILE_NAME), joined);
  await theJoinedFileIs(folder, hash('sha256', joined), joined.length);
}

async function aRecordingThatWowzaGot() {
  const bench = await createJobBench();
  const recording = bench.aRecording(DUE);
  const { folder, notes } = recording;
  noteThatThePartWentToWowza(notes, 'part-1.aac');
  writeFileSync(join(folder, NOTES_FILE_NAME), notesToJson(notes));
  return { bench, recording };
}

test.each<[string, (bench: Bench) => void]>([
  [
    "Wowza's recording is there",
    ({ council }) => council.recordings.set(7, { path: 'northby_7.mp4', recordedAtMs: STARTED }),
  ],
  ['ten minutes have passed', (bench) => (bench.now += 1)],
])('the last bytes go once %s, which could else take their place', async (_when, happens) => {
  const { bench, recording } = await aRecordingThatWowzaGot();
  await makeItsFileLong(recording);
  await bench.run();
  bench.now += 10 * MINUTE - 1;
  const said = [`carrying on from byte ${LARGEST_REQUEST_BYTES} of ${LARGEST_REQUEST_BYTES + 1}`];
  expect(await bench.run()).toEqual({ result: 'comeBack', said });
  const uploads = [{ sentBytes: LARGEST_REQUEST_BYTES }];
  expect(await bench.notesOf(recording)).toMatchObject({ uploads, keptWaitingFor: 'ondraval' });
  happens(bench);
  expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
});

test('the last bytes wait also where a lost connection has left only them', async () => {
  const { bench, recording } = await aRecordingThatWowzaGot();
  await makeItsFileLong(recording);
  bench.uploads.doNext('send', { dropAfterBytes: 100_000 });
  await bench.run();
  expect((await bench.run()).result).toBe('comeBack');
  expect(await bench.notesOf(recording)).toMatchObject({
    sentAtClock: 0,
    keptWaitingFor: 'ondraval',
  });
});

test('a short recording waits as long, and keeps the application open like one that goes', async () => {
  const { bench, recording } = await aRecordingThatWowzaGot();
  expect((await bench.run()).result).toBe('comeBack');
  expect(bench.uploads.requests).toEqual([]);
  expect(bench.told).toContainEqual({ id: recording.id, isGoing: true });
  bench.now += 10 * MINUTE;
  expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
});

test('a broadcast that begins during the last look ends what the screens are told of the send', async () => {
  const { bench, recording } = await aRecordingThatWowzaGot();
  bench.council.recordings.set(7, { path: 'northby_7.mp4', recordedAtMs: STARTED });
  let looks = 0;
  const vorbelsAt = oncePeopleHave(async () => (bench.broadcasting = ++looks === 2));
  const toldAsGoing: boolean[] = [];
  const sendingChanged = () => toldAsGoing.push(bench.sendingNow.isGoing(recording.id));
  await bench.run({ vorbelsAt, sendingChanged });
  bench.broadcasting = false;
  expect(toldAsGoing).toContain(true);
  expect(toldAsGoing.at(-1)).toBe(false);
});

test('a recording that people cut as a long upload goes is not made whole again unasked', async () => {
  const { bench, recording } = await aRecordingWithoutABroadcast(true);
  await makeItsFileLong(recording);
  bench.council.recordings.set(9, { path: 'northby_9.mp4', recordedAtMs: STARTED });
  const versionsAre = (...versions: object[]) =>
    bench.vorbels.script('GET /editing/versions/:council/:meeting', {
      answer: { body: { success: 1, versions } },
    });
  versionsAre();
  const wire = createUploadWire();
  const send: typeof wire.send = async (...asked) => {
    const answer = await wire.send(...asked);
    versionsAre({ madeBy: 'Ann', madeAtMs: bench.now + 1 });
    return answer;
  };
  await bench.run({ newWire: () => ({ ...wire, send }) });
  expect(await bench.notesOf(recording)).toMatchObject({
    heldBecause: 'meetingHasARecording',
    uploads: [{ sentBytes: LARGEST_REQUEST_BYTES }],
  });
  // Between two sends the computer could go to sleep.
  expect(bench.told).toEqual([true, false].map((isGoing) => ({ id: recording.id, isGoing })));
  await release(bench, recording);
  expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
});

test('something newer than the answer holds a released recording again', async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording({ ...DUE, beganAgo: 2 * HOUR });
  const later = bench.aRecording();
  bench.held = [later.id];
  await bench.run();
  await release(bench, recording);
  bench.now += HOUR;
  bench.held.push(bench.aRecording().id);
  expect((await bench.run()).said).toEqual([expect.stringMatching(HELD_AGAIN)]);
  await release(bench, recording);
  bench.council.recordings.set(7, { path: 'northby_7.mp4', recordedAtMs: bench.now + 1 });
  expect((await bench.run()).said).toEqual([expect.stringMatching(HELD_AGAIN)]);
  await release(bench, recording);
  // An answer to another hold, given after that broadcast began, says nothing of it.
  const beganSinceTheAnswer = bench.now + 1;
  bench.now += HOUR;
  bench.council.recordings.set(7, { path: 'northby-app_7.mp4', recordedAtMs: null });
  expect((await bench.run()).said).toEqual([expect.stringMatching(HELD_AGAIN)]);
  await release(bench, recording);
  bench.council.recordings.set(7, { path: 'northby_7.mp4', recordedAtMs: beganSinceTheAnswer });
  expect((await bench.run()).said).toEqual([expect.stringMatching(HELD_AGAIN)]);
  await release(bench, recording);
  expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
});

test.each([
  ["Wowza's recording", 'northby_7.mp4', STARTED, HOUR],
  ["Wowza's recording, before vorbels said when it started,", 'northby_7.mp4', 0, HOUR],
  ["another day's, from another computer,", 'northby_7.mp4', STARTED, 12 * HOUR],
  ['the copy sent from here', 'northby-app_7.mp4', STARTED, HOUR],
])(
  'a short broadcast afterwards does not replace %s unasked',
  async (_what, path, startedAtMs, before) => {
    const bench = await createJobBench();
    bench.aRecording({ ...DUE, beganAgo: 2 * HOUR, startedAtMs: STARTED - HOUR });
    const recording = bench.aRecording({ ...DUE, startedAtMs });
    bench.council.recordings.set(7, { path, recordedAtMs: STARTED - before });
    expect((await bench.run()).result).toBe('comeBack');
    expect(await bench.notesOf(recording)).toMatchObject({
      decided: 'due',
      keptWaitingFor: 'ondraval',
    });
    bench.now += 10 * MINUTE;
    await bench.run();
    expect(await bench.notesOf(recording)).toMatchObject({ heldBecause: 'meetingHasARecording' });
    expect(bench.uploads.requests).toEqual([]);
    await release(bench, recording);
    expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
  },
);

test('a recording that vorbels cannot date holds only after a wait', async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording(DUE);
  bench.council.recordings.set(7, { path: 'northby-app_7.mp4', recordedAtMs: null });
  expect((await bench.run()).said.at(-1)).toMatch(/^vorbels shows .*: looking again later$/);
  bench.now += 10 * MINUTE - 1;
  expect(await bench.run()).toEqual({ result: 'comeBack', said: [] });
  bench.now += 1;
  expect((await bench.run()).said).toEqual([expect.stringMatching(HELD)]);
  expect(await bench.notesOf(recording)).toMatchObject({ keptWaitingFor: null });
});

/** A recording made while Ondraval did not answer. Its meeting is chosen afterwards. */
async function aRecordingWithoutABroadcast(knowingly: boolean) {
  const bench = await createJobBench();
  const made = 'recordedWithoutOndraval';
  const recording = bench.aRecording({ made, meetingId: 0, startedAtMs: 0 });
  const meeting = { meetingId: 9, meetingTitle: null };
  await itsMeetingIs(recording.folder, made, meeting, WHO, knowingly, bench.now);
  return { bench, recording };
}

test.each<[string, (bench: Bench) => void]>([
  ['another is broadcast', ({ council }) => (council.lastBroadcastEventId = 8)],
  ['ten minutes have passed', (bench) => (bench.now += 1)],
  ['it began half a day ago', ({ council }) => (council.startedAtMs = NOW - 12 * HOUR)],
  [
    "Wowza's recording of it has come",
    ({ council }) => council.recordings.set(9, { path: 'northby_9.mp4', recordedAtMs: NOW - HOUR }),
  ],
])('a file for the meeting broadcast last waits until %s', async (_when, happens) => {
  const { bench, recording } = await aRecordingWithoutABroadcast(true);
  Object.assign(bench.council, { lastBroadcastEventId: 9, startedAtMs: NOW - HOUR });
  expect((await bench.run()).said.at(-1)).toMatch(
    /^vorbels shows the meeting chosen for it prepared/,
  );
  bench.now += 10 * MINUTE - 1;
  expect((await bench.run()).result).toBe('comeBack');
  happens(bench);
  await bench.run();
  const [upload] = await bench.uploads.uploads();
  expect(upload?.metadata).toMatchObject({ meeting: '9' });
  expect(await bench.notesOf(recording)).toMatchObject({ sentAtClock: bench.now });
});

test.each([
  ['as its bytes go', 'stall' as const],
  ['as its last byte is taken', null],
])('a council chosen %s gets the recording, from a new upload', async (_when, conduct) => {
  const { bench, recording } = await aRecordingWithoutABroadcast(true);
  const { folder, notes } = recording;
  bench.vorbels.signedIn.set('the token', { id: PERSON, council: 'southby' });
  bench.vorbels.signedIn.set('the former token', { id: PERSON, council: COUNCIL });
  bench.token = 'the former token';
  if (conduct !== null) bench.uploads.doNext('send', conduct);
  const choose = () => itsCouncilIs(folder, notes, 'southby', WHO, bench.now);
  const wire = createUploadWire();
  const send: typeof wire.send = async (...asked) => {
    const answer = await wire.send(...asked);
    await choose();
    return answer;
  };
  const job = bench.job({ newWire: () => ({ ...wire, ...(conduct === null && { send }) }) });
  const result = job.run();
  if (conduct !== null) {
    await until('the send', () => bench.uploads.requests.some(({ kind }) => kind === 'send'));
    await choose();
    job.cutTheSend();
  }
  expect(await result).toBe('comeBack');
  expect(await bench.notesOf(recording)).toMatchObject({ uploads: [], sentAtClock: 0 });
  bench.token = 'the token';
  await bench.run();
  expect(await bench.notesOf(recording)).toMatchObject({ sentAtClock: bench.now });
  const councils = (await bench.uploads.uploads()).map(({ metadata }) => metadata['council']);
  expect(new Set(councils)).toEqual(new Set([COUNCIL, 'southby']));
});

test('a recording taken off the list just as its send begins is said to be going', async () => {
  const bench = await createJobBench();
  const { id, folder } = bench.aRecording(DUE);
  const answers: Promise<boolean>[] = [];
  const sendingNow = createSendingNow((_id, isGoing) => {
    if (isGoing) answers.push(itIsSetAside(folder, WHO, NOW, () => sendingNow.isGoing(id)));
  });
  await bench.run({ sendingNow });
  expect(await Promise.all(answers)).toEqual([false]);
  expect(await bench.uploads.uploads()).toHaveLength(1);
});

test.each([
  [false, 'held'],
  [true, 'due'],
])('chosen knowingly (%s), a meeting with a recording leaves it %s', async (knowingly, decided) => {
  const { bench, recording } = await aRecordingWithoutABroadcast(knowingly);
  bench.council.recordings.set(9, { path: 'northby_9.mp4', recordedAtMs: STARTED });
  await bench.run();
  expect(await bench.notesOf(recording)).toMatchObject({ decided });
  expect(await bench.uploads.uploads()).toHaveLength(knowingly ? 1 : 0);
});

test('a meeting chosen while vorbels is asked is not held for what the one before has', async () => {
  const { bench, recording } = await aRecordingWithoutABroadcast(false);
  const { folder, notes } = recording;
  bench.council.recordings.set(9, { path: 'northby_9.mp4', recordedAtMs: STARTED });
  const meeting = { meetingId: 10, meetingTitle: null };
  const vorbelsAt = oncePeopleHave(() =>
    itsMeetingIs(folder, notes.made, meeting, WHO, false, bench.now),
  );
  expect((await bench.run({ vorbelsAt })).result).toBe('comeBack');
  expect(await bench.notesOf(recording)).toMatchObject({ decided: null });
});

test('a hold found by the decision can be answered also where the meeting was chosen knowingly', async () => {
  const { bench, recording } = await aRecordingWithoutABroadcast(true);
  const later = bench.aRecording({ meetingId: 9, beganAgo: MINUTE });
  bench.held = [later.id];
  expect((await bench.run()).said.at(-1)).toMatch(HELD_AGAIN);
  expect(await release(bench, recording)).toBe(true);
  expect((await bench.run()).said.at(-1)).toBe('ve-zevoda has all of it');
});

test('a start before 2020, which ve-zevoda would not take, is left out', () => {
  const clocks = { ...realNotesClocks('a'), clockMilliseconds: () => Date.UTC(2020, 0) };
  const notes = newNotes(clocks);
  expect(beganOf(notes)).toBeNull();
  addPart(notes, 'part-1.aac', clocks, true);
  expect(beganOf(notes)).toBe(Date.UTC(2020, 0));
  expect(beganOf({ ...notes, silenceBeforeMilliseconds: 1 })).toBeNull();
});
