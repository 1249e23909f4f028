import { expect, test } from 'vitest';
import { COUNCIL, FORUM } from '../../../practice/council/example.ts';
import { SESSION, startScreensVorbels } from '../../../testing/servers/screensVorbels.ts';
import { checkTheMeetingMayBeDeleted, refuseChangesWhileOnAir } from './meetingPermissions.ts';

const check = () => checkTheMeetingMayBeDeleted(SESSION, FORUM);
const refuse = () => refuseChangesWhileOnAir(SESSION, FORUM);

test('a meeting can be deleted only if vorbels now says that nothing would be lost with it', async () => {
  const vorbels = await startScreensVorbels();
  const council = vorbels.council(COUNCIL);
  const forum = council.meetings.get(FORUM);
  await expect(check()).rejects.toThrow('This meeting is asked to be transcribed');
  if (forum) forum.transcription = false;
  await check();
  council.recordings.set(FORUM, { path: 'forum.mp4', recordedAtMs: 0 });
  await expect(check()).rejects.toThrow('This meeting now has a recording');
  council.meetings.delete(FORUM);
  await expect(check()).rejects.toThrow('Ondraval no longer lists this meeting');
  council.lastBroadcastEventId = FORUM;
  await expect(check()).rejects.toThrow('This meeting is the one prepared');
});

test('nothing is changed on air, nor while nobody can say whether it is', async () => {
  const vorbels = await startScreensVorbels();
  await refuse();
  Object.assign(vorbels.council(COUNCIL), { action: 'paused', eventId: FORUM });
  await expect(refuse()).rejects.toThrow('This meeting is on air.');
  vorbels.script('GET /info/ctrl/:council', { answer: { status: 503 } });
  await expect(refuse()).rejects.toThrow('Ondraval is having trouble just now.');
});
