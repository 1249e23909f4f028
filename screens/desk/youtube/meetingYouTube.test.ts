import { setImmediate as settled } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { MeetingOnYouTube, YouTubeSend } from '../../vorbels/meetings/youTube.ts';
import { createMeetingYouTube } from './meetingYouTube.ts';

const DONE: YouTubeSend = {
  state: 'done',
  privacy: 'unlisted',
  videoId: 'v1',
  chapters: 3,
  failure: null,
};

async function openTheSection(first: Partial<MeetingOnYouTube> = {}) {
  let now = 0;
  const timers = createHandTimers();
  const meeting: MeetingOnYouTube = {
    send: DONE,
    onYouTube: { videoId: 'v1', privacy: 'unlisted' },
    otherVersion: false,
    earlierShowing: 0,
    liveVideo: null,
    ...first,
  };
  const vorbels = {
    readYouTubeConnection: vi.fn(async () => ({ available: true, channel: null })),
    readMeetingOnYouTube: vi.fn(async () => ({ ...meeting })),
    sendToYouTube: vi.fn(async () => {}),
    setYouTubePrivacy: vi.fn(async () => {}),
  };
  const section = createMeetingYouTube({
    meetingId: 7,
    vorbels,
    checkSession: () => {},
    timers,
    monotonicNow: () => now,
  });
  async function pass(milliseconds: number): Promise<void> {
    now += milliseconds;
    timers.pass(milliseconds);
    await settled();
  }
  await pass(0);
  return { section, meeting, vorbels, pass };
}

test("the officer's choice of privacy outlives the reads while an earlier video shows", async () => {
  const { section, meeting, vorbels, pass } = await openTheSection({
    otherVersion: true,
    earlierShowing: 1,
  });
  expect(section.state().privacyChosen).toBe('unlisted');
  section.choosePrivacy('private');
  await pass(5000);
  expect(vorbels.readMeetingOnYouTube).toHaveBeenCalledTimes(2);
  section.change('send');
  await pass(0);
  expect(vorbels.sendToYouTube.mock.lastCall).toEqual([7, 'private']);
  // Somebody else has changed who can see the video.
  meeting.send = { ...DONE, privacy: 'public' };
  await pass(5000);
  expect(section.state().privacyChosen).toBe('public');
});

test('a failed read keeps a send under way in sight, and nothing else', async () => {
  const { section, meeting, vorbels, pass } = await openTheSection({
    send: { ...DONE, state: 'processing' },
  });
  vorbels.readMeetingOnYouTube.mockRejectedValueOnce(new VorbelsError(null, 'Not reached.'));
  await pass(5000);
  expect(section.state().found).toMatchObject({ value: { send: { state: 'processing' } } });
  meeting.send = DONE;
  await pass(5000);
  vorbels.readMeetingOnYouTube.mockRejectedValueOnce(new VorbelsError(null, 'Not reached.'));
  section.readAgain();
  await pass(0);
  expect(section.state().found).toEqual({ read: 'failed', message: 'Not reached.' });
});

test('an earlier video is overdue after two minutes, which begin once the broadcast has ended', async () => {
  const { section, meeting, pass } = await openTheSection({
    earlierShowing: 1,
    liveVideo: { privacy: 'public', ended: false },
  });
  const isOverdue = async (milliseconds: number) => {
    for (let passed = 0; passed < milliseconds; passed += 5000) await pass(5000);
    return section.state().found;
  };
  expect(await isOverdue(150_000)).toMatchObject({ value: { earlierOverdue: false } });
  meeting.liveVideo = { privacy: 'public', ended: true };
  expect(await isOverdue(120_000)).toMatchObject({ value: { earlierOverdue: false } });
  expect(await isOverdue(5000)).toMatchObject({ value: { earlierOverdue: true } });
});

test('a send whose answer was lost shows as under way, and a second press sends nothing', async () => {
  const { section, meeting, vorbels, pass } = await openTheSection({ send: null });
  vorbels.sendToYouTube.mockImplementation(async () => {
    meeting.send = { ...DONE, state: 'processing' };
    throw new VorbelsError(null, 'Not reached.');
  });
  vorbels.readMeetingOnYouTube
    .mockImplementationOnce(async () => ({ ...meeting }))
    .mockRejectedValueOnce(new VorbelsError(null, 'Not reached.'));
  section.change('send');
  await pass(0);
  expect(section.state().changes.outcome?.text).toBe('Not reached.');
  section.change('send');
  await pass(0);
  expect(section.state()).toMatchObject({
    found: { value: { send: { state: 'processing' } } },
    changes: { outcome: null },
  });
  expect(vorbels.sendToYouTube).toHaveBeenCalledTimes(1);
});

test('a meeting whose video never came is sent again', async () => {
  const { section, vorbels, pass } = await openTheSection({ send: { ...DONE, videoId: null } });
  section.change('send');
  await pass(0);
  expect(vorbels.sendToYouTube).toHaveBeenCalledTimes(1);
});

test("a colleague's change of who can see a video is shown before another one is made", async () => {
  const { section, meeting, vorbels, pass } = await openTheSection();
  section.choosePrivacy('public');
  meeting.send = { ...DONE, privacy: 'private' };
  section.change('privacy');
  await pass(0);
  expect(section.state().changes.outcome?.text).toContain('It is now Private on YouTube.');
  expect(section.state()).toMatchObject({
    found: { value: { send: { privacy: 'private' } } },
    privacyChosen: 'public',
  });
  expect(vorbels.setYouTubePrivacy).not.toHaveBeenCalled();
  section.change('privacy');
  await pass(0);
  expect(vorbels.setYouTubePrivacy.mock.lastCall).toEqual([7, 'public']);
});
