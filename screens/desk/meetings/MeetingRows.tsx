import { memo, type ReactElement, type ReactNode } from 'react';
import { Button } from 'react-aria-components/Button';
import { meetingWhenInWords } from '../../words/days.ts';
import { isolated, OnceInView } from '../../kit/index.ts';
import type { Meeting } from '../../vorbels/meetings/meetings.ts';
import {
  MEETING_SOURCES_IN_WORDS,
  publishedInWords,
  recordedInWords,
  venueInWords,
} from '../meeting/meetingWords.ts';
import './meetings.css';

/**
 * The first part fills more than a window. The others are large, as each letter of a search goes
 * through every part.
 */
const MEETINGS_DRAWN_FIRST = 20;
const MEETINGS_IN_A_PART = 80;
const ROW_HEIGHT_REM = 4.3;

export type MeetingRowsProps = {
  meetings: readonly Meeting[];
  /** Shown when the list is empty. */
  emptyText: string;
  onOpen: (meetingId: number) => void;
};

export function MeetingRows({ meetings, emptyText, onOpen }: MeetingRowsProps): ReactNode {
  if (meetings.length === 0) return <p>{emptyText}</p>;
  const parts = [meetings.slice(0, MEETINGS_DRAWN_FIRST)];
  for (let at = MEETINGS_DRAWN_FIRST; at < meetings.length; at += MEETINGS_IN_A_PART) {
    parts.push(meetings.slice(at, at + MEETINGS_IN_A_PART));
  }
  return parts.map((part, at) => (
    <OnceInView key={at} isFirst={at === 0} height={`${part.length * ROW_HEIGHT_REM}rem`}>
      {() => (
        <ul className="rows">
          {part.map((meeting) => (
            <Row key={meeting.id} meeting={meeting} onOpen={onOpen} />
          ))}
        </ul>
      )}
    </OnceInView>
  ));
}

/**
 * Kept as it is while its meeting is the same, as most are from one letter of a search to the next.
 */
const Row = memo(function Row({
  meeting,
  onOpen,
}: Pick<MeetingRowsProps, 'onOpen'> & { meeting: Meeting }): ReactElement {
  return (
    <li className="meeting-row">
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
  );
});
