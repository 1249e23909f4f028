import { type ReactElement, useEffect, useEffectEvent, useId } from 'react';
import { countWord } from '../../words/times.ts';
import { CouldNotRead, Status, Switch, useController, useStore } from '../../kit/index.ts';
import * as transcripts from '../client/transcripts.ts';
import { tellingOfTheSession } from '../client/transcriptSession.ts';
import {
  createTranscriptCard,
  type TranscriptCardController,
  type TranscriptCardState,
} from './transcriptCard.ts';
import { useReadingAgain } from '../useReadingAgain.ts';
import '../transcript.css';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

export type TranscriptCardProps = {
  meetingId: number;
  onCheckSession: (note: string | null) => void;
  /** True when the card shows nothing while it reads, or when there is no transcript. */
  quietWhenNone: boolean;
  /**
   * True when the transcript is not from the recording that the meeting plays. Null while that
   * isn't known.
   */
  notTied?: boolean | null;
  /** With each new number, the corrections are counted again. */
  reads?: number;
  /** Says whether there is a transcript, once that is known. */
  onFound?: (isFound: boolean) => void;
  /** Says whether a transcript has been read. */
  onRead?: (isRead: boolean) => void;
};

/** A short account of a meeting's transcript, with the switch that shows it to the public. */
export function TranscriptCard(props: TranscriptCardProps): ReactElement | null {
  const { meetingId, onCheckSession } = props;
  const session = useVorbelsSession();
  const card = useController(
    () =>
      createTranscriptCard({
        meetingId,
        transcripts: vorbelsFor(session, transcripts),
        sessionProblem: tellingOfTheSession(onCheckSession),
      }),
    String(meetingId),
  );
  return card && <Card {...props} card={card} />;
}

type CardProps = TranscriptCardProps & { card: TranscriptCardController };

function Card(props: CardProps): ReactElement | null {
  const { card, quietWhenNone, reads = 0 } = props;
  const heading = useId();
  const state = useStore(card);
  const { read } = state;
  useReports(props, read.is);
  useReadingAgain(card.readAgain, reads);
  if (quietWhenNone && (read.is === 'reading' || read.is === 'none')) return null;
  return (
    <section className="beside" aria-labelledby={heading}>
      <div>
        <h2 id={heading}>Transcript</h2>
        {read.is === 'reading' && <Status>Getting the transcript…</Status>}
        {read.is === 'none' && <p>This meeting has no transcript.</p>}
        {read.is === 'failed' && (
          <CouldNotRead message={read.message} onTryAgain={card.readAgain} />
        )}
        {read.is === 'read' && <p className="small">{correctionsInWords(read.corrections)}</p>}
      </div>
      {read.is === 'read' && <PublicView {...props} state={state} isOn={read.publicView} />}
    </section>
  );
}

function PublicView(props: CardProps & { state: TranscriptCardState; isOn: boolean }) {
  const { card, state, isOn } = props;
  const { isChanging, switchProblem } = state;
  const notTied = props.notTied === true;
  return (
    <Switch
      label="Public view"
      description={
        notTied
          ? 'Not shown to the public: this transcript is not of the recording this meeting plays. Use Transcribe this meeting, below, to make one that is.'
          : "Off hides the transcript and its captions on the council's players. You still see it here."
      }
      isSelected={isOn && !notTied}
      isReadOnly={isChanging}
      isDisabled={notTied}
      onChange={card.setPublicView}
      status={isChanging ? 'Telling Ondraval…' : switchProblem}
      hasFailed={!isChanging && switchProblem !== null}
    />
  );
}

function useReports(
  { onFound, onRead }: TranscriptCardProps,
  read: TranscriptCardState['read']['is'],
): void {
  const tellOfIt = useEffectEvent(() => {
    if (read !== 'reading') onFound?.(read !== 'none');
    onRead?.(read === 'read');
  });
  useEffect(() => tellOfIt(), [read]);
}

function correctionsInWords(corrections: number): string {
  return corrections === 0
    ? 'No corrections yet'
    : `${countWord(corrections, 'correction')} so far`;
}
