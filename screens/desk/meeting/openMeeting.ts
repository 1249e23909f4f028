/** What the parts of a meeting's page are given. */
import type { Meeting } from '../../vorbels/meetings/meetings.ts';
import type { RunsChanges } from '../changes/useChangeRunner.ts';
import type { KeptPieces } from '../../recording/keptPieces.ts';
import type { PlayFrom } from '../editing/screen/RecordingEditor.tsx';

export type OpenMeetingProps = {
  meeting: Meeting;
  /** Null until it is known. */
  isOnAir: boolean | null;
  /** One at a time, whichever part asks for it. */
  changes: RunsChanges;
  onChanged: (changed: { published: boolean }) => void;
  onCheckSession: (note: string | null) => void;
};

/** How the page's recording can be heard; null where there is none. */
export type Playing = {
  /** In seconds of the version in use, which the agenda's starts are. */
  from: PlayFrom | null;
  /** In seconds of the original, which a transcript's times are. */
  fromOriginal: PlayFrom | null;
  /** What the version in use has kept of the original. */
  kept: KeptPieces;
};
