/*
 * Tests the channel connection with a clock and timers moved by hand, so that ten minutes of
 * waiting pass at once. `openSettings` builds a controller on mocked calls that by default report
 * no channel, and each test replaces single answers for the reads to come. Time must be moved
 * through `pass`, which keeps clock, timers and promises in step.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { YouTubeConnection } from '../../vorbels/meetings/youTube.ts';
import { createChannelConnection } from './channelConnection.ts';

/**
 * Equal to the time between two questions in channelConnection.ts, so one turn brings one
 * question.
 */
const TURN = 3000;
const TEN_MINUTES = 600_000;
const GOOGLES_PAGE = 'https://google.invalid/choose';
const CHANNEL = { title: 'Ours', mustConnectAgain: false, connectedAtMs: 1, connectedBy: null };
const NO_CHANNEL: YouTubeConnection = { available: true, channel: null };

async function openSettings() {
  const timers = createHandTimers();
  let now = 1000;
  const vorbels = {
    readYouTubeConnection: vi.fn(async (): Promise<YouTubeConnection> => NO_CHANNEL),
    connectYouTube: vi.fn(async () => GOOGLES_PAGE),
    disconnectYouTube: vi.fn(async () => ['Cabinet', 'Full Council']),
  };
  const [openInBrowser, checkSession] = [vi.fn(), vi.fn()];
  const settings = createChannelConnection({
    vorbels,
    openInBrowser,
    checkSession,
    timers,
    now: () => now,
  });
  // The clock moves before the timers, because a read started by a timer works out at once whether
  // the wait is overdue. `settled` then lets the promise callbacks run before the test looks at
  // the state.
  async function pass(milliseconds: number): Promise<void> {
    now += milliseconds;
    timers.pass(milliseconds);
    await settled();
  }
  async function connect(): Promise<void> {
    settings.connect();
    await pass(0);
  }
  // Lets the read that the controller starts when it is created finish first, so it cannot take an
  // answer meant for a later read.
  await pass(0);
  return { settings, vorbels, openInBrowser, checkSession, pass, connect };
}

test('a channel chosen at Google is shown the next time vorbels is asked, unless it needs connecting again', async () => {
  const { settings, vorbels, openInBrowser, pass, connect } = await openSettings();
  await connect();
  expect(openInBrowser).toHaveBeenCalledWith(GOOGLES_PAGE);
  vorbels.readYouTubeConnection.mockRejectedValueOnce(new VorbelsError(null, 'Not reached.'));
  await pass(TURN);
  expect(settings.state().waiting).toEqual({ googlesPage: GOOGLES_PAGE, problem: 'Not reached.' });
  const ended = { available: true, channel: { ...CHANNEL, mustConnectAgain: true } };
  vorbels.readYouTubeConnection.mockResolvedValueOnce(ended);
  await pass(TURN);
  // A channel that must be connected again does not end the wait, but the successful answer clears
  // the earlier problem.
  expect(settings.state().waiting).toEqual({ googlesPage: GOOGLES_PAGE, problem: null });

  const connected = { available: true, channel: CHANNEL };
  vorbels.readYouTubeConnection.mockResolvedValueOnce(connected);
  await pass(TURN);
  expect(settings.state()).toMatchObject({
    connection: { value: connected },
    waiting: null,
    hasStoppedWaiting: false,
  });
  // The count stays the same over another turn, which shows that the timer was stopped.
  const reads = vorbels.readYouTubeConnection.mock.calls.length;
  await pass(TURN);
  expect(vorbels.readYouTubeConnection).toHaveBeenCalledTimes(reads);
});

test('a slow answer is waited for, and one that was overtaken is dropped', async () => {
  const { settings, vorbels, pass, connect } = await openSettings();
  await connect();
  const slow = Promise.withResolvers<YouTubeConnection>();
  vorbels.readYouTubeConnection.mockReturnValueOnce(slow.promise);
  const reads = vorbels.readYouTubeConnection.mock.calls.length;
  await pass(TURN);
  await pass(TURN);
  // Two turns passed but only one read was added, as the second turn found the first question
  // still open.
  expect(vorbels.readYouTubeConnection).toHaveBeenCalledTimes(reads + 1);
  settings.disconnect();
  await pass(0);
  // This answer would show a channel if it were taken, so the expectation below fails unless it is
  // dropped.
  slow.resolve({ available: true, channel: CHANNEL });
  await pass(0);
  expect(settings.state()).toMatchObject({
    connection: { value: NO_CHANNEL },
    leftShowing: ['Cabinet', 'Full Council'],
  });
});

test('the page goes on asking for ten minutes, and for another ten after a new try', async () => {
  const { settings, pass, connect } = await openSettings();
  await connect();
  // Exactly 600,000 ms have passed since the wait began. The limit must be exceeded, not just
  // reached, so the page still waits.
  await pass(TEN_MINUTES);
  expect(settings.state().waiting).not.toBeNull();
  await connect();
  // The new try started the count again. Counted from the first try, this would be 603,000 ms and
  // the wait would be over.
  await pass(TURN);
  expect(settings.state()).toMatchObject({ hasStoppedWaiting: false });
  // Now 603,000 ms have passed since the second try, which is over the limit.
  await pass(TEN_MINUTES);
  expect(settings.state()).toMatchObject({ waiting: null, hasStoppedWaiting: true });
});

test('somebody who is no longer an Admin is refused, and the session is checked again', async () => {
  const { settings, vorbels, checkSession, connect } = await openSettings();
  // Must match the text in channelConnection.ts to the letter, since status 403 and this message
  // are compared together.
  const refused = 'Only an Admin can connect or disconnect a channel';
  vorbels.connectYouTube.mockRejectedValueOnce(new VorbelsError(403, refused));
  await connect();
  expect(settings.state().changes.outcome).toMatchObject({ change: 'connect', text: refused });
  expect(checkSession).toHaveBeenCalledTimes(1);
});
