/**
 * How the tab is found: the address that Teams opens, and the pages within the application's own tab.
 * The application's registration with Teams names both.
 */
import {
  type MeetingTab,
  type OpensMeeting,
  MEETING_TABS_IN_WORDS,
} from '../../vorbels/meetings/meetingTabs.ts';
import { TEAMS_VIEW } from '../../device/view.ts';

/** The application's own tab. */
export const TEAMS_PAGE_ID = 'ondraval';

const A_MEETINGS_TAB = /^meeting-([1-9][0-9]{0,9})-([a-z]+)$/;

export function teamsContentAddress({ origin, pathname }: Pick<URL, 'origin' | 'pathname'>) {
  return `${origin}${pathname}?view=${TEAMS_VIEW}`;
}

/** Of a page's query. Else it is a meeting's tab, which only broadcasts. */
export function isWholeAppWanted(query: string): boolean {
  return new URLSearchParams(query).get('tab') === 'app';
}

export function meetingSubPageId({ meetingId, tab }: OpensMeeting): string {
  return `meeting-${meetingId}-${tab}`;
}

/** Null for any other page. */
export function meetingOfSubPage(subPageId: string | null): OpensMeeting | null {
  const [, meetingId, tab = ''] = A_MEETINGS_TAB.exec(subPageId ?? '') ?? [];
  if (!Object.hasOwn(MEETING_TABS_IN_WORDS, tab)) return null;
  return { meetingId: Number(meetingId), tab: tab as MeetingTab };
}
