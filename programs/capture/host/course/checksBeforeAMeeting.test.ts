import { expect, test } from 'vitest';
import { MEETING_TO_PREPARE, createHostBench } from '../../../../testing/benches/hostBench.ts';
import {
  MESSAGE_NO_TEST_ADDRESS,
  MESSAGE_STOPPED_BEFORE_IT_BEGAN,
  MESSAGE_TEST_ALREADY_BEING_SENT,
  MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE,
} from '../answers.ts';
import { secondsOfATest } from './checksBeforeAMeeting.ts';

test('a test is sent to a stream of its own, and the meeting gets its connection back', async () => {
  const bench = createHostBench();
  const { host, tries, told, said } = bench;
  await bench.prepare();
  expect(await host.sendATest(10)).toEqual({ ok: true });
  expect(tries.map((attempt) => attempt.streamName)).toEqual(['abc', 'abc-test']);
  expect(await host.sendATest(10)).toMatchObject({ message: MESSAGE_TEST_ALREADY_BEING_SENT });
  expect([host.startAsked(), host.goLive()]).toEqual([{ ok: true }, { ok: true }]);
  expect(told.at(-1)).toMatchObject({ phase: 'prepared', test: { stage: 'connecting' } });
  bench.lastTry().accepted();
  expect(told.at(-1)?.test).toMatchObject({ stage: 'sending' });

  bench.tick(10);
  await Promise.resolve();
  expect(told.at(-1)?.test).toEqual({ stage: 'over', sendingForSeconds: 10, ended: 'done' });
  await expect.poll(() => tries.at(-1)?.streamName).toBe('abc');
  await host.sendATest(10);
  bench.lastTry().ended({ how: 'refused', refusal: 'credentialWrong', wowzaSaid: 'no' });
  expect(said('Wowza refused the test (credentialWrong)')).toBe(true);
  expect(host.status()).toMatchObject({ phase: 'prepared', test: { ended: 'refused' } });
});

test('a test is sent only before the start is asked for, and not once the broadcast is stopped', async () => {
  const bench = createHostBench();
  const { host, said } = bench;
  await bench.prepare();
  host.startAsked();
  bench.tick(59);
  expect(await host.sendATest(10)).toMatchObject({ message: MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE });
  bench.tick();
  expect(said('vorbels did not show the meeting started within a minute')).toBe(true);

  const sending = host.sendATest(10);
  host.stop(false, 'broadcastPage');
  const { ok, ...refusal } = { message: '', ...(await sending) };
  expect(ok).toBe(false);
  expect([MESSAGE_STOPPED_BEFORE_IT_BEGAN, MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE]).toContain(
    refusal.message,
  );
});

test("a meeting whose stream bears the test's name has no test", async () => {
  const { host } = createHostBench();
  await host.prepare({
    ...MEETING_TO_PREPARE,
    publishAddress: 'rtmps://wowza.example/live/abc-test',
  });
  expect(await host.sendATest(10)).toEqual({ ok: false, message: MESSAGE_NO_TEST_ADDRESS });
});

test.each([
  [5, 10],
  [90, 60],
  [12.6, 13],
  ['20', 30],
  [null, 30],
])('a test of %j seconds is one of %i', (given, seconds) => {
  expect(secondsOfATest(given)).toBe(seconds);
});
