/** A meeting's summary: read, changed, and published once a line taken out has held it back. */
import type { Timers } from '../../../protocol/timers.ts';
import { quotedLast } from '../../words/names.ts';
import { changedByBothText, saveAmongMany } from '../../kit/state/changedByMany.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { Outcome } from '../../kit/telling/OutcomeSaid.tsx';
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
  outcome: Outcome | null;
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

/** Of a summary that was to be published as it is, and is another now. */
const MESSAGE_ANOTHER_NOW = 'Someone else has changed the summary: read it as it is now.';
const MESSAGE_ANOTHER_PUBLISHED =
  'Someone else has changed the summary. The public can read it again.';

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
  /** The summary that stood in the field when the typing began. */
  let typedOver: TranscriptSummary | null = null;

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
    change({ read: { is: 'loaded', summary } });
    followWhileLive();
  }

  function followWhileLive(): void {
    if (isLive)
      cancelTheNextRead = timers.after(LIVE_TRANSCRIPT_READ_EVERY_MILLISECONDS, readAgain);
  }

  /** `seen` is what the text was typed over, or what is to be published. */
  async function send(
    working: 'save' | 'publish',
    seen: TranscriptSummary,
    text: string,
  ): Promise<void> {
    if (state().working !== null) return;
    if (text.trim() === '') {
      change({ outcome: { text: MESSAGE_EMPTY, isRefusal: true } });
      return;
    }
    change({ working, outcome: null });
    let outcome: Outcome | null;
    try {
      const { now, isSaved } = await session.withToken((token) => saveOver(token, seen, text));
      if (hasEnded) return;
      // At once, and not only when it has been read again: that may fail.
      change({
        read: { is: 'loaded', summary: now },
        ...(isSaved && working === 'save' && { typed: null }),
      });
      typedOver = now;
      outcome = isSaved ? savedOutcome(working, seen) : changedByBothOutcome(working, seen, now);
    } catch (failure) {
      if (hasEnded) return;
      session.sessionProblem(failure);
      outcome = { text: failureInWords(failure) + NOT_DONE[working], isRefusal: true };
    }
    change({ working: null, outcome });
    readAgain();
  }

  /** Gives the summary as it is then; null once the meeting has none. */
  async function saveOver(
    token: string,
    seen: TranscriptSummary,
    text: string,
  ): Promise<{ now: TranscriptSummary | null; isSaved: boolean }> {
    const { now, changedByBoth } = await saveAmongMany({
      seen: new Map([[SUMMARY, seen]]),
      wanted: new Map([[SUMMARY, { text, councilSaved: true, held: false }]]),
      async read() {
        const summary = await transcripts.readTheSummary(token, ...about);
        return new Map(summary && [[SUMMARY, summary]]);
      },
      send: () => transcripts.saveTheSummary(token, ...about, text),
      isTheSame: (one, other) => one.text === other.text && one.held === other.held,
    });
    return { now: now.get(SUMMARY) ?? null, isSaved: changedByBoth.length === 0 };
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
    type(text) {
      const { read, typed } = state();
      const summary = read.is === 'loaded' ? read.summary : null;
      if (typed === null || typed === summary?.text) typedOver = summary;
      // What is as it was follows a colleague's change.
      change({ typed: text === summary?.text ? null : text });
    },
    save() {
      const { read, typed } = state();
      if (read.is !== 'loaded' || read.summary === null || typed === null) return;
      // What is typed hides a newer text, but not that it is held back.
      const { held } = read.summary;
      void send('save', { ...(typedOver ?? read.summary), held }, typed);
    },
    publish() {
      const { read } = state();
      if (read.is !== 'loaded' || read.summary === null) return;
      void send('publish', read.summary, read.summary.text);
    },
    end() {
      hasEnded = true;
      latest.forget();
      cancelTheNextRead?.();
    },
  };
}

const SUMMARY = 'summary';

function savedOutcome(working: 'save' | 'publish', { held }: TranscriptSummary): Outcome {
  const saved = held ? MESSAGE_SAVED_AND_PUBLISHED : MESSAGE_SAVED;
  return { text: working === 'publish' ? MESSAGE_PUBLISHED : saved, isRefusal: false };
}

function changedByBothOutcome(
  working: 'save' | 'publish',
  seen: TranscriptSummary,
  now: TranscriptSummary | null,
): Outcome | null {
  // What it was typed for is gone with it.
  if (now === null) return null;
  if (working === 'publish') {
    return now.held
      ? { text: MESSAGE_ANOTHER_NOW + NOT_DONE.publish, isRefusal: true }
      : { text: MESSAGE_ANOTHER_PUBLISHED, isRefusal: false };
  }
  const sentences = [
    now.text !== seen.text && `The summary is now ${quotedLast(now.text)}`,
    now.held && !seen.held && 'It is held back from the public, as a line was taken out.',
    !now.held && seen.held && 'The public can read it again.',
  ].filter((sentence) => sentence !== false);
  return { text: changedByBothText(...sentences), isRefusal: true };
}
