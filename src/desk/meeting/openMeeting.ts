/** What the parts of a meeting's page are given. */
import type { Meeting } from '../../vorbels/meetings.ts';
import type { RunsChanges } from '../changes/useChangeRunner.ts';

export type OpenMeetingProps = {
  council: string;
  meeting: Meeting;
  /** Null until it is known. */
  isOnAir: boolean | null;
  /** One at a time, whichever part asks for it. */
  changes: RunsChanges;
  onChanged: (changed: { published: boolean }) => void;
  onCheckSession: (note: string | null) => void;
};
