/*
 * Tests the controller of the YouTube choice, and the functions that read the live record, without
 * a network or real time. `bench` builds a controller over a small vorbels that remembers the last
 * choice, and `pass` moves the time and lets the answers arrive. Tests replace the calls on
 * `vorbels` in mid-course to make them fail or come late, which works because the controller looks
 * them up on that object at each call.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type {
  YouTubeLive,
  YouTubeLiveRecord,
  YouTubePrivacy,
} from '../../vorbels/meetings/youTube.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import {
  liveOfThisBroadcast,
  youTubeAfterTheStopLine,
  youTubeLiveEndedSentence,
  youTubeLiveIsSettled,
} from './liveRecord.ts';
import { createYouTubeLive, type YouTubeLiveOptions } from './youTubeLive.ts';

const NOT_CHOSEN: YouTubeLiveRecord = {
  chosen: false,
  privacy: null,
  state: null,
  startedAt: null,
  sentence: null,
  videoId: null,
};
const LIVE: YouTubeLiveRecord = {
  chosen: true,
  privacy: 'public',
  state: 'live',
  startedAt: 1000,
  sentence: 'It is live.',
  videoId: 'v',
};

function bench(
  options: YouTubeLiveOptions & { hadNone?: boolean } = {},
  live: YouTubeLiveRecord = NOT_CHOSEN,
) {
  const timers = createHandTimers();
  const sent: (YouTubePrivacy | null)[] = [];
  const vorbels = {
    reads: 0,
    sessionsChecked: 0,
    live,
    async readYouTubeLive(): Promise<YouTubeLive> {
      vorbels.reads += 1;
      return { available: true, connected: true, live: vorbels.live };
    },
    async setYouTubeLive(_id: number, to: YouTubePrivacy | null) {
      sent.push(to);
      // Answers as vorbels would after the change, so later reads agree with what was set. Null
      // turns the choice off.
      vorbels.live = { ...NOT_CHOSEN, chosen: to !== null, privacy: to };
      return { available: true, connected: true, live: vorbels.live };
    },
  };
  const controller = createYouTubeLive({
    ...options,
    council: 'northwick',
    meetingId: 7,
    vorbels,
    councilHasNoYouTube: async () => options.hadNone ?? false,
    keepCouncilHasNoYouTube: async () => {},
    checkSession: () => void (vorbels.sessionsChecked += 1),
    timers,
  });
  onTestFinished(controller.end);
  // Timers run first, then a turn of the event loop lets the promises they started settle. Without
  // that wait, the state would be looked at before the answer was taken in.
  const pass = async (milliseconds = 0) => {
    timers.pass(milliseconds);
    await settled();
  };
  return { controller, vorbels, sent, pass };
}

test('the privacy is sent to vorbels once the meeting is to go live on YouTube', async () => {
  const { controller, sent, pass } = bench();
  await pass();
  controller.setPrivacy('private');
  expect(controller.state().privacy).toBe('private');
  await pass();
  expect(sent).toEqual([]);
  controller.setOn(true);
  // A second change has to wait for the first.
  controller.setOn(false);
  await pass();
  controller.setPrivacy('public');
  await pass();
  controller.setOn(false);
  await pass();
  // The `setOn(false)` made during the first change is dropped, not queued, so the only null comes
  // from the last call. `private` was chosen while the switch was off, and is sent only when it is
  // turned on.
  expect(sent).toEqual(['private', 'public', null]);
});

test('an old read does not undo a later change', async () => {
  const { controller, vorbels, pass } = bench();
  await pass();
  // Held back until the end of the test. The read that gets it is the one begun after the failed
  // change.
  const late = Promise.withResolvers<YouTubeLive>();
  const { readYouTubeLive } = vorbels;
  vorbels.readYouTubeLive = () => late.promise;
  vorbels.setYouTubeLive = () => Promise.reject(new VorbelsError(503, 'Trouble.'));
  controller.setOn(true);
  await pass();
  // The change may have been made although the answer was lost.
  expect(controller.state()).toMatchObject({ on: null, problem: null, changing: false });
  vorbels.readYouTubeLive = readYouTubeLive;
  vorbels.setYouTubeLive = async () => ({ available: true, connected: true, live: LIVE });
  controller.setOn(true);
  await pass();
  // The requests are numbered: first read 1, failed change 2, this late read 3, second change 4.
  // As 3 is no longer the latest, its answer is ignored. Otherwise it would turn `on` back to
  // false.
  late.resolve({ available: true, connected: true, live: NOT_CHOSEN });
  await pass();
  expect(controller.state()).toMatchObject({ on: true, privacy: 'public' });
});

test('the officer is told of a refusal, and the choice is read again from vorbels', async () => {
  const { controller, vorbels, pass } = bench();
  await pass();
  vorbels.setYouTubeLive = () => Promise.reject(new VorbelsError(409, 'Not while it is live.'));
  controller.setOn(true);
  await pass();
  expect(controller.state()).toMatchObject({ on: false, problem: 'Not while it is live.' });
  // One read at the start and one after the refusal. The second leaves `problem` in place, so the
  // officer can still read it.
  expect(vorbels.reads).toBe(2);
});

test('the record is read again until it is settled, also after failures, but not without a session', async () => {
  const { vorbels, pass } = bench({ readEveryMs: 15_000, isFinal: youTubeLiveIsSettled }, LIVE);
  await pass();
  const { readYouTubeLive } = vorbels;
  vorbels.readYouTubeLive = () => Promise.reject(new VorbelsError(null, 'No answer.'));
  await pass(15_000);
  vorbels.readYouTubeLive = readYouTubeLive;
  // A failed read is tried again after 5 seconds, not 15. The failing function doesn't count, so
  // this is read 2.
  await pass(5000);
  expect(vorbels.reads).toBe(2);
  vorbels.live = { ...LIVE, state: 'ended' };
  await pass(15_000);
  // The read that found `ended` was the third. The record is settled then, so no timer is set and
  // a further minute adds nothing.
  await pass(60_000);
  expect(vorbels.reads).toBe(3);

  const signedOut = bench({ readEveryMs: 15_000 });
  await signedOut.pass();
  const refused = vi.fn(() => Promise.reject(new VorbelsError(401, 'Signed out')));
  signedOut.vorbels.readYouTubeLive = refused;
  await signedOut.pass(15_000);
  await signedOut.pass(60_000);
  // A lost session is checked once and sets no new timer, so the minute that follows brings no
  // second call.
  expect([refused.mock.calls.length, signedOut.vorbels.sessionsChecked]).toEqual([1, 1]);
});

test('a live video from before this broadcast does not belong to it', () => {
  expect(liveOfThisBroadcast(LIVE, 1001)).toBeNull();
  // Only an earlier start counts as another broadcast: 1000 is before 1001, but not before 1000. A
  // missing time on either side leaves the record in place.
  expect(liveOfThisBroadcast(LIVE, 1000)).toBe(LIVE);
  expect(liveOfThisBroadcast({ ...LIVE, startedAt: null }, 1001)).not.toBeNull();
  expect(youTubeAfterTheStopLine(LIVE, 1001)).toBeNull();
  expect(youTubeAfterTheStopLine(LIVE, null)).toBe('It is live.');
  expect(youTubeAfterTheStopLine({ ...LIVE, state: null }, null)).toContain('in Meetings');
  expect(youTubeLiveEndedSentence({ ...LIVE, state: 'failed', videoId: null })).toContain(
    'did not show',
  );
});
