import { expect, test } from 'vitest';
import { TIMEOUT_MILLISECONDS } from '../shell/finish/vorbels/finishingVorbels.ts';
import { temporaryFolder } from '../testing/temporaryFolder.ts';
import { aStoppedRecording, startFinishing, startServers } from './finishUnderTest.ts';

test('a vorbels that hangs is left at its limit, and holds nothing else up', async () => {
  const runFolder = temporaryFolder();
  const servers = await startServers();
  servers.vorbels.script('GET /info/ctrl/:council', { delivery: 'silent' });
  const recordings = [1, 2].map((meetingId) => aStoppedRecording(runFolder, { meetingId }));
  const finishing = await startFinishing(runFolder, servers);
  const beganAt = performance.now();
  finishing.setUp();
  const [first] = recordings;
  const finish = { call: 'finish', recording: first?.id ?? '', because: 'stopPressed' } as const;
  expect(await finishing.ask(finish)).toEqual({ ok: true });
  await finishing.says(`joined ${first?.id}`);
  expect(performance.now() - beganAt).toBeLessThan(TIMEOUT_MILLISECONDS / 2);

  // The other is joined in the same run, though nobody knows whether vorbels has its stop.
  await finishing.says(`joined ${recordings[1]?.id}`, TIMEOUT_MILLISECONDS * 1.5);
  expect(performance.now() - beganAt).toBeGreaterThan(TIMEOUT_MILLISECONDS - 100);
  expect(servers.vorbels.asked).toHaveLength(1);
  expect(servers.uploads.requests).toEqual([]);
}, 60_000);
