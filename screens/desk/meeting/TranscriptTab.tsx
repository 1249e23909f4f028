import { type ReactElement, useState } from 'react';
import type { SessionProblem } from '../../transcription/client/transcriptSession.ts';
import { TranscriptEditor } from '../../transcription/editor/TranscriptEditor.tsx';
import { TranscribeSection } from '../../transcription/meeting/TranscribeSection.tsx';
import { TranscriptCard } from '../../transcription/meeting/TranscriptCard.tsx';
import type { OpenMeetingProps, Playing } from './openMeeting.ts';

export type TranscriptTabProps = OpenMeetingProps & {
  sessionProblem: SessionProblem;
  playing: Playing;
  /** Called when the transcript was changed, as the summary may then be held back. */
  onTranscriptChanged: () => void;
  onBack: () => void;
};

/** The meeting's transcript, or the way to get one. */
export function TranscriptTab(props: TranscriptTabProps): ReactElement {
  const { meeting, isOnAir, onCheckSession, sessionProblem, playing } = props;
  const { onTranscriptChanged } = props;
  const { id, hasRecording, transcribes } = meeting;
  const [isFound, setFound] = useState<boolean | null>(null);
  const [isRead, setRead] = useState(false);
  const [notTied, setNotTied] = useState<boolean | null>(null);
  const [changes, setChanges] = useState(0);
  const [timesTranscribed, setTimesTranscribed] = useState(0);
  const mayBeTranscribed = hasRecording && isOnAir === false;
  /** True when the transcript was made from this recording, so that its lines can be played. */
  const isOfTheRecording = hasRecording && notTied !== true;
  const saysNothing = isFound === false && !transcribes && !(mayBeTranscribed && notTied !== false);
  return (
    <>
      <TranscriptCard
        key={`card ${timesTranscribed}`}
        {...{ onCheckSession, notTied }}
        meetingId={id}
        quietWhenNone={!transcribes}
        reads={changes}
        onFound={setFound}
        onRead={setRead}
      />
      {mayBeTranscribed && (
        <TranscribeSection
          onCheckSession={onCheckSession}
          meetingId={id}
          overATranscript={isRead}
          isQuietAtFirst={isFound !== false}
          onNotTied={setNotTied}
          onTranscribed={() => {
            setTimesTranscribed((times) => times + 1);
            onTranscriptChanged();
          }}
        />
      )}
      {saysNothing && <p>This meeting has no transcript.</p>}
      {isFound === true && (
        <TranscriptEditor
          sessionProblem={sessionProblem}
          meeting={{
            meetingId: String(id),
            title: meeting.title,
            live: isOnAir === true,
            startedAt: '',
            lineCount: 0,
            summaryHeld: false,
          }}
          onBack={props.onBack}
          inMeeting={{
            hasRecording,
            timesTranscribed,
            playFrom: isOfTheRecording && isOnAir === false ? playing.fromOriginal : null,
            kept: isOfTheRecording ? playing.kept : null,
            onChanged() {
              setChanges((before) => before + 1);
              onTranscriptChanged();
            },
          }}
        />
      )}
    </>
  );
}
