/*
 * Runs the watch against a practice vorbels on a real local connection, while its waits and limits
 * stand still until a test passes them by hand. What the listener hears is flattened into short
 * strings in one list, which the tests compare with what the server was asked. Silence on the
 * connection is the exception: it is timed by the platform, so those cases use a 50 ms limit.
 * Since answers arrive asynchronously, a test waits for a count of entries before it checks them.
 */
import { setDefaultCACertificates } from 'node:tls';
import { expect, onTestFinished, test } from 'vitest';
import type { Delivery } from '../../../practice/http/scriptedServer.ts';
import { startVorbels, type VorbelsOptions } from '../../../practice/vorbels/vorbels.ts';
import { waysFrom } from '../../shared/ways/proxyAnswer.ts';
import { certificateFor } from '../../../testing/servers/certificate.ts';
import { startConnectProxy } from '../../../testing/servers/connectProxy.ts';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { until } from '../../../testing/until.ts';
import { createVorbelsWatch, THE_WATCHS_OWN_TIMINGS, type WatchTimings } from './vorbelsWatch.ts';

/**
 * The watch's own timings, changed so that no two limits are alike. The test lets them pass by
 * hand.
 */
const TIMINGS = { ...THE_WATCHS_OWN_TIMINGS, answerBodyWithinMilliseconds: 7000 };
/** Only silence is measured by the platform, so the test really waits for it. */
const SOON_SILENT = { ...TIMINGS, timeoutMilliseconds: 50 };

async function start(
  options: VorbelsOptions = {},
  {
    proxyAnswer = 'DIRECT',
    timings = TIMINGS,
  }: { proxyAnswer?: string; timings?: WatchTimings } = {},
) {
  const vorbels = await startVorbels(options);
  const heard: string[] = [];
  const timers = createHandTimers();
  const watch = createVorbelsWatch(
    vorbels.address,
    'abc',
    {
      onStreamAsked: () => void heard.push('asked'),
      onStreamAnswer: (answer) => void heard.push(`stream ${answer?.state ?? null}`),
      onControlRow: (row, number) => void heard.push(`row ${number} ${row?.action ?? null}`),
      onAnswerAboutTheStart: (row) => void heard.push(`start ${row?.startedAtMs ?? null}`),
    },
    { timings, timers, ways: () => waysFrom(proxyAnswer) },
  );
  // The watch is shut down first, so that its kept-alive connections are given up before the
  // server closes.
  onTestFinished(async () => {
    watch.shutDown();
    await vorbels.close();
  });
  /** Waits until a limit or a wait of this length has begun, and lets it pass. */
  const passes = async (milliseconds: number) => {
    // The timer may not exist yet, as a body limit starts only once the headers are in. Passing
    // time before that would leave the limit untouched.
    await until(`${milliseconds} ms to pass`, () => timers.due().includes(milliseconds));
    timers.pass(milliseconds);
  };
  return { vorbels, watch, heard, timers, passes };
}

test('asks for the stream a while after each answer, on one connection', async () => {
  const { vorbels, watch, heard, timers, passes } = await start();
  watch.watchTheStream();
  // This ask joins the question in hand, and the watch before asks no more.
  watch.watchTheStream();
  // Each round adds two entries, "asked" and the answer. Exactly one timer may then be due: two
  // would mean that the replaced watch still repeats.
  for (const answers of [1, 2, 3, 4]) {
    await until(`answer ${answers}`, () => heard.length === 2 * answers);
    expect(timers.due()).toEqual([TIMINGS.streamAskedEveryMilliseconds]);
    await passes(TIMINGS.streamAskedEveryMilliseconds);
  }
  // The last pass sends out a fifth question, whose entries may already be there, so only the
  // first eight count.
  expect(heard.slice(0, 8)).toEqual(
    Array.from({ length: 4 }, () => ['asked', 'stream offline']).flat(),
  );
  expect(vorbels.asked.map(({ connection }) => connection).slice(0, 4)).toEqual([1, 1, 1, 1]);
  expect(vorbels.asked[0]?.token).toBeNull();
});

test('one watch ends the other, whose question in hand is still answered', async () => {
  const { watch, heard, timers, passes } = await start();
  watch.watchTheControlRow();
  // The row question is still in hand, so this joins it and the count stays at 1.
  watch.askForTheControlRowOnce();
  expect(watch.rowQuestionsAsked()).toBe(1);
  watch.watchTheStream();
  watch.askWhenTheBroadcastStarted();
  // Four entries: the stream's "asked" and its answer, row 1 and the start. The next round adds
  // three, with row 2 in place of a repeated row watch.
  await until('the first answers', () => heard.length === 4);
  await passes(TIMINGS.streamAskedEveryMilliseconds);
  watch.askForTheControlRowOnce();
  watch.stopWatching();
  await until('the last answers', () => heard.length === 7);
  expect(timers.due()).toEqual([]);
  // Questions of different kinds run side by side and may finish in any order, so the entries are
  // sorted before they are compared.
  expect(heard.toSorted().join()).toBe(
    'asked,asked,row 1 offline,row 2 offline,start null,stream offline,stream offline',
  );
});

const AN_ANSWER = { success: 1, ctrl: { action: 'streaming', startedatms: 7 } };
/**
 * AN_ANSWER is 59 bytes as JSON: pieces of 40 make two, pieces of 5 make twelve.
 */
const slowly = (everyMilliseconds: number, pieceBytes: number): Delivery => ({
  body: { pieceBytes, everyMilliseconds },
});
/**
 * Spaces after the JSON leave it valid, so only the length decides. A body of 65,536 bytes equals
 * LARGEST_ANSWER_BYTES and is read; one byte more is given up.
 */
const filledUpTo = (bytes: number) => {
  const answer = JSON.stringify(AN_ANSWER);
  return answer + ' '.repeat(bytes - answer.length);
};

type Given = {
  status?: number;
  body?: unknown;
  delivery?: Delivery;
  /** The limit that passes. */
  passes?: number;
  timings?: WatchTimings;
};

// Each way of failing must end in one "row 1 null": giving up can be triggered several times for a
// request, but only the first result settles its promise.
test.each<[string, string, Given]>([
  ['an answer in two pieces', 'row 1 streaming', { delivery: slowly(10, 40) }],
  [
    'a body that trickles too long',
    'row 1 null',
    { delivery: slowly(500, 5), passes: TIMINGS.answerBodyWithinMilliseconds },
  ],
  ['a body that stops', 'row 1 null', { delivery: slowly(1000, 40), timings: SOON_SILENT }],
  [
    'headers that trickle too long',
    'row 1 null',
    {
      delivery: { head: { pieceBytes: 5, everyMilliseconds: 500 } },
      passes: TIMINGS.headersWithinMilliseconds,
    },
  ],
  ['no answer', 'row 1 null', { delivery: 'silent', timings: SOON_SILENT }],
  ['an answer cut short', 'row 1 null', { delivery: { cutAfterBodyBytes: 20 } }],
  ['the longest answer', 'row 1 streaming', { body: filledUpTo(65_536) }],
  ['an answer longer than that', 'row 1 null', { body: filledUpTo(65_537) }],
  ['a redirection', 'row 1 null', { status: 302 }],
  ['words that are no answer', 'row 1 null', { body: 'Bad gateway' }],
])('given %s it hears "%s"', async (_, expected, given) => {
  // What is left in `answer` is status and body, if given, and they override the script's
  // defaults. The redirection thus carries a readable body and fails by its status alone.
  const { delivery, passes: limit, timings = TIMINGS, ...answer } = given;
  const { vorbels, watch, heard, passes } = await start({}, { timings });
  vorbels.script('GET /info/ctrl/abc', {
    answer: { body: AN_ANSWER, ...answer },
    ...(delivery && { delivery }),
  });
  watch.askForTheControlRowOnce();
  if (limit !== undefined) await passes(limit);
  await until('an answer', () => heard.length > 0);
  expect(heard).toEqual([expected]);
});

test('lets the answer about the start take its time', async () => {
  const { vorbels, watch, heard, timers } = await start();
  const { startQuestionBodyWithinMilliseconds: within } = TIMINGS;
  vorbels.script('GET /info/ctrl/abc', { answer: { body: AN_ANSWER }, delivery: slowly(20, 5) });
  watch.askWhenTheBroadcastStarted();
  await until('the body to begin', () => timers.due().includes(within));
  // One millisecond short of the 60,000 allowed. The ordinary body limit of 7000 would have run
  // out long before, and the start would be heard as null.
  timers.pass(within - 1);
  await until('an answer', () => heard.length > 0);
  expect(heard).toEqual(['start 7']);
});

test('hands nothing over once it is shut down', async () => {
  const { watch, heard, vorbels, timers } = await start();
  watch.watchTheStream();
  watch.askForTheControlRowOnce();
  await until('both questions', () => vorbels.asked.length === 2);
  // Drops the "asked" entry made before the shutdown, so that anything found later was handed over
  // after it.
  heard.length = 0;
  watch.shutDown();
  watch.watchTheStream();
  // Once this is answered, the two questions before it would have been too.
  await (await fetch(`${vorbels.address}/info/ctrl/abc`)).text();
  expect(timers.due()).toEqual([]);
  expect(heard).toEqual([]);
  // The two questions and the fetch above; the watch begun after the shutdown added none.
  expect(vorbels.asked).toHaveLength(3);
});

test('an address that cannot be used gives no answer, once the caller has gone on', async () => {
  const heard: unknown[] = [];
  const listener = {
    onStreamAsked() {},
    onStreamAnswer() {},
    onControlRow: (row: unknown) => void heard.push(row),
    onAnswerAboutTheStart() {},
  };
  // 'nowhere' fails when the URL is parsed, 'ftp:' when the HTTP request is made. Both throw at
  // once, yet the null is put off with setImmediate, so the list is still empty right after the
  // loop.
  for (const address of ['nowhere', 'ftp://127.0.0.1']) {
    createVorbelsWatch(address, 'abc', listener).askForTheControlRowOnce();
  }
  expect(heard).toEqual([]);
  await until('both answers', () => heard.length === 2);
  expect(heard).toEqual([null, null]);
});

test("reaches vorbels through the council's proxy, and believes only a certificate it knows", async () => {
  const certificate = certificateFor();
  const proxy = await startConnectProxy();
  const { vorbels, watch, heard } = await start({ certificate }, { proxyAnswer: proxy.answer });
  watch.askForTheControlRowOnce();
  await until('an answer', () => heard.length > 0);
  // Replaces the default certificates of the whole process, so the refused question has to come
  // before it. The same watch then succeeds, which shows that a failure does not stick.
  setDefaultCACertificates([certificate.certificate]);
  watch.askForTheControlRowOnce();
  await until('another', () => heard.length > 1);
  expect(heard).toEqual(['row 1 null', 'row 2 offline']);
  // The proxy was asked both times, so the first question failed beyond it, at the certificate.
  expect(proxy.asked).toEqual(Array(2).fill(`127.0.0.1:${vorbels.port}`));
});
