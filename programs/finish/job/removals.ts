/**
 * What goes from the computer: recordings whose time has come, what earlier removals left, and what
 * imports cut short left. A removal that fails never fails the run: it is tried again at the next.
 */
import { readdir, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { unconfirmedPartsAtTheEnd } from '../../recordings/noteOperations.ts';
import {
  MADE_BY_A_BROADCAST,
  NO_MEETING,
  NOTES_FILE_NAME,
} from '../../recordings/recordingNotes.ts';
import { everyRecordingIn, recordingsFolder } from '../../recordings/recordingsFolder.ts';
import {
  lastSoundAt,
  recordedAt,
  whenThePartsWereWritten,
} from '../../recordings/recordingTimes.ts';
import { messageOf } from '../../shared/errors.ts';
import { BEING_WRITTEN } from '../../shared/files/writeWhole.ts';
import { JOINED_FILE_NAME } from '../joining/joinedRecording.ts';
import { isHeld, isNotNeeded, isSent, isSetAside } from '../notes/sendingNotes.ts';
import { whatItIsOf } from '../notes/whatItIsOf.ts';
import { BEING_IMPORTED_FILE_NAME } from '../recordings/imports.ts';
import { BEING_REMOVED, finishTheRemovalsLeft, removeRecording } from '../recordings/removal.ts';
import {
  asItStands,
  findRecording,
  type RecordingAsItStands,
} from '../recordings/recordingAsItStands.ts';
import { mayBeRemoved, type RemovalFacts } from '../rules/removalRule.ts';
import { say, sayOnce, theCaptureHolds, type RunContext } from './runContext.ts';

const AN_IMPORTS_NAME = /^[a-z0-9]{1,32}-0-\d{8}T\d{6}Z$/;
/** All that an import's folder can hold before its notes are in place and make it a recording. */
const AN_IMPORTS_FILES = [
  BEING_IMPORTED_FILE_NAME,
  JOINED_FILE_NAME,
  NOTES_FILE_NAME + BEING_WRITTEN,
];
const AN_IMPORT_CUT_SHORT_IS_REMOVED_AFTER_MILLISECONDS = 3_600_000;

const NOT_A_FOLDER_OF_FILES = 'it is not a folder of plain files directly in the recordings folder';

export async function removeIfItsTimeHasCome(run: RunContext, folder: string): Promise<void> {
  const { runFolder, sendingChanged } = run.parts;
  const found = await findRecording(folder);
  if (found === null) return;
  const { id } = found;
  try {
    if (!mayBeRemoved(await removalFactsOf(run, await asItStands(found)))) return;
  } catch (error) {
    say(run, { id }, `whether it may be removed could not be read: ${messageOf(error)}`);
    return;
  }

  const removal = await removeRecording(recordingsFolder(runFolder), folder);
  switch (removal.done) {
    case 'removed':
      say(run, { id }, 'removed from the computer, thirty days after its meeting');
      sendingChanged(false);
      return;
    case 'partLeft':
      say(
        run,
        { id },
        `could not be removed from the computer whole (${removal.because}): what is left of it is in ` +
          `${id}${BEING_REMOVED}, which is no recording, and is removed at a later run`,
      );
      sendingChanged(false);
      return;
    case 'nothingRemoved':
      sayOnce(
        run,
        { id },
        'not removed',
        `could not be removed from the computer (${removal.because}): nothing of it was removed, and ` +
          'it is tried again at each run',
      );
      return;
    case 'refused':
      say(run, { id }, `could not be removed from the computer: ${NOT_A_FOLDER_OF_FILES}`);
  }
}

async function removalFactsOf(
  { parts }: RunContext,
  { id, folder, notes, isOver, sending, joinFailedForGood }: RecordingAsItStands,
): Promise<RemovalFacts> {
  const written = await whenThePartsWereWritten(folder, notes);
  return {
    over: isOver,
    joinFailedForGood,
    sent: isSent(sending),
    notNeeded: isNotNeeded(sending),
    held: isHeld(sending),
    setAside: isSetAside(sending),
    partsLeftOut: unconfirmedPartsAtTheEnd(notes),
    fromBeforeTheFinishingJob: notes.fromBeforeTheFinishingJob,
    noMeeting:
      notes.made !== MADE_BY_A_BROADCAST && whatItIsOf(notes, sending).meetingId === NO_MEETING,
    lastSoundAtClock: lastSoundAt(notes, written),
    sentAtClock: sending.sentAtClock,
    recordedAtClock: recordedAt(id, notes, written),
    nowClock: parts.clock(),
  };
}

export async function finishWhatRemovalsLeft(run: RunContext): Promise<void> {
  const left = await finishTheRemovalsLeft(recordingsFolder(run.parts.runFolder));
  for (const { id, removal } of left) {
    if (removal.done === 'removed') {
      say(run, { id }, 'what was left of its removal is removed from the computer');
    } else {
      sayOnce(
        run,
        { id },
        'removal left',
        removal.done === 'refused'
          ? `${id}${BEING_REMOVED} is left as it is: ${NOT_A_FOLDER_OF_FILES}`
          : `what is left of its removal could not be removed yet (${removal.because}): it is tried ` +
              'again at each run',
      );
    }
  }
}

export async function removeImportsCutShort(run: RunContext): Promise<void> {
  const { runFolder, clock, importsInProgress, sendingChanged } = run.parts;
  for (const folder of await everyRecordingIn(recordingsFolder(runFolder))) {
    const id = basename(folder);
    if (importsInProgress().has(id) || !AN_IMPORTS_NAME.test(id)) continue;
    const left = await whatAnImportCutShortLeft(folder, clock());
    // The room recorded without a meeting is in a folder of the same form.
    if (left === null || (await theCaptureHolds(run, id))) continue;
    try {
      await rm(folder, { recursive: true });
      const what = left.length === 0 ? 'nothing' : left.join(' and ');
      say(run, { id }, `an import cut short left ${what} with no notes: removed`);
      sendingChanged(false);
    } catch (error) {
      const why = `an import cut short could not be removed: ${messageOf(error)}`;
      sayOnce(run, { id }, 'import cut short not removed', why);
    }
  }
}

/**
 * Gives the names of the files that an import left. Null for a folder that is anything else, or was
 * written to lately.
 */
async function whatAnImportCutShortLeft(
  folder: string,
  nowClock: number,
): Promise<string[] | null> {
  try {
    const names = (await readdir(folder)).sort();
    if (!names.every((name) => AN_IMPORTS_FILES.includes(name))) return null;
    const looks = [folder, ...names.map((name) => join(folder, name))].map((path) => stat(path));
    const lastWritten = Math.max(...(await Promise.all(looks)).map(({ mtimeMs }) => mtimeMs));
    const isLongAgo = nowClock - lastWritten >= AN_IMPORT_CUT_SHORT_IS_REMOVED_AFTER_MILLISECONDS;
    return isLongAgo ? names : null;
  } catch {
    return null;
  }
}
