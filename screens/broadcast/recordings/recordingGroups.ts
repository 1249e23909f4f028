/**
 * Groups this device's recordings by meeting, and sorts the meetings that a recording may belong
 * to.
 */
import type { Recording } from '../../../protocol/finishProtocol.ts';
import type { Meeting } from '../../vorbels/meetings/meetings.ts';
import { LABEL_NO_MEETING_CHOSEN } from '../words/recordingsList.ts';
import { meetingName } from '../../words/names.ts';

export type RecordingGroup = { key: string; name: string; recordings: Recording[] };

const NO_MEETING = 'none';

/**
 * The group of `shownFirst` comes first, and that recording leads it. Otherwise the latest come
 * first.
 */
export function recordingGroups(
  recordings: readonly Recording[],
  shownFirst: string | null,
): RecordingGroup[] {
  const isFirst = ({ id }: Recording) => Number(id === shownFirst);
  const byMeeting = new Map<string, Recording[]>();
  for (const recording of recordings) {
    const key = groupOf(recording);
    byMeeting.set(key, [...(byMeeting.get(key) ?? []), recording]);
  }
  const groups = [...byMeeting].map(([key, inGroup]) => ({
    key,
    name: groupName(key, inGroup),
    recordings: inGroup.toSorted((a, b) => isFirst(b) - isFirst(a) || b.beganAt - a.beganAt),
    leads: inGroup.some(isFirst),
    latest: Math.max(...inGroup.map(({ beganAt }) => beganAt)),
  }));
  return groups
    .toSorted(
      (a, b) =>
        Number(b.leads) - Number(a.leads) ||
        Number(a.key === NO_MEETING) - Number(b.key === NO_MEETING) ||
        b.latest - a.latest,
    )
    .map(({ key, name, recordings }) => ({ key, name, recordings }));
}

function groupOf({ council, meetingId }: Recording): string {
  return meetingId > 0 ? `${council}:${meetingId}` : NO_MEETING;
}

function groupName(key: string, recordings: readonly Recording[]): string {
  const named = recordings.find(({ meetingTitle }) => meetingTitle) ?? recordings[0];
  if (key === NO_MEETING || named === undefined) return LABEL_NO_MEETING_CHOSEN;
  return meetingName(named.meetingTitle, named.meetingId);
}

/**
 * The meetings of the recording's own day come first, in the day's order, and then the others, the
 * latest first.
 */
export function sortForChoosing(meetings: readonly Meeting[], day: string | null): Meeting[] {
  const rising = meetings.toSorted((a, b) => moment(a).localeCompare(moment(b)));
  const ofTheDay = rising.filter((meeting) => meeting.day === day);
  const others = rising.filter((meeting) => meeting.day !== day);
  return [...ofTheDay, ...others.toReversed()];
}

function moment({ day, time }: Meeting): string {
  return `${day} ${time}`;
}
