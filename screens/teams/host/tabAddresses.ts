/**
 * The address that Teams opens, and the names of the pages in the application's own tab. Both are
 * also in the application's registration with Teams.
 */
import {
  type MeetingTab,
  type OpensMeeting,
  MEETING_TABS_IN_WORDS,
} from '../../vorbels/meetings/meetingTabs.ts';
import { TEAMS_VIEW } from '../../device/view.ts';

/** The name of the application's own tab. */
export const TEAMS_PAGE_ID = 'ondraval';

const A_MEETINGS_TAB = /^meeting-([1-9][0-9]{0,9})-([a-z]+)$/;

export function teamsContentAddress({ origin, pathname }: Pick<URL, 'origin' | 'pathname'>) {
  return `${origin}${pathname}?view=${TEAMS_VIEW}`;
}

/**
 * True when the page's address asks for the whole application. Otherwise it is the tab of a
 * meeting, which only broadcasts.
 */
export function isWholeAppWanted(query: string): boolean {
  return new URLSearchParams(query).get('tab') === 'app';
}

export function meetingSubPageId({ meetingId, tab }: OpensMeeting): string {
  return `meeting-${meetingId}-${tab}`;
}

/** The meeting that a page is for, or null. */
export function meetingOfSubPage(subPageId: string | null): OpensMeeting | null {
  const [, meetingId, tab = ''] = A_MEETINGS_TAB.exec(subPageId ?? '') ?? [];
  if (!Object.hasOwn(MEETING_TABS_IN_WORDS, tab)) return null;
  return { meetingId: Number(meetingId), tab: tab as MeetingTab };
}
