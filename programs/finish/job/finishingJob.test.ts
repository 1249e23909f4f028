import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  createJobBench,
  DAY,
  HOUR,
  MINUTE,
  NOW,
  PERSON,
  STARTED,
} from '../../../testing/benches/jobBench.ts';
import { markThatSoundIsMissing } from '../../recordings/markers.ts';
import { NOTES_FILE_NAME, notesToJson } from '../../recordings/recordingNotes.ts';
import { itIsSetAside, itsMeetingIs } from '../notes/sendingSteps.ts';
import type { FinishingJobParts } from './finishingJobParts.ts';

test('a clean meeting is left to Wowza, and goes from the computer after thirty days', async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording();
  expect(await bench.run()).toEqual({
    result: 'comeBack',
    said: [
      'vorbels has the stop',
      expect.stringMatching(/^joined northby-7-.*: 100 frames, 2 s, of which 0 frames are silence/),
      expect.stringMatching(/^the joined file plays to its end: \d+ bytes, SHA-256 [0-9a-f]{64}$/),
      "waiting for vorbels to show Wowza's recording of it",
    ],
  });
  expect(bench.asked()).toEqual(['GET /info/ctrl/northby']);

  bench.now += MINUTE;
  bench.council.recordings.set(7, { path: 'northby_7.mp4', recordedAtMs: STARTED + 1000 });
  expect(await bench.run()).toEqual({
    result: 'nothingMoreToDo',
    said: ['not sent: the meeting was clean'],
  });
  expect(bench.asked()).toEqual(['GET /info/event/details/northby/7']);

  bench.now += 30 * DAY;
  expect((await bench.run()).said).toEqual([
    'removed from the computer, thirty days after its meeting',
  ]);
  expect(existsSync(recording.folder)).toBe(false);
  expect(bench.asked()).toEqual([]);
});

test.each<[string, (folder: string) => unknown]>([
  ['the disk lacks sound that Wowza got', markThatSoundIsMissing],
  ['a part that Wowza got is gone', (folder) => rmSync(join(folder, 'part-1.aac'))],
])("where %s, its copy is not sent in place of Wowza's", async (_what, happens) => {
  const bench = await createJobBench();
  const recording = bench.aRecording({ evidence: null, partsRecorded: 2 });
  for (const part of recording.notes.parts) part.sentToWowza = true;
  writeFileSync(join(recording.folder, NOTES_FILE_NAME), notesToJson(recording.notes));
  await happens(recording.folder);
  await bench.run();
  expect(await bench.notesOf(recording)).toMatchObject({ heldBecause: 'copyShort' });
  expect(bench.uploads.requests).toEqual([]);
});

test('a recording that vorbels withholds is asked about again once someone is signed in', async () => {
  const bench = await createJobBench();
  const recordings = [7, 8].map((meetingId) => bench.aRecording({ meetingId }));
  await bench.run();
  bench.now += MINUTE;
  for (const meetingId of [7, 8]) {
    bench.council.recordings.set(meetingId, { path: 'northby.mp4', recordedAtMs: STARTED });
  }
  bench.token = null;
  const waits = 'nobody is signed in, or the session has ended: waiting for a sign-in';
  expect(await bench.run()).toEqual({ result: 'nothingMoreToDo', said: [waits, waits] });
  bench.token = 'the token';
  await bench.run();
  for (const recording of recordings) {
    expect(await bench.notesOf(recording)).toMatchObject({ decided: 'notNeeded' });
  }
});

test('a meeting with trouble is sent in the same run, whole and under its own name', async () => {
  const bench = await createJobBench();
  const recording = bench.aRecording({ evidence: null, silenceBeforeMilliseconds: 90_000 });
  const job = bench.job();
  expect(await job.run()).toBe('nothingMoreToDo');
  expect(job.leftNothingDueToComeBackTo()).toBe(true);
  expect(bench.linesSaid()).toContain(
    'to be sent: no one run of the capture held the meeting from going live to Stop',
  );
  const joined = readFileSync(join(recording.folder, 'recording.mp4'));
  const [upload] = await bench.uploads.uploads();
  expect(upload?.metadata).toEqual({
    council: 'northby',
    meeting: '7',
    kind: 'recording',
    sha256: createHash('sha256').update(joined).digest('hex'),
    // The join lays a minute of silence before the sound at most.
    began: String((recording.notes.parts[0]?.beganAtClock ?? 0) - MINUTE),
    person: String(PERSON),
  });
  expect(readFileSync(upload?.path ?? '').equals(joined)).toBe(true);
  expect(bench.told).toEqual([
    { id: recording.id, isGoing: true },
    { id: recording.id, isGoing: false },
  ]);
  expect(await bench.notesOf(recording)).toMatchObject({ sentAtClock: bench.now });
});

test("nothing is begun while the line is the meeting's, or before the addresses are known", async () => {
  const bench = await createJobBench();
  const { notes } = bench.aRecording();
  bench.broadcasting = true;
  expect(await bench.run()).toEqual({
    result: 'comeBack',
    said: ['finishing: this computer is broadcasting, so nothing is done until it has stopped'],
  });
  expect((await bench.run({ captureHasNotSaid: () => true })).said).toEqual([
    'finishing: the capture has not yet said what it holds, so nothing is done until it has',
  ]);
  bench.broadcasting = false;
  expect(await bench.run({ addresses: null })).toEqual({
    result: 'nothingMoreToDo',
    said: [
      'finishing: the app has not yet said where vorbels and ve-zevoda are, so nothing can be done',
    ],
  });
  const stopped = bench.job();
  stopped.stopNow();
  expect(await stopped.run()).toBe('comeBack');
  expect(stopped.leftNothingDueToComeBackTo()).toBe(false);
  expect(bench.linesSaid()).toEqual([]);
  expect(bench.asked()).toEqual([]);
  expect(notes.state).toBe('stopped');
});

test.each([
  ['the capture broadcasts', true],
  ['the run is stopped', false],
])('no request follows once %s', async (_what, itBroadcasts) => {
  const bench = await createJobBench();
  for (const meetingId of [7, 8]) bench.aRecording({ meetingId });
  const job = bench.job();
  bench.vorbels.script('GET /info/ctrl/:council', {
    answer() {
      if (itBroadcasts) bench.broadcasting = true;
      else job.stopNow();
      return { body: { success: 1, ctrl: { action: 'offline' } } };
    },
  });
  expect(await job.run()).toBe('comeBack');
  expect(job.leftNothingDueToComeBackTo()).toBe(false);
  expect(bench.asked()).toHaveLength(1);
  const said = bench.linesSaid();
  const theRestWaits =
    'finishing: this computer has begun to broadcast, so the rest waits until it has stopped';
  expect(said.includes(theRestWaits)).toBe(itBroadcasts);
});

test('a recording that a capture holds is left to it, also from the middle of a run', async () => {
  const bench = await createJobBench();
  const taken = bench.aRecording({ meetingId: 7 });
  const held = bench.aRecording({ meetingId: 8 });
  const other = bench.aRecording({ meetingId: 9 });
  bench.held = [held.id];
  Object.assign(bench.council, { action: 'streaming', eventId: 7, startedAtMs: STARTED });
  bench.vorbels.script('GET /auth/session', {
    answer() {
      bench.held.push(taken.id);
      return { body: { success: 1, person: { id: PERSON }, account: { uid: 'northby' } } };
    },
  });
  const { said } = await bench.run();
  expect(said[0]).toBe(
    "this computer's capture has taken it up again since the run began, so it is left to the capture",
  );
  expect(existsSync(join(taken.folder, 'finishing.json'))).toBe(false);
  expect(existsSync(join(held.folder, 'finishing.json'))).toBe(false);
  expect(await bench.notesOf(other)).toMatchObject({ vorbelsHadTheStopAtClock: bench.now });
  expect(bench.council.action).toBe('streaming');
});

test('one bad recording never ends a run, and is come back to only where waiting may help', async () => {
  const bench = await createJobBench();
  // With a folder in the file's place, every change of it fails with a code of the system's.
  const unwritable = bench.aRecording({ meetingId: 7 });
  mkdirSync(join(unwritable.folder, 'finishing.json'));
  const odd = bench.aRecording({ meetingId: 8 });
  const unread = bench.aRecording({ meetingId: 9 });
  writeFileSync(join(unread.folder, 'journal.json'), 'x');
  const misnamed = bench.aRecording({ meetingId: 10 });
  cpSync(join(odd.folder, 'journal.json'), join(misnamed.folder, 'journal.json'));
  const good = bench.aRecording({ meetingId: 11, evidence: null });
  const wantingDiskSpace = {
    ...bench.wantingDiskSpace,
    waiting(id: string) {
      if (id === odd.id) throw new TypeError('that is odd');
      return false;
    },
  };
  const { result, said } = await bench.run({ wantingDiskSpace });
  expect(result).toBe('comeBack');
  expect(said).toContain('failed: TypeError: that is odd');
  expect(said).toContainEqual(expect.stringMatching(/^could not note what was done: EISDIR/));
  expect(readdirSync(misnamed.folder)).toEqual(['journal.json', 'part-1.aac']);
  expect((await bench.notesOf(good)).sentAtClock).toBe(bench.now);

  rmSync(unwritable.folder, { recursive: true });
  expect((await bench.run()).said.at(-1)).toMatch(/^waiting for vorbels/);
});

test.each([
  [11, false],
  [13, true],
])('a meeting that nobody stopped %i hours ago is over: %s', async (hours, isOver) => {
  const bench = await createJobBench();
  const live = { state: 'live', stopPressedAtClock: 0, evidence: null } as const;
  const beganAgo = hours * HOUR;
  const recording = bench.aRecording({ ...live, beganAgo });
  const without = bench.aRecording({ ...live, beganAgo, meetingId: 8, partsRecorded: 0 });
  Object.assign(bench.council, { action: 'streaming', eventId: 7, startedAtMs: STARTED });
  const { said } = await bench.run();
  const over =
    'nobody stopped it, and nobody has come back to it in twelve hours: it is treated as over';
  expect(said.filter((line) => line === over)).toHaveLength(isOver ? 2 : 0);
  expect(existsSync(join(without.folder, 'finishing.json'))).toBe(isOver);
  expect(bench.council.action).toBe(isOver ? 'offline' : 'streaming');
  expect((await bench.notesOf(recording)).dueBecause).toEqual(
    isOver ? ['abandoned', 'notSeenWhole', 'stopNotTimed'] : [],
  );
});

test('what only a person can carry on is said once, and left', async () => {
  const bench = await createJobBench();
  bench.aRecording({ made: 'recordedWithoutOndraval', meetingId: 0 });
  const aside = bench.aRecording({ meetingId: 8 });
  await itIsSetAside(aside.folder, { person: PERSON, name: 'A' }, NOW);
  const { result, said } = await bench.run();
  expect(result).toBe('nothingMoreToDo');
  expect(said).toContain(
    'no meeting is chosen for it yet: nothing is sent until someone chooses it',
  );
  // vorbels has its stop all the same.
  expect(await bench.notesOf(aside)).toMatchObject({ vorbelsHadTheStopAtClock: NOW, sha256: null });
  expect(await bench.run()).toEqual({ result: 'nothingMoreToDo', said: [] });
});

test('a bad answer about one recording holds up no other', async () => {
  const bench = await createJobBench();
  const [odd, next] = [7, 8].map((meetingId) => bench.aRecording({ meetingId }));
  await bench.run();
  bench.now += 10 * MINUTE;
  bench.vorbels.script('GET /info/event/details/:council/:meeting', {
    answer: (_asked, { meeting }) =>
      meeting === '7' ? { status: 500 } : { body: { success: 1, event: { assetid: null } } },
  });
  expect((await bench.run()).result).toBe('comeBack');
  expect(await bench.notesOf(odd!)).toMatchObject({ decided: null });
  expect(await bench.notesOf(next!)).toMatchObject({ sentAtClock: bench.now });
});

test('a stop that vorbels answered badly is tried again before the next recording is sent', async () => {
  const bench = await createJobBench();
  bench.aRecording({ meetingId: 7, startedAtMs: STARTED - HOUR, evidence: null, beganAgo: HOUR });
  const onAir = bench.aRecording({ meetingId: 8 });
  Object.assign(bench.council, { action: 'streaming', eventId: 8, startedAtMs: STARTED });
  bench.vorbels.script('POST /ctrl/stop', {
    answer() {
      bench.vorbels.script('POST /ctrl/stop', null);
      return { status: 500 };
    },
  });
  const atEachSend: string[] = [];
  const { sendingNow } = bench;
  await bench.run({
    sendingNow: {
      ...sendingNow,
      began(id, person) {
        atEachSend.push(bench.council.action);
        sendingNow.began(id, person);
      },
    },
  });
  expect(atEachSend).toEqual(['offline']);
  expect(await bench.notesOf(onAir)).toMatchObject({ vorbelsHadTheStopAtClock: bench.now });
});

test('a recording whose meeting is chosen anew just before its send is not sent undecided', async () => {
  const bench = await createJobBench();
  const imported = bench.aRecording({ made: 'recordedWithoutOndraval', beganAgo: HOUR });
  bench.aRecording({ meetingId: 8 });
  Object.assign(bench.council, { action: 'streaming', eventId: 8, startedAtMs: STARTED });
  let stopsAsked = 0;
  bench.vorbels.script('POST /ctrl/stop', {
    async answer() {
      stopsAsked += 1;
      if (stopsAsked === 2) {
        const another = { meetingId: 9, meetingTitle: 'Planning' };
        const by = { person: PERSON, name: 'Ann' };
        await itsMeetingIs(imported.folder, 'imported', another, by, false, bench.now);
      }
      return { status: 500 };
    },
  });
  await bench.run();
  expect(stopsAsked).toBe(2);
  expect(bench.uploads.requests).toEqual([]);
});

test("the log owed to support goes first, and its failure is no recording's", async () => {
  const bench = await createJobBench();
  expect(
    await bench.run({ sendTheLogOwed: () => Promise.reject(new Error('it is gone')) }),
  ).toEqual({
    result: 'comeBack',
    said: ['finishing: the log to support could not be sent: it is gone'],
  });
  const asksWhileItBroadcasts: FinishingJobParts['sendTheLogOwed'] = async (vorbels) => {
    bench.broadcasting = true;
    await vorbels.whoIsSignedIn('the token');
    return false;
  };
  expect(await bench.run({ sendTheLogOwed: asksWhileItBroadcasts })).toEqual({
    result: 'comeBack',
    said: [
      'finishing: this device has begun to broadcast, so the log and the rest wait until it has stopped',
    ],
  });
  expect(bench.asked()).toEqual([]);
});
