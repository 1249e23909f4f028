/*
 * Runs whole finishing jobs on a bench with a scripted vorbels, and checks when a stop is sent for
 * a recording's broadcast, what is noted and what is said. Each test puts a row in
 * `bench.council`, runs the job, then reads the lines said, the notes in the recording's folder
 * and the routes asked. The order of those routes matters as much as their number, as a stop may
 * follow only a fresh reading of the row. `bench.asked()` empties its list as it gives it, so each
 * call covers what was asked since the one before.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Council } from '../../../practice/vorbels/vorbels.ts';
import { createJobBench, HOUR, NOW, PERSON, STARTED } from '../../../testing/benches/jobBench.ts';
import { until } from '../../../testing/until.ts';
import { NOTES_FILE_NAME, notesToJson } from '../../recordings/recordingNotes.ts';
import { decideItIsOver } from '../notes/whyItIsOver.ts';
import { createFinishingVorbels } from '../vorbels/finishingVorbels.ts';

/**
 * Agrees with what `bench.aRecording()` gives by default, so a case has to change only the field
 * that makes the broadcast a different one.
 */
const ON_AIR = { action: 'streaming', eventId: 7, startedAtMs: STARTED } as const;
const NOT_KNOWN =
  ': it is not known to be this broadcast, so no stop is sent and nothing is noted. Looking again later';

// Each case gives what is on air, the changes to the council's row, the first line said, and
// whether the stop counts as had. A row with no meeting named is still this broadcast when its
// start is exactly `STARTED`; a start one millisecond off makes the same meeting a broadcast that
// isn't known.
test.each<[string, Partial<Council>, string, boolean]>([
  ['nothing', { lastBroadcastEventId: 7, startedAtMs: STARTED }, 'vorbels has the stop', true],
  [
    'another meeting',
    { ...ON_AIR, eventId: 8 },
    'vorbels is broadcasting another meeting (8), so it has the stop for this one',
    true,
  ],
  [
    'this broadcast, paused and not named',
    { ...ON_AIR, action: 'paused', eventId: null },
    'vorbels still showed it being broadcast, and has now been sent the stop',
    true,
  ],
  [
    'another broadcast of the meeting',
    { ...ON_AIR, startedAtMs: STARTED + 1 },
    `vorbels shows the meeting being broadcast (streaming), begun at ${STARTED + 1}, where this ` +
      `recording's broadcast began at ${STARTED}${NOT_KNOWN}`,
    false,
  ],
  [
    'a broadcast of which it says nothing',
    { ...ON_AIR, eventId: null, startedAtMs: null },
    'vorbels shows a broadcast that names no meeting going on (streaming), with no time for its ' +
      `start, where this recording's broadcast began at ${STARTED}${NOT_KNOWN}`,
    false,
  ],
])('vorbels shows %s on air', async (_what, row, line, hasTheStop) => {
  const bench = await createJobBench();
  const recording = bench.aRecording();
  Object.assign(bench.council, row);
  const { result, said } = await bench.run();
  expect(result).toBe('comeBack');
  expect(said[0]).toBe(line);
  expect(await bench.notesOf(recording)).toMatchObject({
    vorbelsHadTheStopAtClock: hasTheStop ? NOW : 0,
    keptWaitingFor: hasTheStop ? null : 'ondraval',
    // The recording is joined without waiting for the stop.
    sha256: expect.any(String) as string,
  });
  // Holds for the paused case alone, the one where a stop must go out. The case with nothing on
  // air leaves `eventId` out, so it is undefined there and not null; the last case has a null
  // start.
  const isOurs = row.eventId === null && row.startedAtMs === STARTED;
  expect(bench.asked().includes('POST /ctrl/stop')).toBe(isOurs);
});

test('a broadcast is known by the new start that the end of its last pause gave it', async () => {
  const bench = await createJobBench();
  // The step compares the row with `lastStartedAtMs`. Matched against the first start, this row
  // would be an hour off, and no stop would be sent.
  const recording = bench.aRecording({ lastStartedAtMs: STARTED + HOUR });
  Object.assign(bench.council, { ...ON_AIR, startedAtMs: STARTED + HOUR });
  await bench.run();
  expect(bench.council.action).toBe('offline');
  expect(await bench.notesOf(recording)).toMatchObject({ vorbelsHadTheStopAtClock: NOW });
});

test('a stop goes before the upload of any older recording', async () => {
  const bench = await createJobBench();
  bench.aRecording({ meetingId: 7, beganAgo: HOUR, startedAtMs: 1, evidence: null });
  const onAir = bench.aRecording({ meetingId: 8 });
  Object.assign(bench.council, { ...ON_AIR, eventId: 8 });
  // Null until the stop is asked for, so the check for 0 below fails both when an upload came
  // first and when no stop was sent at all.
  let uploadsAtTheStop: number | null = null;
  bench.vorbels.script('POST /ctrl/stop', {
    answer() {
      uploadsAtTheStop = bench.uploads.requests.length;
      return { body: { success: 1 } };
    },
  });
  await bench.run();
  expect(await bench.notesOf(onAir)).toMatchObject({ vorbelsHadTheStopAtClock: NOW });
  expect(uploadsAtTheStop).toBe(0);
  // Shows that the run did upload something, without which 0 uploads at the stop would prove
  // nothing.
  expect(await bench.uploads.uploads()).toHaveLength(1);
});

test('the stop of a meeting taken as abandoned is not that of the meeting carried on since', async () => {
  const bench = await createJobBench();
  const live = { state: 'live', stopPressedAtClock: 0, evidence: null } as const;
  const recording = bench.aRecording({ ...live, beganAgo: 13 * HOUR });
  Object.assign(bench.council, ON_AIR);
  // The recording becomes held while its stop is being answered. The answer reports success but
  // leaves `bench.council` as it is, so the meeting stays on air for the second run.
  bench.vorbels.script('POST /ctrl/stop', {
    answer() {
      bench.held = [recording.id];
      return { body: { success: 1 } };
    },
  });
  await bench.run();
  bench.vorbels.script('POST /ctrl/stop', null);
  bench.held = [];
  // Built from the notes the recording was made with, now with a stop pressed here. The second run
  // must send a stop of its own for this: were the first one counted, the council would stay on
  // air.
  const stopped = { ...recording.notes, state: 'stopped', stopPressedAtClock: NOW } as const;
  writeFileSync(join(recording.folder, NOTES_FILE_NAME), notesToJson(stopped));
  await bench.run();
  expect(bench.council.action).toBe('offline');
});

test('a stop is sent only where the meeting was ended here', async () => {
  const bench = await createJobBench();
  const lost = { state: 'live', stopPressedAtClock: 0, evidence: null } as const;
  const recording = bench.aRecording(lost);
  await decideItIsOver(recording.folder, 'noLongerBroadcast', NOW);
  Object.assign(bench.council, ON_AIR);
  for (let run = 0; run < 2; run += 1) {
    expect((await bench.run()).said[0]).toBe(
      'vorbels still shows the meeting being broadcast, and nobody here stopped it: waiting',
    );
  }
  // One reading of the row for each run. As the meeting may not be stopped, the step doesn't even
  // ask who is signed in.
  expect(bench.asked()).toEqual(['GET /info/ctrl/northby', 'GET /info/ctrl/northby']);
});

test('the row is read again after the question of who is signed in', async () => {
  const bench = await createJobBench();
  bench.aRecording();
  Object.assign(bench.council, ON_AIR);
  // Another meeting begins while vorbels answers this question. The row read before it still
  // showed meeting 7, and a stop sent on the strength of that would end meeting 8.
  bench.vorbels.script('GET /auth/session', {
    answer() {
      Object.assign(bench.council, { eventId: 8, startedAtMs: STARTED + 1 });
      return { body: { success: 1, person: { id: PERSON }, account: { uid: 'northby' } } };
    },
  });
  expect((await bench.run()).said[0]).toMatch(/^vorbels is broadcasting another meeting \(8\)/);
  // The whole list is compared, so it also proves that no stop followed the second reading.
  expect(bench.asked()).toEqual([
    'GET /info/ctrl/northby',
    'GET /auth/session',
    'GET /info/ctrl/northby',
  ]);
});

test.each<[string, string | null, string, string]>([
  [
    'nobody',
    null,
    'signIn',
    'nobody is signed in, or the session has ended: waiting for a sign-in',
  ],
  [
    'someone elsewhere',
    'token of another',
    'anotherCouncil',
    'the person signed in is at another council: waiting for someone at northby',
  ],
])(
  'with %s signed in the stop waits for a person, and says so once',
  async (_who, token, waitingFor, line) => {
    const bench = await createJobBench();
    bench.vorbels.signedIn.set('token of another', { id: 4, council: 'southby' });
    bench.token = token;
    // Two recordings, so that the second has to make do with the answer the first one got.
    const recordings = [bench.aRecording(), bench.aRecording({ beganAgo: 70_000 })];
    Object.assign(bench.council, ON_AIR);
    const first = await bench.run();
    expect(first.result).toBe('nothingMoreToDo');
    expect(first.said.filter((said) => said === line)).toHaveLength(2);
    // vorbels is asked who is signed in once for each token.
    const questions = bench.asked().filter((route) => route === 'GET /auth/session');
    // With no token the step knows that nobody is signed in and asks nothing. Otherwise the run
    // keeps the answer with its token, and both recordings share one question.
    expect(questions).toHaveLength(token === null ? 0 : 1);
    for (const recording of recordings) {
      expect(await bench.notesOf(recording)).toMatchObject({ keptWaitingFor: waitingFor });
    }
    // Both recordings already wait for the same thing, so a second run repeats no line.
    expect(await bench.run()).toEqual({ result: 'nothingMoreToDo', said: [] });
  },
);

test('a stop that vorbels does not take is sent again, and a session that has ended is asked about', async () => {
  const bench = await createJobBench();
  bench.aRecording();
  bench.aRecording({ beganAgo: 70_000 });
  Object.assign(bench.council, ON_AIR);
  const answer = (status: number, message = '') =>
    bench.vorbels.script('POST /ctrl/stop', { answer: { status, body: { success: 0, message } } });
  // A refusal inside an answer of status 200 isn't taken for success. It is worth trying again,
  // hence `comeBack`, whereas the ended session below waits for a person.
  answer(200, 'Event Not Found');
  expect(await bench.run()).toMatchObject({
    result: 'comeBack',
    said: expect.arrayContaining(['vorbels did not take the stop: trying later']) as string[],
  });
  // Drops the first run's questions, so that the count below is of the second run alone.
  bench.asked();
  answer(401);
  expect((await bench.run()).result).toBe('nothingMoreToDo');
  // Each 401 makes the run forget who is signed in. The first recording asks, is refused and
  // clears the answer, so the second has to ask again: two questions for one token.
  expect(bench.asked().filter((route) => route === 'GET /auth/session')).toHaveLength(2);
});

test("a stop on its way is cut once the line is the meeting's", async () => {
  const bench = await createJobBench();
  bench.aRecording();
  Object.assign(bench.council, ON_AIR);
  bench.vorbels.script('POST /ctrl/stop', { delivery: 'silent' });
  const job = bench.job();
  const result = job.run();
  // The cut must come after the request has left. `sendTheStop` looks at `broadcasting()` only
  // before it sends, so a stop already on its way ends early only through `cutTheSend`.
  await until('the stop', () => bench.asked().includes('POST /ctrl/stop'));
  bench.broadcasting = true;
  job.cutTheSend();
  // Without the cut, the request would wait for vorbels for twenty seconds.
  expect(await result).toBe('comeBack');
  // The wait above took the stop off the list, so an empty list means that nothing was asked after
  // the cut.
  expect(bench.asked()).toEqual([]);
});

test('vorbels is asked for nothing more in a run once it has not answered', async () => {
  const bench = await createJobBench();
  const recordings = [7, 8].map((meetingId) => bench.aRecording({ meetingId }));
  let asked = 0;
  const { result, said } = await bench.run({
    // Only these two methods are replaced. Any other question would still reach the bench and show
    // in `bench.asked()`.
    vorbelsAt: (address) => ({
      ...createFinishingVorbels(address),
      async controlRow() {
        asked += 1;
        return null;
      },
      fellSilent: () => true,
    }),
  });
  expect(result).toBe('comeBack');
  const line = 'vorbels did not say what the council is broadcasting: trying later';
  expect(said.filter((saying) => saying === line)).toHaveLength(2);
  // One call serves two recordings: for the second, `rowOf` gives null without asking. Both still
  // say that they wait, and both are joined.
  expect([asked, bench.asked()]).toEqual([1, []]);
  for (const recording of recordings) {
    expect(await bench.notesOf(recording)).toMatchObject({
      keptWaitingFor: 'ondraval',
      sha256: expect.any(String) as string,
    });
  }
});
