import type { ReactElement } from 'react';
import { Button } from 'react-aria-components/Button';
import { meetingWhenInWords } from '../../council/words.ts';
import { isolated } from '../../kit/names.ts';
import type { Meeting } from '../../vorbels/meetings/meetings.ts';
import {
  MEETING_SOURCES_IN_WORDS,
  publishedInWords,
  recordedInWords,
  venueInWords,
} from '../meeting/meetingWords.ts';
import './meetings.css';

export type MeetingRowsProps = {
  meetings: readonly Meeting[];
  /** Said when there are none. */
  emptyText: string;
  onOpen: (meetingId: number) => void;
};

export function MeetingRows({ meetings, emptyText, onOpen }: MeetingRowsProps): ReactElement {
  if (meetings.length === 0) return <p>{emptyText}</p>;
  return (
    <ul className="rows">
      {meetings.map((meeting) => (
        <li key={meeting.id} className="meeting-row">
          <Button
            className="row__title"
            aria-label={`${isolated(meeting.title)}, ${meetingWhenInWords(meeting)}`}
            onPress={() => onOpen(meeting.id)}
          >
            {meeting.title}
          </Button>
          <p>{meetingWhenInWords(meeting)}</p>
          <p>{venueInWords(meeting)}</p>
          <p>
            {publishedInWords(meeting)} · {recordedInWords(meeting)}
          </p>
          <p>{MEETING_SOURCES_IN_WORDS[meeting.source]}</p>
        </li>
      ))}
    </ul>
  );
}
