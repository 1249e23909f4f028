/** Reads which version of the recording is in use, and follows the one that vorbels is making. */
import { isolated } from '../../../words/names.ts';
import { messageOf, VorbelsError } from '../../../vorbels/client/vorbelsError.ts';
import { orWasItDone } from '../../../kit/state/changedByMany.ts';
import { failureText } from '../../changes/failureText.ts';
import { versionName } from '../model/versionWords.ts';
import { RECORDING_HAS_CHANGED_TEXT } from '../../../recording/service/editingService.ts';
import { followTheEdit } from '../../../recording/service/jobs.ts';
import type {
  AvailableRecording,
  EditRecord,
  RecordingVersion,
  VersionsRecord,
} from '../../../recording/service/records.ts';
import { carriedOver, fillInTheEnd, NO_CHANGES } from './changesMade.ts';
import {
  inWholeMilliseconds,
  recordingOrRefuse,
  refuseEditingWhileOnAir,
  type Editor,
} from './editor.ts';
import { recordingIn, versionChanged, type RecordingEditorState } from './editorState.ts';
import { forgetThePreview, stopThePreview } from './previewing.ts';
import { NO_SPLIT } from './splitting.ts';

type Outcome = NonNullable<RecordingEditorState['outcome']>;

const NOT_FOUND = 404;

const NEW_VERSION_IN_USE: Outcome = { text: 'The new version is in use.', failed: false };

const MESSAGE_NOT_MADE = 'The new version could not be made. Try again.';
const MESSAGE_NO_LONGER_WATCHED =
  'This page could not keep watching the new version. It may still be made: open this page again to see.';

export async function readTheVersionsAgain(editor: Editor): Promise<void> {
  const { lifetime, memory, parts } = editor;
  memory.versionsReads += 1;
  const thisRead = memory.versionsReads;
  const isOvertaken = () => lifetime.isOver() || thisRead !== memory.versionsReads;
  if (editor.state().versions.read === 'failed') editor.set({ versions: { read: 'reading' } });
  try {
    const versions = await parts.service.readTheVersions();
    if (!isOvertaken()) takeTheVersions(editor, versions);
  } catch (failure) {
    if (isOvertaken()) return;
    const message = failureText(failure, parts.checkSession);
    if (editor.state().versions.read === 'read') {
      editor.set({ readAgainProblem: `The versions could not be read again. ${message}` });
    } else {
      editor.set({ versions: { read: 'failed', message } });
    }
  }
}

/**
 * Asks vorbels for a new version and follows its making. When the answer is lost, a newer version
 * may be this one or a colleague's, and `isItMade` tells them apart. `note` is said with the news
 * that it is in use. Gives whether vorbels answered.
 */
export async function askForAVersion(
  editor: Editor,
  asked: Promise<EditRecord>,
  isItMade: (inUse: AvailableRecording) => boolean,
  note: string | null = null,
): Promise<boolean> {
  const before = recordingIn(editor.state())?.current.assetId;
  const isMadeAlready = () => {
    const recording = recordingIn(editor.state());
    return recording !== null && recording.current.assetId !== before && isItMade(recording);
  };
  const edit = await askedOfTheVersions(
    editor,
    asked,
    () => editor.state().isMaking || isMadeAlready(),
  );
  editor.set({ successNote: null, outcome: isMadeAlready() ? NEW_VERSION_IN_USE : null });
  if (edit !== null) void watchTheEdit(editor, edit.id, note);
  return edit !== null;
}

/**
 * Gives vorbels's answer to a change of the versions. Null when the answer was lost, but the
 * versions show that the change was made.
 */
async function askedOfTheVersions<Answer>(
  editor: Editor,
  change: Promise<Answer>,
  isDone: () => boolean,
): Promise<Answer | null> {
  try {
    return await orWasItDone(change, async () => {
      await readTheVersionsAgain(editor);
      return isDone();
    });
  } catch (failure) {
    if (messageOf(failure) === RECORDING_HAS_CHANGED_TEXT) void readTheVersionsAgain(editor);
    throw failure;
  }
}

async function watchTheEdit(
  editor: Editor,
  editId: number,
  note: string | null = null,
): Promise<void> {
  const { lifetime, memory, parts } = editor;
  if (memory.editWatched === editId || lifetime.isOver()) return;
  memory.editWatched = editId;
  editor.set({ isMaking: true });
  const isOver = () => lifetime.isOver() || memory.editWatched !== editId;
  const end = (outcome: Outcome, isSaved: boolean) => {
    memory.editWatched = null;
    editor.set({ isMaking: false, outcome, ...(!isSaved && { changesAreSaved: false }) });
  };

  let edit: EditRecord;
  try {
    const read = async () => parts.service.readTheEdit(editId);
    edit = await followTheEdit(read, lifetime.wait, parts.checkSession);
  } catch (failure) {
    if (isOver()) return;
    const isGone = failure instanceof VorbelsError && failure.status === NOT_FOUND;
    end({ text: isGone ? failure.message : MESSAGE_NO_LONGER_WATCHED, failed: true }, false);
    if (isGone) void readTheVersionsAgain(editor);
    return;
  }
  const outcome = await outcomeOf(editor, edit);
  const text = note && !outcome.failed ? `${outcome.text} ${note}` : outcome.text;
  if (isOver()) return;
  const isDone = edit.state === 'done';
  if (isDone) editor.set({ successNote: null });
  end({ ...outcome, text }, isDone);
  void readTheVersionsAgain(editor);
}

export function putTheVersionBack(editor: Editor, version: RecordingVersion, place: number): void {
  const { parts } = editor;
  const putBack = async () => {
    await refuseEditingWhileOnAir(editor);
    const { current } = recordingOrRefuse(editor);
    const { assetId } = version;
    const asked = parts.service.putAVersionBack(assetId, current.assetId);
    const isInUse = () => recordingIn(editor.state())?.current.assetId === assetId;
    await askedOfTheVersions(editor, asked, isInUse);
  };
  editor.versionsRunner.run(putBackChange(version), putBack, () => {
    stopThePreview(editor, null);
    const name = place === 0 ? 'The original' : versionName(place);
    editor.set({
      successNote: `${name} is back in use.`,
      dialog: null,
      outcome: null,
      changes: { ...editor.state().changes, marksNote: null },
    });
    void readTheVersionsAgain(editor);
  });
}

export function putBackChange({ assetId }: RecordingVersion): string {
  return `restore ${assetId}`;
}

function takeTheVersions(editor: Editor, versions: VersionsRecord): void {
  const { memory, parts, playing } = editor;
  const { outcome } = editor.state();
  const before = recordingIn(editor.state());
  if (versions.available) {
    const { keyframes } = versions.original;
    if (keyframes.state === 'done') memory.keyFrames = inWholeMilliseconds(keyframes.keyframesMs);
    const { busy } = versions;
    const isAnEdit = busy !== null && busy.kind !== 'keyframes';
    if (isAnEdit && (busy.state === 'waiting' || busy.state === 'running')) {
      void watchTheEdit(editor, busy.editId);
    }
  }
  const isAnother = !versions.available || versions.current.assetId !== before?.current.assetId;
  if (isAnother) forgetThePreview(editor);
  const { changes, changesAreSaved, isMaking } = editor.state();
  editor.set({
    versions: { read: 'read', versions },
    readAgainProblem: null,
    changesAreSaved: changesAreSaved && isMaking && !isAnother,
    ...(isAnother && {
      changes: versions.available
        ? carriedOver(changes, versionChanged(editor.state()), versions.current.kept)
        : NO_CHANGES,
      split: NO_SPLIT,
      versionLengthMs: null,
    }),
    // The old message said to look later for another version, and here that version is.
    ...(isAnother && outcome?.text === MESSAGE_NO_LONGER_WATCHED && { outcome: null }),
  });
  if (!isAnother) return;
  // The page is told whoever made the version or put it back.
  if (before !== null) parts.recordingChanged();
  playing.forget();
  playing.playVersion(versions.available ? versions.current : null);
  // A preview may have loaded the original already, and then the player reports nothing more about
  // it.
  if (versions.available && playing.isHeadRead()) takeTheHead(editor, versions.current.assetId);
}

/** Takes in the recording's length once the player has read the beginning of the file. */
export function takeTheHead({ playing, set, state }: Editor, assetId: number): void {
  playing.headRead(assetId);
  const { played, changes } = state();
  const { isTheOriginalForAPreview, lengthSeconds, recording } = played;
  if (recording?.assetId !== assetId || isTheOriginalForAPreview || lengthSeconds === null) return;
  const versionLengthMs = Math.round(lengthSeconds * 1000);
  set({ versionLengthMs, changes: fillInTheEnd(changes, versionLengthMs) });
}

async function outcomeOf(editor: Editor, edit: EditRecord): Promise<Outcome> {
  const { failure, secondEventId, state } = edit;
  if (state !== 'done') return { text: failure ?? MESSAGE_NOT_MADE, failed: true };
  if (failure !== null) return { text: failure, failed: true };
  if (secondEventId === null) return NEW_VERSION_IN_USE;
  const title = await readTheSecondMeetingTitle(editor, secondEventId);
  const where = title === null ? 'a meeting of its own' : isolated(title);
  return {
    text: `The recording is split. This meeting keeps the first part. The second part is in ${where}.`,
    failed: false,
  };
}

/** Null when the meeting isn't listed, or the list can't be read. */
async function readTheSecondMeetingTitle(editor: Editor, id: number): Promise<string | null> {
  const { vorbels } = editor.parts;
  try {
    const meetings = await vorbels.readAllMeetings();
    return meetings.find((meeting) => meeting.id === id)?.title ?? null;
  } catch {
    return null;
  }
}
