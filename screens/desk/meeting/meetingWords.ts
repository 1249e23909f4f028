/** The desk's words for a meeting's state. */
import { isolated } from '../../words/names.ts';
import type { Meeting } from '../../vorbels/meetings/meetings.ts';

export const MEETING_SOURCES_IN_WORDS: Readonly<Record<Meeting['source'], string>> = {
  moderngov: 'From ModernGov',
  cmis: 'From CMIS',
  hand: 'Made in Ondraval',
};

export function venueInWords({ venue }: Pick<Meeting, 'venue'>): string {
  return venue === null ? 'No venue given' : isolated(venue);
}

export function publishedInWords({ published }: Pick<Meeting, 'published'>): string {
  return published ? 'Published' : 'Not published';
}

export function recordedInWords({ hasRecording }: Pick<Meeting, 'hasRecording'>): string {
  return hasRecording ? 'Recorded' : 'No recording';
}
