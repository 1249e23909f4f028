import { type ReactElement, useRef } from 'react';
import { Button } from 'react-aria-components/Button';
import { CouldNotRead, Status, useReading } from '../../kit/index.ts';
import type { TranscriptMeeting } from '../client/records.ts';
import { failureInWords } from '../client/transcriptionError.ts';
import { listTranscriptMeetings } from '../client/transcripts.ts';
import { tellingOfTheSession } from '../client/transcriptSession.ts';
import { factsInWords, latestFirst, titleInWords, whenInWords } from './transcriptMeetings.ts';
import '../transcript.css';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

export type TranscriptMeetingsListProps = {
  /** The ids of the council's meetings that have a recording, as texts. */
  recorded: ReadonlySet<string>;
  onOpen: (meeting: TranscriptMeeting) => void;
  onCheckSession: (note: string | null) => void;
};

/** The council's meetings that have a transcript. */
export function TranscriptMeetingsList(props: TranscriptMeetingsListProps): ReactElement {
  const { recorded, onOpen, onCheckSession } = props;
  const session = useVorbelsSession();
  const list = useRef<HTMLDivElement>(null);
  const { reading, readAgain } = useReading(async () => {
    try {
      return latestFirst(await listTranscriptMeetings(session));
    } catch (failure) {
      tellingOfTheSession(onCheckSession)(failure);
      throw failure;
    }
  });

  return (
    <div ref={list} className="stack" tabIndex={-1}>
      <p>
        Correct what the transcription heard, and name the speakers. Each correction is recorded
        against the person who made it.
      </p>
      {reading.read !== 'loaded' && reading.isReading && (
        <Status>Getting the council's transcripts…</Status>
      )}
      {reading.read === 'failed' && !reading.isReading && (
        <CouldNotRead
          message={failureInWords(reading.failure)}
          onTryAgain={() => {
            readAgain();
            list.current?.focus();
          }}
        />
      )}
      {reading.read === 'loaded' && reading.value.length === 0 && (
        <p>
          No meeting has a transcript yet. A meeting has one once it is broadcast with Transcription
          on, or once Transcribe this meeting is used on it.
        </p>
      )}
      {reading.read === 'loaded' && reading.value.length > 0 && (
        <ul className="rows" aria-label="Meetings with a transcript">
          {reading.value.map((meeting) => (
            <Row
              key={meeting.meetingId}
              meeting={meeting}
              facts={factsInWords(meeting, recorded)}
              onOpen={onOpen}
            />
          ))}
        </ul>
      )}
    </div>
  );
}

function Row({
  meeting,
  facts,
  onOpen,
}: {
  meeting: TranscriptMeeting;
  facts: string;
  onOpen: TranscriptMeetingsListProps['onOpen'];
}): ReactElement {
  const [title, when] = [titleInWords(meeting), whenInWords(meeting)];
  return (
    <li className="transcript-row">
      <Button
        className="row__title"
        aria-label={`${title}, ${when}`}
        onPress={() => onOpen(meeting)}
      >
        {title}
      </Button>
      <p>{when}</p>
      <div>
        <p>{facts}</p>
        {meeting.summaryHeld && <p className="small">Summary held back</p>}
      </div>
    </li>
  );
}
