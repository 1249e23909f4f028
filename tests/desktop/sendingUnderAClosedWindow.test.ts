import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { COUNCIL, MEETING_DUE_NOW } from '../../practice/council/example.ts';
import { signIn } from '../../testing/application/officer.ts';
import { startOndravalInACouncil } from '../../testing/application/ondravalInACouncil.ts';
import { writeARecording } from '../../testing/recordingOnDisk.ts';
import { until } from '../../testing/until.ts';

test('on Windows a closed window keeps the application open for a send until its process dies, and the next start carries on', async () => {
  const ondraval = await startOndravalInACouncil({ system: 'win32' });
  onTestFinished(ondraval.end);
  const { uploads } = ondraval.council;
  uploads.doNext('send', 'stall');
  writeARecording(join(ondraval.dataFolder, 'capture'), Date.now() - 60_000, {
    council: COUNCIL,
    meetingId: MEETING_DUE_NOW,
    // Without evidence that the meeting went well, its recording is sent.
    evidence: null,
  });
  await signIn(await ondraval.page());
  await until('the send', () => uploads.requests.some(({ kind }) => kind === 'send'));
  ondraval.act({ do: 'closeTheWindow' });
  await ondraval.shows('the window hidden', ({ window }) => window?.isVisible === false);

  const { processId } =
    ondraval.seen().processes.find(({ name }) => name === 'Ondraval finishing') ?? {};
  process.kill(processId ?? NaN, 'SIGKILL');
  expect(await ondraval.ended).toBe(0);
  await ondraval.startAgain();
  const sends = () => uploads.requests.filter(({ kind }) => kind === 'send');
  await until('the rest', () => sends().at(-1)?.status === 204);
  expect(sends()).toHaveLength(2);
});
