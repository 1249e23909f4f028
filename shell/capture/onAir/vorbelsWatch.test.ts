/*
 * Runs the watch over real connections against a practice vorbels server and checks what it hands
 * over. The helper start brings up the server and a watch with shortened timings, and turns what
 * the listener is told into short lines in one list. A test scripts the server's answer where it
 * needs a special one, puts its questions, waits until the list has grown enough, and then
 * compares the lines, and in places the requests the server or the proxy noted. Scripts are laid
 * before the question they are meant for.
 */
import { setDefaultCACertificates } from 'node:tls';
import { expect, onTestFinished, test } from 'vitest';
import type { Delivery } from '../../../practice/http/scriptedServer.ts';
import { startVorbels, type VorbelsOptions } from '../../../practice/vorbels/vorbels.ts';
import { waysFrom } from '../../shared/ways/proxyAnswer.ts';
import { certificateFor } from '../../../testing/certificate.ts';
import { startConnectProxy } from '../../../testing/connectProxy.ts';
import { until } from '../../../testing/until.ts';
import { createVorbelsWatch } from './vorbelsWatch.ts';

/** As the watch's own, but faster. */
const TIMINGS = {
  streamAskedEveryMilliseconds: 100,
  controlAskedEveryMilliseconds: 60,
  timeoutMilliseconds: 200,
  headersWithinMilliseconds: 400,
  answerBodyWithinMilliseconds: 400,
  startQuestionBodyWithinMilliseconds: 2000,
};

/**
 * A line such as "row 1 null" means that the first row question brought no row, or a row without
 * an action. The server and the watch are both ended with the test that asked for them.
 */
async function start(options: VorbelsOptions = {}, proxyAnswer = 'DIRECT') {
  const vorbels = await startVorbels(options);
  const heard: string[] = [];
  const watch = createVorbelsWatch(
    vorbels.address,
    'abc',
    {
      onStreamAsked: () => void heard.push('asked'),
      onStreamAnswer: (answer) => void heard.push(`stream ${answer?.state ?? null}`),
      onControlRow: (row, number) => void heard.push(`row ${number} ${row?.action ?? null}`),
      onAnswerAboutTheStart: (row) => void heard.push(`start ${row?.startedAtMs ?? null}`),
    },
    TIMINGS,
    undefined,
    () => waysFrom(proxyAnswer),
  );
  // The watch goes first, so that it puts no more questions to a server that is closing.
  onTestFinished(async () => {
    watch.shutDown();
    await vorbels.close();
  });
  return { vorbels, watch, heard };
}

const wait = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds));

test('asks for the stream a while after each answer, on one connection', async () => {
  const { vorbels, watch, heard } = await start();
  vorbels.script('GET /info/stream/:council', {
    delivery: { body: { afterMilliseconds: 50 } },
  });
  watch.watchTheStream();
  // It joins the question in hand, and the repeat before asks no more.
  watch.watchTheStream();
  // Two lines make one round, "asked" and its answer, so 8 lines below are four rounds.
  await until('the first answer', () => heard.length === 2);
  vorbels.script('GET /info/stream/:council', null);
  await until('three more', () => heard.length === 8);
  expect(heard).toEqual(Array.from({ length: 4 }, () => ['asked', 'stream offline']).flat());
  const [first, second, third, fourth] = vorbels.asked;
  // The body is held back 50 ms and the next question comes 100 ms after the answer, 150 ms in
  // all; the bound leaves 5 ms for timers that fire early. The next bound is 100 ms less the same
  // 5.
  expect(second!.atMilliseconds - first!.atMilliseconds).toBeGreaterThan(145);
  expect(third!.atMilliseconds - second!.atMilliseconds).toBeGreaterThan(95);
  // The first answer closed its connection.
  expect([second, third, fourth].map((asked) => asked?.connection)).toEqual([2, 2, 2]);
  expect(first?.token).toBeNull();
});

// Two stream rounds take over 100 ms, long enough for a row watch repeating every 60 ms to show
// itself. The next row question is still number 2, so that watch did end.
test('one watch ends the other, whose question in hand is still answered', async () => {
  const { watch, heard } = await start();
  watch.watchTheControlRow();
  watch.askForTheControlRowOnce();
  // The single ask joined the question the watch had just put, so it adds nothing to the count.
  expect(watch.rowQuestionsAsked()).toBe(1);
  watch.watchTheStream();
  watch.askWhenTheBroadcastStarted();
  await until('two streams', () => heard.filter((line) => line.startsWith('stream')).length === 2);
  watch.askForTheControlRowOnce();
  watch.stopWatching();
  // Longer than both repeat intervals, 60 and 100 ms, so a watch that went on after stopWatching
  // would add lines.
  await wait(150);
  // Sorted, because answers to separate questions may arrive in either order.
  expect(heard.toSorted().join()).toBe(
    'asked,asked,row 1 offline,row 2 offline,start 0,stream offline,stream offline',
  );
});

const AN_ANSWER = { success: 1, ctrl: { action: 'streaming', startedatms: 7 } };
const slowly = (everyMilliseconds: number, pieceBytes: number): Delivery => ({
  body: { pieceBytes, everyMilliseconds },
});
/**
 * Spaces after the JSON leave its meaning alone, and as the text is plain ASCII its length in
 * characters is its length in bytes. That allows a body of exactly 65,536 bytes, which is
 * accepted, and one a single byte longer, which is not.
 */
const filledUpTo = (bytes: number) => {
  const answer = JSON.stringify(AN_ANSWER);
  return answer + ' '.repeat(bytes - answer.length);
};

// The plain answer is 59 bytes. In pieces of 40 it takes two, and a gap of 80 ms stays within the
// 200 ms timeout while one of 300 ms does not. In pieces of 5 it takes twelve, 60 ms apart: no gap
// is too long, but the whole passes the 400 ms allowed for a body.
test.each<[string, string, { status?: number; body?: unknown }, Delivery?]>([
  ['an answer in two pieces', 'row 1 streaming', {}, slowly(80, 40)],
  ['a body that trickles too long', 'row 1 null', {}, slowly(60, 5)],
  ['a body that stops', 'row 1 null', {}, slowly(300, 40)],
  [
    'headers that trickle too long',
    'row 1 null',
    {},
    { head: { pieceBytes: 5, everyMilliseconds: 60 } },
  ],
  ['no answer', 'row 1 null', {}, 'silent'],
  ['an answer cut short', 'row 1 null', {}, { cutAfterBodyBytes: 20 }],
  ['the longest answer', 'row 1 streaming', { body: filledUpTo(65_536) }],
  ['an answer longer than that', 'row 1 null', { body: filledUpTo(65_537) }],
  ['a redirection', 'row 1 null', { status: 302 }],
  ['words that are no answer', 'row 1 null', { body: 'Bad gateway' }],
])('given %s it hears "%s"', async (_, expected, answer, delivery) => {
  const { vorbels, watch, heard } = await start();
  // A row's own status or body replaces the default one, as it is spread last.
  vorbels.script('GET /info/ctrl/abc', {
    answer: { body: AN_ANSWER, ...answer },
    ...(delivery && { delivery }),
  });
  watch.askForTheControlRowOnce();
  await until('an answer', () => heard.length > 0, 1000);
  expect(heard).toEqual([expected]);
});

// Twelve pieces 50 ms apart take more than the 400 ms a row answer may have, but far less than the
// 2000 ms allowed here.
test('lets the answer about the start take its time', async () => {
  const { vorbels, watch, heard } = await start();
  vorbels.script('GET /info/ctrl/abc', { answer: { body: AN_ANSWER }, delivery: slowly(50, 5) });
  watch.askWhenTheBroadcastStarted();
  await until('an answer', () => heard.length > 0);
  expect(heard).toEqual(['start 7']);
});

test('hands nothing over once it is shut down', async () => {
  const { watch, heard, vorbels } = await start();
  watch.watchTheStream();
  watch.askForTheControlRowOnce();
  await until('both questions', () => vorbels.asked.length === 2);
  // The stream question has already left its "asked" line, so the list is emptied to show just
  // what comes after the shutdown.
  heard.length = 0;
  watch.shutDown();
  watch.watchTheStream();
  await wait(150);
  expect(heard).toEqual([]);
  expect(vorbels.asked).toHaveLength(2);
});

// The first word does not parse as an address, and the second parses but is not HTTP. The list is
// still empty right after the asks, so the listener is not called from within the ask itself.
test('an address that is none is no answer, on a later turn', async () => {
  const heard: unknown[] = [];
  const listener = {
    onStreamAsked() {},
    onStreamAnswer() {},
    onControlRow: (row: unknown) => void heard.push(row),
    onAnswerAboutTheStart() {},
  };
  for (const address of ['nowhere', 'ftp://127.0.0.1']) {
    const watch = createVorbelsWatch(address, 'abc', listener, TIMINGS);
    watch.askForTheControlRowOnce();
  }
  expect(heard).toEqual([]);
  await wait(20);
  expect(heard).toEqual([null, null]);
});

test("reaches vorbels through the council's proxy, and believes only a certificate it knows", async () => {
  const certificate = certificateFor();
  const proxy = await startConnectProxy();
  const { vorbels, watch, heard } = await start({ certificate }, proxy.answer);
  watch.askForTheControlRowOnce();
  await until('an answer', () => heard.length > 0);
  // The same watch fails before this call and succeeds after it, so the certificate is what
  // decides. The call replaces the default list for the whole thread and is not undone here.
  setDefaultCACertificates([certificate.certificate]);
  watch.askForTheControlRowOnce();
  await until('another', () => heard.length > 1);
  expect(heard).toEqual(['row 1 null', 'row 2 offline']);
  // Both questions went through the proxy, including the refused one: the certificate is shown
  // only once the tunnel stands.
  expect(proxy.asked).toEqual(Array(2).fill(`127.0.0.1:${vorbels.port}`));
});
