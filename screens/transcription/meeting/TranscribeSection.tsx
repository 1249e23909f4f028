import { type ReactElement, type ReactNode, useEffect, useEffectEvent, useId } from 'react';
import { countWord } from '../../words/times.ts';
import { realTimers } from '../../../tools/timers.ts';
import {
  Button,
  CouldNotRead,
  FormMessage,
  Status,
  useController,
  useStore,
} from '../../kit/index.ts';
import * as transcripts from '../client/transcripts.ts';
import { MESSAGE_OPEN_THE_TRANSCRIPT_AGAIN } from '../client/transcriptSession.ts';
import { createTranscribing, type Transcribing, type TranscribingState } from './transcribing.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

const TRANSCRIBE_JOB_READ_EVERY_MILLISECONDS = 5000;

const TRANSCRIBE_WORDS = {
  noTranscript:
    "This meeting's recording has no transcript of its own. Ondraval can transcribe it from the recording. It is counted in Transcription used, as a broadcast's transcript is.",
  anotherTranscript:
    "Ondraval cannot match the transcript below to the recording this meeting plays, so the council's players do not show it and its lines are not played from here. It may be from another broadcast of this meeting. Ondraval can transcribe the recording, and that transcript then takes its place. It is counted in Transcription used, as a broadcast's transcript is.",
  running: 'Transcribing the recording. This usually takes a few minutes; you can leave this page.',
  readItFirst:
    'Read it below and take out any lines that should not be public. Then turn on Public view above.',
} as const;

export type TranscribeSectionProps = {
  meetingId: number;
  onCheckSession: (note: string | null) => void;
  /** True when the card above this section shows a transcript. */
  overATranscript?: boolean;
  /**
   * True when the section stays empty until it knows whether it has something to offer, so that
   * what is below doesn't jump.
   */
  isQuietAtFirst?: boolean;
  readsTheJobEveryMilliseconds?: number;
  /** Called once the recording has a transcript of its own. */
  onTranscribed?: () => void;
  /**
   * Says whether the transcript is from something other than the recording, and so can't be played
   * with it. Null while that isn't known.
   */
  onNotTied?: (isNotTied: boolean | null) => void;
};

/** Offers to transcribe a meeting's recording, if that is allowed. */
export function TranscribeSection(props: TranscribeSectionProps): ReactElement | null {
  const { meetingId, onCheckSession, onTranscribed } = props;
  const session = useVorbelsSession();
  const transcribing = useController(
    () =>
      createTranscribing({
        meetingId,
        transcripts: vorbelsFor(session, transcripts),
        notAccepted: () => onCheckSession(MESSAGE_OPEN_THE_TRANSCRIPT_AGAIN),
        timers: realTimers,
        readsTheJobEveryMilliseconds:
          props.readsTheJobEveryMilliseconds ?? TRANSCRIBE_JOB_READ_EVERY_MILLISECONDS,
        transcribed: () => onTranscribed?.(),
      }),
    String(meetingId),
  );
  return transcribing && <Section {...props} transcribing={transcribing} />;
}

type Shown = { transcribing: Transcribing; state: TranscribingState };

function Section(props: TranscribeSectionProps & { transcribing: Transcribing }) {
  const { transcribing, overATranscript = false } = props;
  const heading = useId();
  const state = useStore(transcribing);
  const { job } = state;
  useReport(props, job.is);
  if (job.is === 'absent' || (job.is === 'reading' && props.isQuietAtFirst)) return null;
  const explanation = overATranscript
    ? TRANSCRIBE_WORDS.anotherTranscript
    : TRANSCRIBE_WORDS.noTranscript;
  return (
    <section className="transcribe stack" aria-labelledby={heading}>
      <h2 id={heading}>Transcribe this meeting</h2>
      {job.is === 'reading' && <Status>Checking the recording…</Status>}
      {job.is === 'running' && <Status>{TRANSCRIBE_WORDS.running}</Status>}
      {job.is === 'failed' && (
        <CouldNotRead message={job.message} onTryAgain={transcribing.readAgain} />
      )}
      {job.is === 'offer' && (
        <Start transcribing={transcribing} state={state}>
          <p>{explanation}</p>
        </Start>
      )}
      {job.is === 'offer' && <FormMessage message={job.refusal} />}
      {job.is === 'jobFailed' && (
        <Start transcribing={transcribing} state={state}>
          <FormMessage message={job.failure} />
        </Start>
      )}
      {job.is === 'done' && (
        <p>{job.lines === null ? 'Transcribed' : `Transcribed: ${countWord(job.lines, 'line')}`}</p>
      )}
      {job.is === 'done' && job.heldBack !== null && (
        <p>{`${job.heldBack} ${TRANSCRIBE_WORDS.readItFirst}`}</p>
      )}
    </section>
  );
}

function Start({ transcribing, state, children }: Shown & { children: ReactNode }): ReactElement {
  return (
    <>
      {children}
      <Button isPending={state.isStarting} onPress={transcribing.start}>
        Transcribe this meeting
      </Button>
    </>
  );
}

type JobIs = TranscribingState['job']['is'];

/** While the job runs too, the transcript that is there is not the recording's own. */
const IS_NOT_TIED: Readonly<Record<JobIs, boolean | null>> = {
  reading: null,
  failed: null,
  absent: false,
  offer: true,
  running: true,
  done: false,
  jobFailed: true,
};

function useReport({ onNotTied }: TranscribeSectionProps, job: JobIs): void {
  const isNotTied = IS_NOT_TIED[job];
  const tell = useEffectEvent((is: boolean | null) => onNotTied?.(is));
  useEffect(() => tell(isNotTied), [isNotTied]);
  useEffect(() => () => tell(null), []);
}
