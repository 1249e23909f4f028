/** What becomes of a recording once its broadcast is over: seen to by the real finishing process. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { Recording } from '../../protocol/finishProtocol.ts';
import { startUploadService } from '../uploads/uploadService.ts';
import type { Vorbels } from '../vorbels/vorbels.ts';
import { forkTheFinishing } from './forkedFinishing.ts';

const TOKEN = 'practice-token';
const STILL_UNDER_WAY: readonly string[] = ['undecided', 'waiting', 'going'];
const FOLLOWED_AT_MOST_MILLISECONDS = 60_000;
const LOOKED_AT_EVERY_MILLISECONDS = 200;

/** Gives a sentence for the terminal. */
export async function finishedRecording(
  program: string,
  programArguments: readonly string[],
  runFolder: string,
  id: string,
  vorbels: Vorbels,
): Promise<string> {
  const uploadedFolder = join(runFolder, 'uploaded');
  mkdirSync(uploadedFolder, { recursive: true });
  const uploads = await startUploadService({ folder: uploadedFolder });
  const [council = ''] = id.split('-');
  vorbels.signedIn.set(TOKEN, { id: 1, council });
  const addresses = { vorbelsAddress: vorbels.address, uploadAddress: uploads.address };
  writeFileSync(join(runFolder, 'finishing-addresses.json'), JSON.stringify(addresses));

  const ready = Promise.withResolvers<void>();
  const finishing = forkTheFinishing(program, programArguments, {}, ({ kind }) => {
    if (kind === 'ready') ready.resolve();
  });
  finishing.child.once('exit', () => ready.reject(new Error('the finishing process has ended')));
  await ready.promise;
  finishing.setUp(vorbels.address, TOKEN);

  async function asItIsNow(): Promise<Recording | undefined> {
    const answer = await finishing.ask({ call: 'recordings' });
    return answer.ok ? answer.recordings?.find((recording) => recording.id === id) : undefined;
  }
  const deadline = performance.now() + FOLLOWED_AT_MOST_MILLISECONDS;
  let recording = await asItIsNow();
  while (STILL_UNDER_WAY.includes(recording?.sending ?? '') && performance.now() < deadline) {
    await setTimeout(LOOKED_AT_EVERY_MILLISECONDS);
    recording = await asItIsNow();
  }
  await finishing.close();
  await uploads.stop();
  return recording?.sending === 'sent'
    ? `It was joined, checked and sent, ${recording.sentBytes} bytes, to ${uploadedFolder}`
    : `It was not sent, and the finishing process calls it "${recording?.sending}"`;
}
