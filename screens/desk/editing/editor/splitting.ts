/** What the officer has set for a split of the recording between two meetings. */
import { characterCount } from '../../../kit/sizes.ts';
import type { Meeting } from '../../../vorbels/meetings/meetings.ts';
import { markTyped, type Mark } from '../../../recording/editingTimes.ts';

export type MeetingsOffered =
  | { read: 'unread' | 'reading' | 'failed' }
  | { read: 'read'; meetings: readonly Meeting[] };

export type SplitToMake = {
  splitAt: Mark;
  /** A sentence that the point was moved to where the picture can be cut. */
  movedNote: string | null;
  /** The meeting that gets the second part. Null for a new meeting. */
  secondMeeting: Meeting | null;
  /**
   * The checked point, about which the officer is now asked. Until they answer, neither the point
   * nor the meeting can be changed.
   */
  checked: { atMs: number; endMs: number } | null;
  meetings: MeetingsOffered;
};

export const NO_SPLIT: SplitToMake = {
  splitAt: markTyped(''),
  movedNote: null,
  secondMeeting: null,
  checked: null,
  meetings: { read: 'unread' },
};

const SECOND_PART = ' (part 2)';
const TITLE_CHARACTERS_AT_MOST = 255;

export function secondPartTitle(title: string): string {
  const kept = Array.from(title).slice(0, TITLE_CHARACTERS_AT_MOST - SECOND_PART.length);
  return kept.join('') + SECOND_PART;
}

export function isTitleCut(title: string): boolean {
  return characterCount(title) > TITLE_CHARACTERS_AT_MOST - SECOND_PART.length;
}

/** Meetings after this one come first, the nearest on top; then the earlier ones. */
export function meetingsForTheSecondPart(
  meetings: readonly Meeting[],
  meeting: Meeting,
  today: string,
): Meeting[] {
  const offered = meetings.filter(
    ({ id, day, hasRecording, pointsAtRecording }) =>
      id !== meeting.id && !hasRecording && !pointsAtRecording && day <= today,
  );
  const [after, before] = [true, false].map((isAfter) =>
    offered.filter((other) => whenOf(other) >= whenOf(meeting) === isAfter),
  );
  return [
    ...(after ?? []).toSorted((one, other) => compare(one, other) || one.id - other.id),
    ...(before ?? []).toSorted((one, other) => compare(other, one) || one.id - other.id),
  ];
}

function whenOf({ day, time }: Meeting): string {
  return `${day} ${time}`;
}

function compare(one: Meeting, other: Meeting): number {
  const [first, second] = [whenOf(one), whenOf(other)];
  return first < second ? -1 : Number(first > second);
}
