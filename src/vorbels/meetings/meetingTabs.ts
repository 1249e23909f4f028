import type { MeetingTab } from '../../desk/deskSection.ts';

/** The tabs of a meeting's page, in their order. */
export const MEETING_TABS_IN_WORDS: Readonly<Record<MeetingTab, string>> = {
  agenda: 'Agenda',
  edit: 'Edit the recording',
  publishing: 'Publishing',
  transcript: 'Transcript',
  summary: 'Summary',
};
