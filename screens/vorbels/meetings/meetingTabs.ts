/** The tabs of a meeting's page, to which every part of the screens can lead. */

/** In the order in which they are shown. */
export const MEETING_TABS_IN_WORDS = {
  agenda: 'Agenda',
  edit: 'Edit the recording',
  publishing: 'Publishing',
  transcript: 'Transcript',
  summary: 'Summary',
} as const;

export type MeetingTab = keyof typeof MEETING_TABS_IN_WORDS;
export type OpensMeeting = { meetingId: number; tab: MeetingTab };
