/*
 * Plays vorbels's answers to a host on a test bench and checks when a meeting goes live, which on
 * air status the officer sees, and which start goes into the notes. Time passes only as a test
 * moves it: tick moves the host's ticks on, while pass and the clocks make gaps that the ticks
 * don't show. Most tests begin from settledOnAir. Others build the way to live themselves, since
 * they check the steps before it.
 */
import { expect, test } from 'vitest';
import {
  MEETING_TO_PREPARE,
  createHostBench,
  type HostBench,
} from '../../../../testing/benches/hostBench.ts';

/** A meeting live for so long that no allowance for a fresh start or connection is left. */
async function settledOnAir(): Promise<HostBench> {
  // The answer comes after the 21 ticks, so each test starts with an answer of age zero. Its own
  // ticks then count from there.
  const bench = createHostBench();
  await bench.goLive();
  bench.tick(21);
  bench.vorbelsSaysOfTheStream({});
  expect(bench.host.status().onAir).toBe('onAir');
  return bench;
}

test("vorbels's row takes a meeting live, with the time that was missed before its recording", async () => {
  const bench = createHostBench();
  await bench.host.prepare(MEETING_TO_PREPARE);
  bench.vorbelsShows({});
  expect(bench.host.startAsked()).toEqual({ ok: true });
  bench.tick(7);
  // A row for another meeting and a paused row must both leave the meeting prepared. The third row
  // does show it started, but is held back because Wowza has not accepted the broadcast.
  bench.vorbelsShows({ meetingId: 99 });
  bench.vorbelsShows({ action: 'paused' });
  bench.vorbelsShows({});
  expect(bench.said('Wowza has not yet accepted this broadcast')).toBe(true);
  expect(bench.host.status().phase).toBe('prepared');
  bench.lastTry().accepted();
  // The number is taken before the row that starts the meeting, so the idle row sent with it below
  // counts as asked too early.
  const askedBefore = bench.nextRowQuestion();
  bench.vorbelsShows({ startedAtMs: 1_766_300_000_000 });
  expect(bench.host.status().phase).toBe('live');

  // This was asked before the start, so it is no news of an end.
  bench.vorbelsShows({ action: 'idle' }, askedBefore);
  expect(bench.host.status().onAir).toBe('starting');
  // This row answers a later question, so it is believed. Its start of 1 must not reach the notes,
  // as the row no longer shows the meeting streaming.
  bench.vorbelsShows({ action: 'idle', startedAtMs: 1 });
  expect(bench.host.status().onAir).toBe('noLongerLive');
  await bench.host.stopEverything('the test is over');
  expect(await bench.notes()).toMatchObject({
    silenceBeforeMilliseconds: 7000,
    startedAtMs: 1_766_300_000_000,
  });
});

test('vorbels is asked when it started the broadcast until it says so, and never two at once', async () => {
  const bench = createHostBench();
  await bench.goLive();
  const timesAsked = () =>
    bench.asked.filter((what) => what === 'askWhenTheBroadcastStarted').length;
  // Twenty ticks without an answer bring no second question: the wait begins with an answer.
  bench.tick(20);
  expect(timesAsked()).toBe(1);
  // An answer that gives no usable start begins a wait of 5 ticks: after 4 there is still one
  // question, and the fifth brings the second.
  bench.vorbelsSaysOfTheStart(0);
  bench.tick(4);
  expect(timesAsked()).toBe(1);
  bench.tick();
  expect(timesAsked()).toBe(2);
  bench.vorbelsSaysOfTheStart(1_766_300_000_000);
  // The first start has ended the asking, so this later one is passed over and the notes keep the
  // earlier time.
  bench.vorbelsSaysOfTheStart(1_766_300_009_999);
  bench.tick(10);
  expect(timesAsked()).toBe(2);
  await bench.host.stopEverything('the test is over');
  expect((await bench.notes()).startedAtMs).toBe(1_766_300_000_000);
});

test('the new start is learnt too that the end of a pause on another device gives the broadcast', async () => {
  const bench = await settledOnAir();
  bench.vorbelsSaysOfTheStart(1_766_300_000_000);
  // A pause made elsewhere makes the start wanted again. The paused row can't give it, so the next
  // question is due 5 ticks later.
  bench.vorbelsShows({ action: 'paused', startedAtMs: 1_766_300_000_000 });
  bench.tick(5);
  bench.vorbelsSaysOfTheStart(1_766_300_600_000);
  await bench.host.stopEverything('the test is over');
  // The first start is kept as it was, and the one after the pause goes beside it as the last.
  const started = { startedAtMs: 1_766_300_000_000, lastStartedAtMs: 1_766_300_600_000 };
  expect(await bench.notes()).toMatchObject(started);
});

// Each row starts from a fresh answer, lets something happen and gives the status expected. The
// rows come in pairs around a limit, such as 8 ticks and 9.
test.each<[string, (bench: HostBench) => void, string]>([
  ['eight ticks without an answer', (bench) => bench.tick(8), 'onAir'],
  ['nine', (bench) => bench.tick(9), 'notConfirmed'],
  [
    'a gap of 2 s in the process, by both clocks',
    (bench) => {
      bench.pass(1000);
      bench.tick();
    },
    'onAir',
  ],
  [
    'a millisecond more by the calendar clock alone',
    (bench) => {
      // With the tick's own second this makes 2001 ms on one clock, a millisecond past the gap
      // that the row above allows.
      bench.clocks.wall += 1001;
      bench.tick();
    },
    'notConfirmed',
  ],
  [
    'the same by the monotonic clock, with the calendar clock moved back',
    (bench) => {
      bench.clocks.monotonic += 1001;
      // Moving the calendar clock back an hour must not hide the gap that the monotonic clock
      // shows.
      bench.clocks.wall -= 3_600_000;
      bench.tick();
    },
    'notConfirmed',
  ],
  [
    'an answer that took longer than an answer is fresh for',
    (bench) => {
      // Nine ticks have already made the status 'notConfirmed'. The answer took 8001 ms, so it
      // isn't taken and can't bring 'onAir' back.
      bench.tick(9);
      bench.vorbelsSaysOfTheStream({}, () => bench.pass(8001));
    },
    'notConfirmed',
  ],
  [
    'the answer after a gap',
    (bench) => {
      // The gap comes before the question, so it doesn't count against the answer, which took only
      // 100 ms.
      bench.pass(5000);
      bench.tick();
      bench.vorbelsSaysOfTheStream({}, () => bench.pass(100));
    },
    'onAir',
  ],
  [
    'a question answered as having nothing to say',
    (bench) => bench.vorbelsSaysOfTheStream(null),
    'onAir',
  ],
])('on air, and then %s', async (_what, happens, judged) => {
  const bench = await settledOnAir();
  happens(bench);
  expect(bench.host.status().onAir).toBe(judged);
});

test('a connection on which nothing arrives is made again after two of the checks of vorbels', async () => {
  const bench = await settledOnAir();
  // Both of the first answers carry the same checkedAt, so they count as one check and no new try
  // is made. Only a different checkedAt makes the second check.
  const nothing = { bytesInRate: 0, checkedAt: 'a check' };
  bench.vorbelsSaysOfTheStream(nothing);
  bench.vorbelsSaysOfTheStream(nothing);
  expect(bench.tries).toHaveLength(1);
  bench.vorbelsSaysOfTheStream({ ...nothing, checkedAt: 'the next check' });
  expect(bench.said('the next connection is left 40 s to settle')).toBe(true);
  await expect.poll(() => bench.tries.length).toBe(2);
});

test('only the control row says that the meeting is no longer to be broadcast', async () => {
  const bench = await settledOnAir();
  bench.vorbelsSaysOfTheStream({ state: 'offline' });
  // A stream that is offline only lowers the status to 'notConfirmed' and has the control row
  // asked for; a null row then settles nothing.
  expect(bench.asked.at(-1)).toBe('askForTheControlRowOnce');
  expect(bench.host.status().onAir).toBe('notConfirmed');
  bench.vorbelsShows(null);
  expect(bench.host.status().onAir).toBe('notConfirmed');
  bench.vorbelsShows({ action: 'paused' });
  expect(bench.host.status().onAir).toBe('noLongerLive');
  // The row before showed the meeting paused, not gone, so a running stream is enough to bring it
  // back on air.
  bench.vorbelsSaysOfTheStream({});
  expect(bench.host.status().onAir).toBe('onAir');
});

test("another meeting's stream puts no meeting back on air that vorbels has dropped", async () => {
  const bench = await settledOnAir();
  bench.vorbelsShows({ action: 'offline', meetingId: null });
  // The stream's answer names no meeting that the host could rely on here, so it only causes
  // another question for the row. The row that shows this meeting is what restores 'onAir'.
  bench.vorbelsSaysOfTheStream({});
  expect(bench.asked.at(-1)).toBe('askForTheControlRowOnce');
  expect(bench.host.status().onAir).toBe('noLongerLive');
  bench.vorbelsShows({});
  expect(bench.host.status().onAir).toBe('onAir');
});
