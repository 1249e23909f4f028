/** The props that the parts of a meeting's page share. */
import type { Meeting } from '../../vorbels/meetings/meetings.ts';
import type { RunsChanges } from '../changes/useChangeRunner.ts';
import type { KeptPieces } from '../../recording/keptPieces.ts';
import type { VersionInUse } from '../editing/editor/recordingEditor.ts';
import type { PlayFrom } from '../editing/screen/RecordingEditor.tsx';

export type OpenMeetingProps = {
  meeting: Meeting;
  /** Null until vorbels has said whether it is on air. */
  isOnAir: boolean | null;
  /** Runs one change at a time for the whole page. */
  changes: RunsChanges;
  onChanged: (changed: { published: boolean }) => void;
  onCheckSession: (note: string | null) => void;
};

/** Ways to play the page's recording. Null while there is none to play. */
export type Playing = {
  /** Plays from a second of the version in use, in which the agenda's starts are given. */
  from: PlayFrom | null;
  /** Plays from a second of the original, in which a transcript's times are given. */
  fromOriginal: PlayFrom | null;
  /** The pieces of the original that the version in use keeps. */
  kept: KeptPieces;
  version: VersionInUse | null;
};
