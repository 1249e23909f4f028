/*
 * Keeps vorbels silent and checks that a recording can be joined all the same. The run that
 * follows setUp gets stuck on its question, and the finish call made meanwhile is answered and
 * carried out beside it.
 */
import { expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';
import {
  A_BUSY_COMPUTER_TAKES_AT_MOST,
  aStoppedRecording,
  startFinishing,
  startServers,
} from './finishUnderTest.ts';

vi.setConfig({ testTimeout: 2 * A_BUSY_COMPUTER_TAKES_AT_MOST });

test('a vorbels that hangs holds up no join that the screens wait for', async () => {
  const runFolder = temporaryFolder();
  const servers = await startServers();
  const { vorbels, uploads } = servers;
  vorbels.script('GET /info/ctrl/:council', { delivery: 'silent' });
  const { id } = aStoppedRecording(runFolder);
  const finishing = await startFinishing(runFolder, servers);
  finishing.setUp();
  // Waits until the run is stuck, or the call below might come before the question and show
  // nothing.
  await until('the question', () => vorbels.asked.length === 1, A_BUSY_COMPUTER_TAKES_AT_MOST);
  const finish = { call: 'finish', recording: id, because: 'stopPressed' } as const;
  expect(await finishing.ask(finish)).toEqual({ ok: true });
  await finishing.says(`joined ${id}`);
  // The run still waits for the answer to its first question.
  expect(finishing.lines.filter((line) => line.includes('vorbels did not say'))).toEqual([]);
  // Still one question and no upload: the join needed neither server.
  expect([vorbels.asked.length, uploads.requests]).toEqual([1, []]);
});
