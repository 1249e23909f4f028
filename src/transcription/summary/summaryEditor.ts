/** A meeting's summary: read, changed, and published once a line taken out has held it back. */
import type { Timers } from '../../device/timers.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { TranscriptSummary } from '../client/records.ts';
import { failureInWords } from '../client/transcriptionError.ts';
import type { TranscriptCalls } from '../client/transcripts.ts';
import type { TranscriptSession } from '../client/transcriptSession.ts';
import { LIVE_TRANSCRIPT_READ_EVERY_MILLISECONDS } from '../editor/transcriptEditor.ts';

export type SummaryEditorState = {
  read:
    | { is: 'loading' }
    | { is: 'failed'; message: string }
    | { is: 'loaded'; summary: TranscriptSummary | null };
  /** Null until something is typed. */
  typed: string | null;
  working: 'save' | 'publish' | null;
  outcome: { text: string; isRefusal: boolean } | null;
};

export type SummaryEditor = Readable<SummaryEditorState> & {
  readAgain(): void;
  /** Whether the meeting is on air. Its summary is written when it ends. */
  setLive(isLive: boolean): void;
  type(text: string): void;
  save(): void;
  /** Saves it as it is, which lets the public read it again. */
  publish(): void;
  end(): void;
};

export type SummaryEditorParts = {
  council: string;
  meetingId: number;
  transcripts: Pick<TranscriptCalls, 'readTheSummary' | 'saveTheSummary'>;
  session: TranscriptSession;
  timers: Timers;
  isLive: boolean;
};

const MESSAGE_EMPTY = 'The summary cannot be empty. Put back some words, or leave it as it was.';
const MESSAGE_PUBLISHED = 'Published the summary. The public can read it again.';
const MESSAGE_SAVED_AND_PUBLISHED = 'Saved the summary. The public can read it again.';
const MESSAGE_SAVED = 'Saved the summary.';
const NOT_DONE = {
  save: ' What is not saved is still here.',
  publish: ' The summary has not been published.',
} as const;

export function isSummaryUnsaved({ read, typed }: SummaryEditorState): boolean {
  return (
    read.is === 'loaded' && read.summary !== null && typed !== null && typed !== read.summary.text
  );
}

export function createSummaryEditor(parts: SummaryEditorParts): SummaryEditor {
  const { transcripts, session, timers } = parts;
  const about = [parts.council, parts.meetingId] as const;
  const { state, subscribe, set } = createStore<SummaryEditorState>({
    read: { is: 'loading' },
    typed: null,
    working: null,
    outcome: null,
  });
  const latest = createLatestAnswer();
  let { isLive } = parts;
  let hasEnded = false;
  let cancelTheNextRead: (() => void) | null = null;

  const change = (changed: Partial<SummaryEditorState>) => set({ ...state(), ...changed });

  function readAgain(): void {
    if (state().read.is === 'failed') change({ read: { is: 'loading' } });
    cancelTheNextRead?.();
    latest.to(
      session.withToken((token) => transcripts.readTheSummary(token, ...about)),
      take,
      (failure) => {
        session.sessionProblem(failure);
        if (state().read.is !== 'loaded') {
          change({ read: { is: 'failed', message: failureInWords(failure) } });
        }
        followWhileLive();
      },
    );
  }

  function take(summary: TranscriptSummary | null): void {
    // Once a meeting is broadcast again, what was typed is no part of the summary still to come.
    change({ read: { is: 'loaded', summary }, ...(summary === null && { typed: null }) });
    followWhileLive();
  }

  function followWhileLive(): void {
    if (isLive)
      cancelTheNextRead = timers.after(LIVE_TRANSCRIPT_READ_EVERY_MILLISECONDS, readAgain);
  }

  async function send(working: 'save' | 'publish', text: string, wasHeld: boolean): Promise<void> {
    if (state().working !== null) return;
    if (text.trim() === '') {
      change({ outcome: { text: MESSAGE_EMPTY, isRefusal: true } });
      return;
    }
    change({ working, outcome: null });
    let failure: unknown = null;
    try {
      await session.withToken((token) => transcripts.saveTheSummary(token, ...about, text));
    } catch (error) {
      failure = error;
    }
    if (hasEnded) return;
    if (failure === null) {
      const said = wasHeld ? MESSAGE_SAVED_AND_PUBLISHED : MESSAGE_SAVED;
      change({
        // At once, and not only when it has been read again: that may fail.
        read: { is: 'loaded', summary: { text, councilSaved: true, held: false } },
        ...(working === 'save' && { typed: null }),
        outcome: { text: working === 'publish' ? MESSAGE_PUBLISHED : said, isRefusal: false },
      });
    } else {
      session.sessionProblem(failure);
      const words = failureInWords(failure) + NOT_DONE[working];
      change({ outcome: { text: words, isRefusal: true } });
    }
    change({ working: null });
    readAgain();
  }

  readAgain();
  return {
    state,
    subscribe,
    readAgain,
    setLive(live) {
      if (isLive === live) return;
      isLive = live;
      readAgain();
    },
    type: (text) => change({ typed: text }),
    save() {
      const { read, typed } = state();
      if (read.is !== 'loaded' || read.summary === null || typed === null) return;
      void send('save', typed, read.summary.held);
    },
    publish() {
      const { read } = state();
      if (read.is !== 'loaded' || read.summary === null) return;
      void send('publish', read.summary.text, true);
    },
    end() {
      hasEnded = true;
      latest.forget();
      cancelTheNextRead?.();
    },
  };
}
