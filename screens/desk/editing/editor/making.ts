/** Plans new versions of the recording, previews them, and has vorbels make them. */
import { dayInLondon } from '../../../words/days.ts';
import { failureText } from '../../changes/failureText.ts';
import { checkTheSplit, readTheSplitPoint, type SplitWanted } from '../model/checkTheSplit.ts';
import { SHORTEST_MILLISECONDS, type Refusal } from '../model/cutRules.ts';
import { markAt, millisecondsOf, timeShown, type Mark } from '../../../recording/editingTimes.ts';
import { keptPiecesBetween } from '../../../recording/keptPieces.ts';
import {
  MESSAGE_NO_RECORDING_TO_PLAY,
  movedNote,
  planTheVersion,
  whereTheSentencePlays,
  type Moved,
  type VersionPlan,
  type VersionWanted,
} from '../model/planTheVersion.ts';
import { findTheKeyFrames } from '../../../recording/service/jobs.ts';
import { carriedOver, hasUnsavedChanges, isACutTyped, takeWhatMoved } from './changesMade.ts';
import {
  inWholeMilliseconds,
  recordingOrRefuse,
  refuse,
  refuseEditingWhileOnAir,
  type Editor,
} from './editor.ts';
import { recordingIn, versionChanged } from './editorState.ts';
import { readyTheSentence, startThePreview } from './previewing.ts';
import { meetingsForTheSecondPart, type SplitToMake } from './splitting.ts';
import { askForAVersion } from './versions.ts';

const MESSAGE_CUT_NOT_ADDED =
  'The piece in From and To is not added yet. Press Add to cut it out, or empty both.';

const SPLIT_PREVIEW_EITHER_SIDE_MILLISECONDS = 5000;

export function previewTheChanges(editor: Editor): void {
  readyTheSentence(editor);
  editor.versionsRunner.run('preview', async () => {
    const { pieces, sentenceAfter, ranges } = (await planIt(editor)).plan;
    const returnToMs = ranges[0]?.from ?? 0;
    startThePreview(editor, { pieces, sentenceAfter, returnToMs, ofSplit: false });
  });
}

export function saveTheNewVersion(editor: Editor): void {
  const { service } = editor.parts;
  editor.versionsRunner.run('save', async () => {
    await refuseEditingWhileOnAir(editor);
    // Whoever has typed it takes it for cut out once the new version is in use.
    if (isACutTyped(editor.state().changes)) refuse(MESSAGE_CUT_NOT_ADDED);
    const { startsAt } = editor.state().changes;
    const { plan, moved, assetId } = await planIt(editor);
    const { ranges, pauses } = plan;
    const [only, ...others] = ranges;
    const { changes } = editor.state();
    const version = versionChanged(editor.state());
    const isAnswered = await askForAVersion(
      editor,
      only !== undefined && others.length === 0
        ? service.trimTheRecording(assetId, only)
        : service.keepThePieces(assetId, ranges, pauses),
      ({ current }) => !hasUnsavedChanges(carriedOver(changes, version, current.kept), null),
      whatStillPlays(startsAt, plan, moved),
    );
    editor.set({ changesAreSaved: isAnswered && editor.state().changes === changes });
  });
}

/** Checks the split's point and keeps it for the question that is then asked. */
export function checkTheSplitPoint(editor: Editor): void {
  editor.versionsRunner.run('split check', async () => {
    const checked = await checkTheSplitNow(editor);
    setTheSplit(editor, { checked });
  });
}

export function previewTheSplit(editor: Editor): void {
  readyTheSentence(editor);
  editor.versionsRunner.run('split preview', async () => {
    const { atMs, endMs } = await checkTheSplitNow(editor);
    const { kept, sentencePauses } = recordingOrRefuse(editor).current;
    const pieces = keptPiecesBetween(
      Math.max(0, atMs - SPLIT_PREVIEW_EITHER_SIDE_MILLISECONDS),
      Math.min(endMs, atMs + SPLIT_PREVIEW_EITHER_SIDE_MILLISECONDS),
      kept,
    );
    const sentenceAfter = whereTheSentencePlays(pieces, sentencePauses);
    startThePreview(editor, { pieces, sentenceAfter, returnToMs: atMs, ofSplit: true });
  });
}

export function splitTheMeeting(editor: Editor): void {
  editor.versionsRunner.run('split', async () => {
    await refuseEditingWhileOnAir(editor);
    const { current } = recordingOrRefuse(editor);
    const { checked, secondMeeting } = editor.state().split;
    if (checked === null) refuse(MESSAGE_NO_RECORDING_TO_PLAY);
    // If the officer has added cuts since the point was checked, they would be lost without a word.
    orRefuse(readTheSplitPoint(splitWanted(editor)));
    const to =
      secondMeeting === null ? { newMeeting: true as const } : { eventId: secondMeeting.id };
    const split = { ...checked, to };
    await askForAVersion(
      editor,
      editor.parts.service.splitTheRecording(current.assetId, split),
      ({ current: inUse, versions }) =>
        versions.some(({ assetId, split: isSplit }) => isSplit && assetId === inUse.assetId),
    );
    setTheSplit(editor, { checked: null });
    editor.set({ dialog: null });
  });
}

export async function readTheMeetingsOffered(editor: Editor): Promise<void> {
  const { lifetime, parts } = editor;
  const { read } = editor.state().split.meetings;
  if (read === 'reading' || read === 'read') return;
  const reading = { read: 'reading' } as const;
  setTheSplit(editor, { meetings: reading });
  let meetings: SplitToMake['meetings'];
  try {
    const all = await parts.vorbels.readAllMeetings();
    const today = dayInLondon(parts.now());
    meetings = { read: 'read', meetings: meetingsForTheSecondPart(all, parts.meeting, today) };
  } catch (failure) {
    if (lifetime.isOver()) return;
    failureText(failure, parts.checkSession);
    meetings = { read: 'failed' };
  }
  // If another version came into use meanwhile, the split was reset, and this list is not for it.
  if (editor.state().split.meetings === reading) setTheSplit(editor, { meetings });
}

export function setTheSplit(editor: Editor, change: Partial<SplitToMake>): void {
  editor.set({ split: { ...editor.state().split, ...change } });
}

/** `assetId` is the version on which the plan is based. */
async function planIt(
  editor: Editor,
): Promise<{ plan: VersionPlan; moved: Moved; assetId: number }> {
  editor.set({ changes: { ...editor.state().changes, cutMessage: null } });
  // Finding the key frames can take minutes. So what is wrong without them is refused first.
  orRefuse(planTheVersion(versionWanted(editor), null));
  const keyFrames = await keyFramesOf(editor);
  const { plan, moved } = orRefuse(planTheVersion(versionWanted(editor), keyFrames));
  editor.set({ changes: takeWhatMoved(editor.state().changes, moved) });
  return { plan, moved, assetId: recordingOrRefuse(editor).current.assetId };
}

/**
 * Says where the new version plays a second or more of what was to be cut out. The notes beside the
 * cuts go once it is in use, and what is left may be the very words that nobody was to hear.
 */
function whatStillPlays(
  startsAt: Mark,
  { ranges }: VersionPlan,
  { marks, cuts }: Moved,
): string | null {
  const begins = cuts.map(({ cut, to }) => ({ from: to, asked: cut.to }));
  if (marks) begins.unshift({ from: marks.startMs, asked: millisecondsOf(startsAt) ?? 0 });
  const places = begins
    .filter(({ from, asked }) => asked - from >= SHORTEST_MILLISECONDS)
    .map(({ from }) => {
      const before = ranges.filter(({ to }) => to <= from);
      return timeShown(before.reduce((sum, range) => sum + range.to - range.from, 0));
    });
  if (places.length === 0) return null;
  return `The picture cannot be cut everywhere, so some of what you cut out still plays, from ${places.join(', ')}.`;
}

async function checkTheSplitNow(editor: Editor): Promise<{ atMs: number; endMs: number }> {
  orRefuse(readTheSplitPoint(splitWanted(editor)));
  const keyFrames = await keyFramesOf(editor);
  const { atMs, endMs, moved } = orRefuse(checkTheSplit(splitWanted(editor), keyFrames));
  if (moved) setTheSplit(editor, { splitAt: markAt(atMs), movedNote: movedNote(atMs) });
  return { atMs, endMs };
}

function orRefuse<Value extends object>(value: Value | Refusal): Value {
  return 'refusal' in value ? refuse(value.refusal) : value;
}

/**
 * The places where the picture can be cut. Null for a recording without a picture, which can be cut
 * anywhere.
 */
async function keyFramesOf(editor: Editor): Promise<readonly number[] | null> {
  const { lifetime, memory, parts } = editor;
  if (editor.state().played.hasPicture !== true) return null;
  if (memory.keyFrames !== null) return memory.keyFrames;
  editor.set({ isFindingKeyFrames: true });
  try {
    const found = await findTheKeyFrames(parts.service, lifetime.wait);
    memory.keyFrames = inWholeMilliseconds(found);
    return memory.keyFrames;
  } finally {
    editor.set({ isFindingKeyFrames: false });
  }
}

function versionWanted(editor: Editor): VersionWanted {
  const { changes, versionLengthMs } = editor.state();
  return {
    version: recordingIn(editor.state())?.current ?? null,
    startsAt: changes.startsAt,
    endsAt: changes.endsAt,
    playerLength: versionLengthMs,
    cuts: changes.cuts,
    pauses: changes.pausesTicked,
  };
}

function splitWanted(editor: Editor): SplitWanted {
  return { ...versionWanted(editor), splitAt: editor.state().split.splitAt };
}
