/** Has a meeting's recording transcribed, if that is allowed, and follows the job until it ends. */
import type { Timers } from '../../../tools/timers.ts';
import { doOnce } from '../../kit/state/changedByMany.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import { SOMETHING_UNEXPECTED_TEXT } from '../../vorbels/client/vorbelsError.ts';
import type { TranscriptionJob } from '../client/records.ts';
import { failureInWords, isNotAccepted } from '../client/transcriptionError.ts';
import type { TranscriptCalls } from '../client/transcripts.ts';

export type TranscribingState = {
  job:
    | { is: 'reading' }
    | { is: 'failed'; message: string }
    /** There is nothing to offer or to say. */
    | { is: 'absent' }
    | { is: 'offer'; refusal: string | null }
    | { is: 'running' }
    | { is: 'done'; lines: number | null; heldBack: string | null }
    | { is: 'jobFailed'; failure: string };
  isStarting: boolean;
};

export type Transcribing = Readable<TranscribingState> & {
  readAgain(): void;
  start(): void;
  end(): void;
};

export type TranscribingParts = {
  meetingId: number;
  transcripts: Pick<
    TranscriptCalls,
    'readTranscribable' | 'readTranscriptionJob' | 'startTranscribing'
  >;
  /** Called when either server refused the session token. */
  notAccepted(): void;
  timers: Timers;
  readsTheJobEveryMilliseconds: number;
  /** Called once the job is done. */
  transcribed(): void;
};

export function createTranscribing(parts: TranscribingParts): Transcribing {
  const { meetingId, transcripts } = parts;
  const { state, subscribe, set } = createStore<TranscribingState>({
    job: { is: 'reading' },
    isStarting: false,
  });
  const latest = createLatestAnswer();
  let cancelTheNextRead: (() => void) | null = null;

  const show = (job: TranscribingState['job']) => set({ job, isStarting: false });

  function wordsOf(failure: unknown): string {
    if (isNotAccepted(failure)) parts.notAccepted();
    return failureInWords(failure);
  }

  function readAgain(): void {
    show({ is: 'reading' });
    latest.to(
      Promise.all([
        transcripts.readTranscribable(meetingId),
        transcripts.readTranscriptionJob(meetingId),
      ]),
      ([{ transcribable }, job]) => {
        if (job?.state === 'running') run();
        else if (job?.state === 'done') show(done(job));
        else if (!transcribable) show({ is: 'absent' });
        else show(job === null ? { is: 'offer', refusal: null } : failed(job));
      },
      (failure) => show({ is: 'failed', message: wordsOf(failure) }),
    );
  }

  function run(): void {
    show({ is: 'running' });
    cancelTheNextRead = parts.timers.after(parts.readsTheJobEveryMilliseconds, readTheJob);
  }

  function readTheJob(): void {
    latest.to(
      transcripts.readTranscriptionJob(meetingId),
      (job) => {
        if (job === null) readAgain();
        else if (job.state === 'running') run();
        else if (job.state === 'failed') show(failed(job));
        else {
          show(done(job));
          parts.transcribed();
        }
      },
      (failure) => {
        // The service goes on with the job, whoever asks about it.
        wordsOf(failure);
        run();
      },
    );
  }

  readAgain();
  return {
    state,
    subscribe,
    readAgain,
    start() {
      const { job, isStarting } = state();
      if (isStarting) return;
      set({ job, isStarting: true });
      latest.to(
        doOnce(
          () => transcripts.startTranscribing(meetingId),
          async () => {
            const known = await transcripts.readTranscriptionJob(meetingId);
            return known !== null && known.state !== 'failed';
          },
        ),
        run,
        (failure) => show({ is: 'offer', refusal: wordsOf(failure) }),
      );
    },
    end() {
      latest.forget();
      cancelTheNextRead?.();
    },
  };
}

function done({ lines, heldBack }: TranscriptionJob): TranscribingState['job'] {
  return { is: 'done', lines, heldBack };
}

function failed({ failure }: TranscriptionJob): TranscribingState['job'] {
  return { is: 'jobFailed', failure: failure ?? SOMETHING_UNEXPECTED_TEXT };
}
