/** Everything that the recording editor shows, in one record that is replaced with each change. */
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
  /** Why the versions could not be read again. Those read before stay shown. */
  readAgainProblem: string | null;
  played: Played;
  /** The length of the version in use as the player read it, in whole milliseconds. */
  versionLengthMs: number | null;
  waveform: (Waveform & { assetId: number }) | null;
  /** True while the waveform of the recording in the player is read or made. */
  isReadingTheWaveform: boolean;
  changes: ChangesMade;
  /** True once vorbels has been given these changes, until the version that it makes is in use. */
  changesAreSaved: boolean;
  /**
   * The pauses that were found, in the original's time. Null until somebody has looked for them.
   */
  pausesFound: readonly Stretch[] | null;
  split: SplitToMake;
  preview: { ofSplit: boolean } | null;
  sentenceIsPlaying: boolean;
  /** A sentence that the preview goes on without the spoken sentence. */
  sentenceNote: string | null;
  /** True while vorbels makes a new version. */
  isMaking: boolean;
  /** How the making of the new version ended. */
  outcome: { text: string; failed: boolean } | null;
  successNote: string | null;
  isOnAir: boolean;
  isFindingKeyFrames: boolean;
  dialog: OpenDialog | null;
  /** The changes to versions: saving, previewing, splitting, putting back. */
  versionsRun: ChangesRun;
  /** The search for pauses, which can run at the same time. */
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

/**
 * The waveform, only if it belongs to what is played and has its length. Otherwise the playhead
 * would point to the wrong place.
 */
export function waveformShown({ played, waveform }: RecordingEditorState): Waveform | null {
  const { recording, hasPicture, lengthSeconds } = played;
  if (waveform === null || hasPicture !== false || lengthSeconds === null) return null;
  const isOfIt = waveform.assetId === recording?.assetId;
  return isOfIt && peaksFitLength(waveform, lengthSeconds) ? waveform : null;
}

/** The waveform of the version before, while the next one's is read. Null at any other time. */
export function waveformUntilTheNext(state: RecordingEditorState): Waveform | null {
  const { played, waveform, isReadingTheWaveform } = state;
  const isReading = isReadingTheWaveform || played.lengthSeconds === null;
  const isOfIt = waveform?.assetId === played.recording?.assetId;
  return isReading && !isOfIt ? waveform : null;
}

/** Says for each action whether it may be begun now. */
export function whatIsAllowed(state: RecordingEditorState) {
  const { versionsRun, pausesRun, isMaking, isFindingKeyFrames, isOnAir, preview } = state;
  const isBusy = versionsRun.working !== null || isMaking || isFindingKeyFrames;
  const isFree = !isBusy && pausesRun.working === null;
  const isPictureRead = state.played.hasPicture !== null;
  return {
    /** Everything that would change what a preview is playing. */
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
