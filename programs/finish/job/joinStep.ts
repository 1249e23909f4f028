/** Makes sure that a recording has one joined file that plays to its end, with its SHA-256 noted. */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { MADE_BY_AN_IMPORT } from '../../recordings/recordingNotes.ts';
import { messageOf } from '../../shared/errors.ts';
import { TooLittleDiskSpace, NotWhole, PartGone } from '../joining/joinFailures.ts';
import {
  checkTheJoinedFile,
  JOINED_FILE_NAME,
  joinUnlessJoined,
  saysTheCheckRefused,
  saysWhatWasJoined,
} from '../joining/joinedRecording.ts';
import { theJoinedFileIs } from '../notes/sendingSteps.ts';
import { asItStands, type RecordingInHand } from '../recordings/recordingAsItStands.ts';
import { say, type RecordingLeft, type RunContext } from './runContext.ts';

export async function joinCheckAndKeepTheSha256(
  run: RunContext,
  recording: RecordingInHand,
): Promise<RecordingLeft | null> {
  const { id, folder, notes } = recording;
  const { parts } = run;
  const file = join(folder, JOINED_FILE_NAME);
  const { sending, joinedBytes } = await asItStands(recording);
  if (sending.sha256 !== null && joinedBytes === sending.bytes) return null;
  const isLeftAlone =
    parts.remembered.joinFailedSinceTheAppStarted(id) ||
    parts.wantingDiskSpace.waiting(id, parts.clock());
  if (isLeftAlone) return 'doneWith';

  // An import's one file has no parts to be joined from or checked against.
  if (notes.made !== MADE_BY_AN_IMPORT) {
    const left = await joinOrCheck(run, recording);
    if (left !== null) return left;
  }

  let sha256: string;
  let bytes: number;
  try {
    sha256 = await sha256Of(file);
    bytes = (await stat(file)).size;
  } catch (error) {
    const what = 'the SHA-256 of the joined file could not be taken';
    return notTriedAgainUntilTheAppIsStarted(run, id, saysOf(id, what, error));
  }
  await theJoinedFileIs(folder, sha256, bytes);
  say(run, recording, `the joined file plays to its end: ${bytes} bytes, SHA-256 ${sha256}`);
  parts.sendingChanged(false);
  return null;
}

export function saysTheDiskIsTooFull(id: string, tooLittle: TooLittleDiskSpace): string {
  return (
    `could not join ${id}: ${tooLittle.message}. It is tried again in an hour, and this is not ` +
    'counted as one of its three tries'
  );
}

async function joinOrCheck(
  run: RunContext,
  { id, folder, notes }: RecordingInHand,
): Promise<RecordingLeft | null> {
  const { parts } = run;
  try {
    const joined = await joinUnlessJoined(folder, notes, parts.joinParts, parts.joinTold(id));
    if (joined !== null) {
      parts.log(saysWhatWasJoined(id, joined));
      return null;
    }
  } catch (error) {
    if (error instanceof TooLittleDiskSpace) {
      parts.wantingDiskSpace.refused(id, parts.clock());
      parts.log(saysTheDiskIsTooFull(id, error));
      parts.sendingChanged(false);
      return 'doneWith';
    }
    const why =
      error instanceof NotWhole
        ? saysTheCheckRefused(id, error)
        : `could not join ${id}: ${messageOf(error)}`;
    return notTriedAgainUntilTheAppIsStarted(run, id, why);
  }

  // A file that was joined before is checked: the screens' own finish may have joined it, or a run
  // before a crash.
  try {
    await checkTheJoinedFile(folder, notes, parts.joinParts);
    return null;
  } catch (error) {
    return notTriedAgainUntilTheAppIsStarted(run, id, saysWhyItIsNotChecked(id, error));
  }
}

function saysWhyItIsNotChecked(id: string, error: unknown): string {
  if (error instanceof NotWhole) return saysTheCheckRefused(id, error);
  if (!(error instanceof PartGone)) {
    return saysOf(id, 'the joined file could not be checked', error);
  }
  // The file may be whole all the same, and then it is the only complete copy.
  const what = 'the joined file cannot be checked against its parts';
  return `${saysOf(id, what, error)}. It is left where it is, and is not sent`;
}

function saysOf(id: string, what: string, error: unknown): string {
  return `finishing ${id}: ${what}: ${messageOf(error)}`;
}

function notTriedAgainUntilTheAppIsStarted(
  { parts }: RunContext,
  id: string,
  why: string,
): RecordingLeft {
  parts.remembered.joinFailed(id);
  parts.log(why);
  parts.sendingChanged(false);
  return 'doneWith';
}

async function sha256Of(path: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}
