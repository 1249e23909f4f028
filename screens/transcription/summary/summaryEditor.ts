/**
 * A meeting's summary: reads it, saves changes, and publishes it. It is held back from the public
 * after a line was taken out of the transcript.
 */
import type { Timers } from '../../../tools/timers.ts';
import { quotedLast } from '../../words/names.ts';
import { ChangedByBoth, changedByBothText, saveAmongMany } from '../../kit/state/changedByMany.ts';
import { type ChangesRun, createChangeRunner } from '../../kit/state/changeRunner.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { TranscriptSummary } from '../client/records.ts';
import { failureInWords } from '../client/transcriptionError.ts';
import type { TranscriptCalls } from '../client/transcripts.ts';
import type { SessionProblem } from '../client/transcriptSession.ts';
import { LIVE_TRANSCRIPT_READ_EVERY_MILLISECONDS } from '../editor/transcriptEditor.ts';

export type SummaryChange = 'save' | 'publish';

export type SummaryEditorState = ChangesRun<SummaryChange> & {
  read:
    | { is: 'loading' }
    | { is: 'failed'; message: string }
    | { is: 'loaded'; summary: TranscriptSummary | null };
  /** What was typed, or null. */
  typed: string | null;
};

export type SummaryEditor = Readable<SummaryEditorState> & {
  readAgain(): void;
  /** Told whether the meeting is on air, as its summary is written when it ends. */
  setLive(isLive: boolean): void;
  type(text: string): void;
  save(): void;
  /** Saves the summary unchanged, which lets the public read it again. */
  publish(): void;
  end(): void;
};

export type SummaryEditorParts = {
  meetingId: number;
  transcripts: Pick<TranscriptCalls, 'readTheSummary' | 'saveTheSummary'>;
  sessionProblem: SessionProblem;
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

/** Said when somebody presses Publish on a summary that a colleague has changed. */
const MESSAGE_ANOTHER_NOW = 'Someone else has changed the summary: read it as it is now.';
const MESSAGE_ANOTHER_PUBLISHED =
  'Someone else has changed the summary. The public can read it again.';

export function isSummaryUnsaved({ read, typed }: SummaryEditorState): boolean {
  return (
    read.is === 'loaded' && read.summary !== null && typed !== null && typed !== read.summary.text
  );
}

export function createSummaryEditor(parts: SummaryEditorParts): SummaryEditor {
  const { meetingId, transcripts, sessionProblem, timers } = parts;
  const changes = createChangeRunner<SummaryChange>({
    inWords: refusalText,
    afterEach: readAgain,
  });
  const { state, subscribe, set } = createStore<SummaryEditorState>({
    read: { is: 'loading' },
    typed: null,
    ...changes.state(),
  });
  const latest = createLatestAnswer();
  let { isLive } = parts;
  let cancelTheNextRead: (() => void) | null = null;
  /** The summary that was in the field when somebody began to type. */
  let typedOver: TranscriptSummary | null = null;

  const change = (changed: Partial<SummaryEditorState>) => set({ ...state(), ...changed });

  function readAgain(): void {
    if (state().read.is === 'failed') change({ read: { is: 'loading' } });
    cancelTheNextRead?.();
    latest.to(transcripts.readTheSummary(meetingId), take, (failure) => {
      sessionProblem(failure);
      if (state().read.is !== 'loaded') {
        change({ read: { is: 'failed', message: failureInWords(failure) } });
      }
      followWhileLive();
    });
  }

  function take(summary: TranscriptSummary | null): void {
    change({ read: { is: 'loaded', summary } });
    followWhileLive();
  }

  function followWhileLive(): void {
    if (isLive)
      cancelTheNextRead = timers.after(LIVE_TRANSCRIPT_READ_EVERY_MILLISECONDS, readAgain);
  }

  /** `seen` is the summary that was typed over, or that is to be published. */
  function send(what: SummaryChange, seen: TranscriptSummary, text: string): void {
    if (text.trim() === '') {
      changes.say({ text: MESSAGE_EMPTY, isRefusal: true });
      return;
    }
    changes.run(what, async () => {
      const { now, isSaved } = await saveOver(seen, text);
      // The change is shown at once, as the read that follows it may fail.
      change({
        read: { is: 'loaded', summary: now },
        ...(isSaved && what === 'save' && { typed: null }),
      });
      // Without a summary, nothing new has been seen. The next one must not be saved over unread.
      if (now !== null) typedOver = now;
      if (isSaved) return savedText(what, seen);
      return now === null ? giveBack(what, text) : changedByBoth(what, seen, now);
    });
  }

  function refusalText(failure: unknown, what: SummaryChange): string {
    sessionProblem(failure);
    // This message is complete: it says what somebody else changed.
    if (failure instanceof ChangedByBoth && what === 'save') return failure.message;
    return failureInWords(failure) + NOT_DONE[what];
  }

  /** Gives the summary as it is after that, or null if the meeting has none any more. */
  async function saveOver(
    seen: TranscriptSummary,
    text: string,
  ): Promise<{ now: TranscriptSummary | null; isSaved: boolean }> {
    const { now, changedByBoth } = await saveAmongMany({
      seen: new Map([[SUMMARY, seen]]),
      wanted: new Map([[SUMMARY, { text, councilSaved: true, held: false }]]),
      async read() {
        const summary = await transcripts.readTheSummary(meetingId);
        return new Map(summary && [[SUMMARY, summary]]);
      },
      send: () => transcripts.saveTheSummary(meetingId, text),
      isTheSame: (one, other) => one.text === other.text && one.held === other.held,
    });
    return { now: now.get(SUMMARY) ?? null, isSaved: changedByBoth.length === 0 };
  }

  changes.subscribe(() => change(changes.state()));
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
      // A text that is the same as the summary isn't kept, so that it follows a colleague's change.
      change({ typed: text === summary?.text ? null : text });
    },
    save() {
      const { read, typed } = state();
      if (read.is !== 'loaded' || read.summary === null || typed === null) return;
      // While somebody types, they don't see a colleague's new text, but they do see whether the
      // summary is held back.
      const { held } = read.summary;
      send('save', { ...(typedOver ?? read.summary), held }, typed);
    },
    publish() {
      const { read } = state();
      if (read.is !== 'loaded' || read.summary === null) return;
      send('publish', read.summary, read.summary.text);
    },
    end() {
      changes.end();
      latest.forget();
      cancelTheNextRead?.();
    },
  };
}

const SUMMARY = 'summary';

function savedText(what: SummaryChange, { held }: TranscriptSummary): string {
  if (what === 'publish') return MESSAGE_PUBLISHED;
  return held ? MESSAGE_SAVED_AND_PUBLISHED : MESSAGE_SAVED;
}

/** The field goes with the summary, so what was typed is given back. */
function giveBack(what: SummaryChange, typed: string): void {
  if (what === 'publish') return;
  throw new ChangedByBoth(
    `This meeting has no summary any more, so yours was not saved. It said ${quotedLast(typed)}`,
  );
}

function changedByBoth(
  what: SummaryChange,
  seen: TranscriptSummary,
  now: TranscriptSummary,
): string {
  if (what === 'publish') {
    if (now.held) throw new ChangedByBoth(MESSAGE_ANOTHER_NOW);
    return MESSAGE_ANOTHER_PUBLISHED;
  }
  const sentences = [
    now.text !== seen.text && `The summary is now ${quotedLast(now.text)}`,
    now.held && !seen.held && 'It is held back from the public, as a line was taken out.',
    !now.held && seen.held && 'The public can read it again.',
  ].filter((sentence) => sentence !== false);
  throw new ChangedByBoth(changedByBothText(...sentences));
}
