/** A real finishing process, told what the desktop tells it, with all that it says kept. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { forkTheFinishing } from '../../testing/processes/forkedFinishing.ts';
import { startUploadService } from '../../practice/uploads/uploadService.ts';
import { startVorbels } from '../../practice/vorbels/vorbels.ts';
import { addPart } from '../../programs/recordings/noteOperations.ts';
import { realNotesClocks } from '../../programs/recordings/notesClocks.ts';
import {
  NOTES_FILE_NAME,
  notesToJson,
  partName,
  type NotesOfARecording,
} from '../../programs/recordings/recordingNotes.ts';
import { recordingFolder, recordingId } from '../../programs/recordings/recordingsFolder.ts';
import type { MessageFromTheFinishing } from '../../protocol/finishMessages.ts';
import type { Recording } from '../../protocol/finishProtocol.ts';
import { writeFinishingAddresses } from '../../programs/shared/servers/finishingAddresses.ts';
import { ADTS_HEADER_BYTES, adtsHeaderFor } from '../../programs/shared/sound/adts.ts';
import { newNotes } from '../../testing/newNotes.ts';
import { temporaryFolder } from '../../testing/temporaryFolder.ts';
import { until } from '../../testing/until.ts';

const PROJECT = join(import.meta.dirname, '..', '..');
export const FINISH = join(PROJECT, 'programs', 'finish', 'process', 'main.ts');

/** Nothing takes this long unless it never comes. */
export const A_BUSY_COMPUTER_TAKES_AT_MOST = 60_000;

/** The token is spelt differently in an address. */
export const TOKEN = 'a+b/c=d%e&f~g';
export const PERSON = { id: 3, council: 'abc' };

/** An encoded frame of silence. What follows it in a longer frame means nothing. */
const SILENCE = [0x01, 0x18, 0x20, 0x07];
/** Each part's sound lasts for 21 seconds, and 30 lie between their beginnings. */
const FRAMES_IN_A_PART = 1000;
const PARTS_BEGAN_AT = [0, 30_000];

/** vorbels and ve-zevoda, with someone of the recordings' council signed in. */
export async function startServers() {
  const vorbels = await startVorbels();
  onTestFinished(() => vorbels.close());
  vorbels.signedIn.set(TOKEN, PERSON);
  const uploads = await startUploadService({
    folder: temporaryFolder(),
    personOf: (token) => vorbels.signedIn.get(token)?.id ?? null,
  });
  onTestFinished(() => uploads.stop());
  return { vorbels, uploads };
}

export type Servers = Awaited<ReturnType<typeof startServers>>;

/**
 * Writes the recording of a meeting that was lost for a while and then stopped: it is needed,
 * whatever Wowza has.
 */
export function aStoppedRecording(
  runFolder: string,
  {
    frameBytes = SILENCE.length,
    ...fields
  }: Partial<NotesOfARecording> & { frameBytes?: number } = {},
) {
  const notes: NotesOfARecording = { ...newNotes(), ...fields };
  const id = recordingId(notes.council, notes.meetingId, Date.now());
  const folder = recordingFolder(runFolder, id);
  mkdirSync(folder, { recursive: true });
  const frame = Buffer.concat([adtsHeaderFor(frameBytes), Buffer.alloc(frameBytes)]);
  frame.set(SILENCE, ADTS_HEADER_BYTES);
  for (const [index, beganAt] of PARTS_BEGAN_AT.entries()) {
    const file = partName(index + 1);
    addPart(notes, file, { ...realNotesClocks('a'), processMilliseconds: () => beganAt }, true);
    writeFileSync(join(folder, file), Buffer.alloc(FRAMES_IN_A_PART * frame.length, frame));
  }
  Object.assign(notes, { state: 'stopped', stopPressedAtClock: Date.now() });
  writeFileSync(join(folder, NOTES_FILE_NAME), notesToJson(notes));
  return { id, folder };
}

export type FinishingUnderTest = Awaited<ReturnType<typeof startFinishing>>;

/** Starts a finishing process that is ready for calls, and not set up. */
export async function startFinishing(runFolder: string, { vorbels, uploads }: Servers) {
  await writeFinishingAddresses(runFolder, {
    vorbelsAddress: vorbels.address,
    uploadAddress: uploads.address,
  });
  const messages: MessageFromTheFinishing[] = [];
  const lines: string[] = [];
  const finishing = forkTheFinishing(
    FINISH,
    [`--run-folder=${runFolder}`, `--resources-folder=${PROJECT}`],
    {},
    (message) => {
      messages.push(message);
      if (message.kind === 'log') lines.push(message.line);
    },
    { silent: true },
  );
  const { stdout, stderr } = finishing.child;
  let output = '';
  for (const stream of [stdout, stderr]) stream?.on('data', (text) => (output += String(text)));
  onTestFinished(() => void finishing.child.kill('SIGKILL'));

  const underTest = {
    ...finishing,
    messages,
    lines,
    output: () => output,
    setUp: () => finishing.setUp(vorbels.address, TOKEN),
    /** Waits until a line of the log has this text. */
    says: (what: string): Promise<void> =>
      until(what, () => lines.some((line) => line.includes(what)), A_BUSY_COMPUTER_TAKES_AT_MOST),
    async recordings(): Promise<Recording[]> {
      const answer = await finishing.ask({ call: 'recordings' });
      if (!answer.ok) throw new Error(answer.message);
      return answer.recordings ?? [];
    },
  };
  await until(
    'ready',
    () => messages.some(({ kind }) => kind === 'ready'),
    A_BUSY_COMPUTER_TAKES_AT_MOST,
  );
  return underTest;
}
