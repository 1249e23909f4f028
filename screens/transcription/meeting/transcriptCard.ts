/** Whether a meeting has a transcript, how far it was corrected, and whether the public sees it. */
import { orWasItDone } from '../../kit/state/changedByMany.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { TranscriptRecord } from '../client/records.ts';
import { failureInWords, TranscriptionError } from '../client/transcriptionError.ts';
import type { TranscriptCalls } from '../client/transcripts.ts';
import type { SessionProblem } from '../client/transcriptSession.ts';

export type TranscriptCardState = {
  read:
    | { is: 'reading' }
    | { is: 'none' }
    | { is: 'failed'; message: string }
    | { is: 'read'; corrections: number; publicView: boolean };
  /** True while the switch's new position is on its way to the service. */
  isChanging: boolean;
  switchProblem: string | null;
};

export type TranscriptCardController = Readable<TranscriptCardState> & {
  /** What is shown stays until the new answer is there. */
  readAgain(): void;
  setPublicView(visible: boolean): void;
  end(): void;
};

export type TranscriptCardParts = {
  meetingId: number;
  transcripts: Pick<TranscriptCalls, 'readTheTranscript' | 'readPublicView' | 'setPublicView'>;
  sessionProblem: SessionProblem;
};

const NOT_FOUND = 404;

export function createTranscriptCard(parts: TranscriptCardParts): TranscriptCardController {
  const { meetingId, transcripts, sessionProblem } = parts;
  const { state, subscribe, set } = createStore<TranscriptCardState>({
    read: { is: 'reading' },
    isChanging: false,
    switchProblem: null,
  });
  const latestRead = createLatestAnswer();
  const latestChange = createLatestAnswer();

  const change = (changed: Partial<TranscriptCardState>) => set({ ...state(), ...changed });

  function readAgain(): void {
    if (state().read.is !== 'read') change({ read: { is: 'reading' } });
    latestRead.to(
      Promise.all([
        transcripts.readTheTranscript(meetingId),
        transcripts.readPublicView(meetingId),
      ]),
      ([transcript, publicView]) => change({ read: whatThereIs(transcript, publicView) }),
      (failure) => {
        sessionProblem(failure);
        const isNone = failure instanceof TranscriptionError && failure.status === NOT_FOUND;
        if (isNone) change({ read: { is: 'none' } });
        // An answer that was read before stays shown, as nobody pressed to have it read again.
        else if (state().read.is !== 'read') {
          change({ read: { is: 'failed', message: failureInWords(failure) } });
        }
      },
    );
  }

  function changed(whatCameOfIt: Partial<TranscriptCardState>): void {
    change({ isChanging: false, ...whatCameOfIt });
    // A read that was asked for meanwhile may still tell of the switch as it was.
    readAgain();
  }

  readAgain();
  return {
    state,
    subscribe,
    readAgain,
    setPublicView(visible) {
      const { read, isChanging } = state();
      if (isChanging || read.is !== 'read') return;
      change({ isChanging: true, switchProblem: null });
      // A read under way would bring the switch's old position.
      latestRead.forget();
      latestChange.to(
        orWasItDone(
          transcripts.setPublicView(meetingId, visible),
          async () => (await transcripts.readPublicView(meetingId)) === visible,
        ),
        (said) => changed({ read: { ...read, publicView: said ?? visible } }),
        (failure) => {
          sessionProblem(failure);
          changed({ switchProblem: failureInWords(failure) });
        },
      );
    },
    end() {
      latestRead.forget();
      latestChange.forget();
    },
  };
}

function whatThereIs(
  { live, lines }: TranscriptRecord,
  publicView: boolean,
): TranscriptCardState['read'] {
  if (lines.length === 0 && !live) return { is: 'none' };
  const corrections = lines.filter(({ corrected }) => corrected).length;
  return { is: 'read', corrections, publicView };
}
