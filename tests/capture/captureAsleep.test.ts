import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';
import { startCapture, startServers } from './captureUnderTest.ts';

/** Past the ten seconds after which ticks that stopped are taken for a sleep. */
const ASLEEP_MILLISECONDS = 15_000;

test('a sleep that nobody told of leaves a working connection alone, and behind a lost one asks', async () => {
  const [working, lost] = await Promise.all(
    [0, 1].map(async () => {
      const servers = await startServers();
      const capture = await startCapture(temporaryFolder());
      servers.startTheMeeting();
      await capture.goesLive(servers.meeting);
      await capture.shows({ onAir: 'onAir' });
      return { servers, capture };
    }),
  );
  if (!working || !lost) throw new Error('nothing was started');

  // Stops both with their programs, as a computer's sleep does.
  for (const { capture } of [working, lost]) capture.signal('SIGSTOP');
  const fellAsleepAt = Date.now();
  await wait(ASLEEP_MILLISECONDS);
  lost.servers.streaming.behave('drop');
  lost.servers.streaming.behave('serve');
  const toldBefore = working.capture.told.length;
  for (const { capture } of [working, lost]) capture.signal('SIGCONT');

  // On air is earned again, by an answer that vorbels gave after the waking.
  await until('a status after the waking', () => working.capture.told.length > toldBefore);
  expect(working.capture.told[toldBefore]?.onAir).toMatch(/^(starting|notConfirmed)$/);
  await working.capture.shows({ phase: 'live', onAir: 'onAir' });
  expect(working.servers.streaming.published).toHaveLength(1);
  // The part that began at the waking is noted a moment later.
  await expect
    .poll(async () => (await working.capture.recording()).notes)
    .toMatchObject({ parts: [{ confirmed: true }, { confirmed: false }], answerWanted: null });

  await lost.capture.shows({ phase: 'resuming', sendingToWowza: false });
  const { answerWanted, beganAgainAt } = lost.capture.status();
  expect(answerWanted?.because).toBe('slept');
  // Lost at the last tick before the sleep, which a busy computer may have delayed.
  expect(Math.abs((answerWanted?.lostAtClock ?? 0) - fellAsleepAt)).toBeLessThan(5000);
  expect(beganAgainAt - fellAsleepAt).toBeGreaterThan(ASLEEP_MILLISECONDS - 100);
  expect(lost.capture.messages).toContainEqual({ kind: 'showTheWindow' });
  const { publishAddress, publishUser, publishPassword } = lost.servers.meeting;
  const to = { publishAddress, publishUser, publishPassword };
  await lost.capture.does({ call: 'carryOnAfterTheQuestion', to });
  await lost.capture.shows({ phase: 'live', link: 'connected', onAir: 'onAir' });
  await Promise.all([working.capture.stops(), lost.capture.stops()]);
  for (const { capture } of [working, lost]) {
    const { notes } = await capture.recording();
    expect(notes.parts.every(({ confirmed }) => confirmed)).toBe(true);
    expect(notes.state).toBe('stopped');
  }
});
