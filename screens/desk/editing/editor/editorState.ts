/** All that the recording editor shows, made anew after each change. */
import { peaksFitLength, type Waveform } from '../../../vorbels/meetings/peaks.ts';
import type { ChangesRun } from '../../../kit/state/changeRunner.ts';
import type { Stretch } from '../../../recording/keptPieces.ts';
import type { AvailableRecording, VersionsRecord } from '../../../recording/service/records.ts';
import { hasUnsavedChanges, type ChangedVersion, type ChangesMade } from './changesMade.ts';
import type { Played } from './playing.ts';
import type { SplitToMake } from './splitting.ts';

export type VersionsRead =
  | { read: 'reading' }
  | { read: 'failed'; message: string }
  | { read: 'read'; versions: VersionsRecord };

export type OpenDialog = 'versions' | 'split';

export type RecordingEditorState = {
  versions: VersionsRead;
  /** That of a later read, while those read before are shown. */
  readAgainProblem: string | null;
  played: Played;
  /** In whole milliseconds, as the player read it of the version in use. */
  versionLengthMs: number | null;
  waveform: (Waveform & { assetId: number }) | null;
  /** That of what is played is being had, or made. */
  isReadingTheWaveform: boolean;
  changes: ChangesMade;
  /** vorbels makes the version with these changes, or has made it and it is yet to be read. */
  changesAreSaved: boolean;
  /** Null until they were looked for; in the original's time. */
  pausesFound: readonly Stretch[] | null;
  split: SplitToMake;
  preview: { ofSplit: boolean } | null;
  sentenceIsPlaying: boolean;
  /** Says that the preview goes on without the spoken sentence. */
  sentenceNote: string | null;
  /** vorbels is making a new version. */
  isMaking: boolean;
  /** What became of it. */
  outcome: { text: string; failed: boolean } | null;
  successNote: string | null;
  isOnAir: boolean;
  isFindingKeyFrames: boolean;
  dialog: OpenDialog | null;
  /** Of the versions: saving, previewing, splitting, putting back. */
  versionsRun: ChangesRun;
  /** The search for pauses, which may run beside them. */
  pausesRun: ChangesRun;
};

export function recordingIn({ versions }: RecordingEditorState): AvailableRecording | null {
  return versions.read === 'read' && versions.versions.available ? versions.versions : null;
}

export function versionChanged(state: RecordingEditorState): ChangedVersion {
  return { kept: recordingIn(state)?.current.kept ?? null, lengthMs: state.versionLengthMs };
}

export function holdsUnsavedChanges(state: RecordingEditorState): boolean {
  const { changes, changesAreSaved, versionLengthMs } = state;
  return !changesAreSaved && hasUnsavedChanges(changes, versionLengthMs);
}

/** Only that of what is played, and only where it fits: the playhead would tell a wrong place. */
export function waveformShown({ played, waveform }: RecordingEditorState): Waveform | null {
  const { recording, hasPicture, lengthSeconds } = played;
  if (waveform === null || hasPicture !== false || lengthSeconds === null) return null;
  const isOfIt = waveform.assetId === recording?.assetId;
  return isOfIt && peaksFitLength(waveform, lengthSeconds) ? waveform : null;
}

/** That of the version before stays while the next one's is read; null at any other time. */
export function waveformUntilTheNext(state: RecordingEditorState): Waveform | null {
  const { played, waveform, isReadingTheWaveform } = state;
  const isReading = isReadingTheWaveform || played.lengthSeconds === null;
  const isOfIt = waveform?.assetId === played.recording?.assetId;
  return isReading && !isOfIt ? waveform : null;
}

/** Whether each may be begun now. */
export function whatIsAllowed(state: RecordingEditorState) {
  const { versionsRun, pausesRun, isMaking, isFindingKeyFrames, isOnAir, preview } = state;
  const isBusy = versionsRun.working !== null || isMaking || isFindingKeyFrames;
  const isFree = !isBusy && pausesRun.working === null;
  const isPictureRead = state.played.hasPicture !== null;
  return {
    /** All that would change beneath a preview. */
    edit: preview === null,
    save: !isBusy && !isOnAir && isPictureRead,
    preview: isFree && isPictureRead,
    tickPauses: isFree && preview === null,
    lookForPauses: isFree && preview === null && !isOnAir,
    putBack: isFree && !isOnAir,
    split: isFree && preview === null && !isOnAir && isPictureRead,
    previewTheSplit: isFree && preview === null && isPictureRead && state.split.checked === null,
  };
}
