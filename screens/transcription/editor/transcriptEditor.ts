/**
 * The transcript of one meeting, corrected line by line. While the meeting is on air, new lines
 * come in and what was typed stays. If the meeting is broadcast again, what was typed goes, as it
 * belongs to none of the new lines.
 */
import type { Timers } from '../../../tools/timers.ts';
import { ChangedByBoth } from '../../kit/state/changedByMany.ts';
import { type ChangesRun, createChangeRunner } from '../../kit/state/changeRunner.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { Outcome } from '../../kit/telling/OutcomeSaid.tsx';
import { isolated } from '../../words/names.ts';
import type {
  TranscriptLine,
  TranscriptRecord,
  TranscriptionRosterMember,
} from '../client/records.ts';
import { failureInWords, isRunChanged } from '../client/transcriptionError.ts';
import { MESSAGE_BROADCAST_AGAIN } from '../client/transcripts.ts';
import type { SessionProblem } from '../client/transcriptSession.ts';
import {
  type EditedTranscript,
  isUnsaved,
  keepingWhatIsTheSame,
  nameOf,
} from './editedTranscript.ts';
import {
  saveTheLine,
  saveTheNames,
  takeOutTheLine,
  type TranscriptToSave,
} from './transcriptSaves.ts';

export type TranscriptEditorState = ChangesRun<TranscriptChange> & {
  read: { is: 'loading' } | { is: 'failed'; message: string } | LoadedTranscript;
  /** The selected line's `seq`. Null selects the first. */
  selected: number | null;
  /**
   * Counts the reads of the transcript, also those after each change, so that what is shown with it
   * can be read again too.
   */
  reads: number;
};

export type LoadedTranscript = EditedTranscript & {
  is: 'loaded';
  roster: readonly TranscriptionRosterMember[];
};

/** A change to a line, named by its `seq`, or to the speakers' names. */
export type TranscriptChange =
  | { what: 'save' | 'takeOut'; seq: number }
  | { what: 'names'; seq: null };

export type TranscriptEditor = Readable<TranscriptEditorState> & {
  readAgain(): void;
  /** Called when the recording has been transcribed: that transcript takes this one's place. */
  transcribed(): void;
  select(seq: number): void;
  typeInALine(seq: number, text: string): void;
  typeAName(speaker: number, name: string): void;
  /** `at` is the line's time as the screen shows it. */
  saveTheLine(seq: number, at: string): void;
  takeOutTheLine(seq: number, at: string): void;
  saveTheNames(): void;
  end(): void;
};

export type TranscriptEditorParts = {
  meetingId: number;
  transcripts: TranscriptToSave['transcripts'];
  sessionProblem: SessionProblem;
  timers: Timers;
};

export const LIVE_TRANSCRIPT_READ_EVERY_MILLISECONDS = 15_000;

const NOT_SAVED = ' What is not saved is still here.';
const NOT_TAKEN_OUT = ' The line has not been taken out.';

const MESSAGE_TAKEN_OUT =
  'Someone else has taken out what you were changing here, so it is not saved.';

const BROADCAST_AGAIN = { text: MESSAGE_BROADCAST_AGAIN, isRefusal: true };

const NOTHING_TYPED = {
  typedLines: new Map<number, string>(),
  typedNames: new Map<number, string>(),
};

type Changed = (loaded: LoadedTranscript) => Partial<LoadedTranscript>;

export function createTranscriptEditor(parts: TranscriptEditorParts): TranscriptEditor {
  const { meetingId, transcripts, sessionProblem } = parts;
  const changes = createChangeRunner<TranscriptChange>({
    inWords: refusalText,
    afterEach(failure) {
      if (isRunChanged(failure)) {
        changeLoaded(() => NOTHING_TYPED);
        changes.say(BROADCAST_AGAIN);
      }
      readAgain();
    },
  });
  const { state, subscribe, set } = createStore<TranscriptEditorState>({
    read: { is: 'loading' },
    selected: null,
    reads: 0,
    ...changes.state(),
  });
  const latest = createLatestAnswer();
  /** The text that was there when somebody began to type over it. */
  const seen = { lines: new Map<number, string>(), names: new Map<number, string>() };
  let cancelTheNextRead: (() => void) | null = null;
  /** True until the transcript that was made from the recording has been read. */
  let isTranscribed = false;

  const change = (changed: Partial<TranscriptEditorState>) => set({ ...state(), ...changed });
  const changeLoaded = (changed: Changed) => {
    const { read } = state();
    if (read.is === 'loaded') change({ read: { ...read, ...changed(read) } });
  };

  function readAgain(): void {
    const { read, reads } = state();
    change({ reads: reads + 1, ...(read.is === 'failed' && { read: { is: 'loading' } }) });
    cancelTheNextRead?.();
    latest.to(
      Promise.all([
        transcripts.readTheTranscript(meetingId),
        transcripts.readTranscriptionRoster(),
      ]),
      ([transcript, roster]) => take(transcript, roster),
      takeTheFailure,
    );
  }

  function readTheNewLines(): void {
    latest.to(
      transcripts.readTheTranscript(meetingId),
      (transcript) => take(transcript),
      takeTheFailure,
    );
  }

  function take(
    transcript: TranscriptRecord,
    newRoster?: readonly TranscriptionRosterMember[],
  ): void {
    const { read, outcome } = state();
    const before = read.is === 'loaded' ? read : null;
    const { typedLines, typedNames } = before ?? NOTHING_TYPED;
    const roster = newRoster ?? before?.roster ?? [];
    const isTheSame = before?.transcript.startedAt === transcript.startedAt && !isTranscribed;
    if (before === null || isTheSame) {
      const shown = before ? keepingWhatIsTheSame(before.transcript, transcript) : transcript;
      const gone = [...typedLines].filter(
        ([typed]) => !shown.lines.some(({ seq }) => seq === typed),
      );
      const left = gone.reduce((typed, [seq]) => without(typed, seq), typedLines);
      change({ read: { is: 'loaded', transcript: shown, roster, typedLines: left, typedNames } });
      const [first] = gone;
      if (first) {
        const text = MESSAGE_TAKEN_OUT + inQuotes(gone.map(([, typed]) => typed));
        changes.say({ text, isRefusal: true, change: { what: 'save', seq: first[0] } });
      }
    } else {
      // What was typed is dropped: the new lines have the old numbers, but are other lines.
      change({ read: { is: 'loaded', transcript, roster, ...NOTHING_TYPED }, selected: null });
      if (isUnsaved(before)) changes.say(isTranscribed ? whatWasTyped(before) : BROADCAST_AGAIN);
      else if (outcome?.change) changes.forget();
    }
    isTranscribed = false;
    readOnWhileMoreComes();
  }

  function takeTheFailure(failure: unknown): void {
    sessionProblem(failure);
    if (state().read.is === 'loaded') readOnWhileMoreComes();
    else change({ read: { is: 'failed', message: failureInWords(failure) } });
  }

  function readOnWhileMoreComes(): void {
    const { read } = state();
    if (read.is !== 'loaded' || !(read.transcript.live || isTranscribed)) return;
    cancelTheNextRead = parts.timers.after(
      LIVE_TRANSCRIPT_READ_EVERY_MILLISECONDS,
      readTheNewLines,
    );
  }

  /** Sends a change. `ask` gives what is to be shown once it is made. */
  function make(
    change: TranscriptChange,
    ask: (to: TranscriptToSave) => Promise<Changed>,
    made: string,
  ): void {
    const { read } = state();
    if (read.is !== 'loaded') return;
    // A read that ends during the change could bring in another broadcast's transcript.
    cancelTheNextRead?.();
    latest.forget();
    const run = read.transcript.startedAt;
    changes.run(change, async () => {
      // The change is shown at once, as the read that follows it may fail.
      changeLoaded(await ask({ transcripts, meetingId, run }));
      return made;
    });
  }

  function refusalText(failure: unknown, { what }: TranscriptChange): string {
    sessionProblem(failure);
    // This message is complete: it says what somebody else changed.
    if (failure instanceof ChangedByBoth && what !== 'takeOut') return failure.message;
    return failureInWords(failure) + (what === 'takeOut' ? NOT_TAKEN_OUT : NOT_SAVED);
  }

  changes.subscribe(() => change(changes.state()));
  readAgain();
  return {
    state,
    subscribe,
    readAgain,
    transcribed() {
      isTranscribed = true;
      const { read } = state();
      // The old lines stay only beside what is typed: nobody must take them for the new ones.
      if (read.is === 'loaded' && !isUnsaved(read)) {
        changes.forget();
        change({ read: { is: 'loading' }, selected: null });
      }
      // After a change under way, it is read again in any case.
      if (changes.state().working === null) readAgain();
    },
    select: (seq) => state().selected !== seq && change({ selected: seq }),
    typeInALine(seq, text) {
      changeLoaded(({ transcript, typedLines }) => {
        const shown = transcript.lines.find((line) => line.seq === seq)?.text ?? '';
        return { typedLines: typedOver(typedLines, seen.lines, { key: seq, text, shown }) };
      });
    },
    typeAName(speaker, name) {
      changeLoaded(({ transcript, typedNames }) => {
        const shown = nameOf(speaker, transcript.speakerNames);
        return {
          typedNames: typedOver(typedNames, seen.names, { key: speaker, text: name, shown }),
        };
      });
    },
    saveTheLine(seq, at) {
      const { read } = state();
      const text = read.is === 'loaded' ? read.typedLines.get(seq) : undefined;
      if (text === undefined) return;
      make(
        { what: 'save', seq },
        async (to) => {
          const saved = await saveTheLine(to, seen.lines, { seq, text });
          return ({ transcript, typedLines }) => ({
            transcript: withLines(transcript, (line) =>
              line.seq === seq ? [{ ...line, text: saved, corrected: true }] : [line],
            ),
            typedLines: typedLines.get(seq) === text ? without(typedLines, seq) : typedLines,
          });
        },
        `Saved the line at ${at}.`,
      );
    },
    takeOutTheLine(seq, at) {
      const { read } = state();
      const line = read.is === 'loaded' && read.transcript.lines.find((one) => one.seq === seq);
      if (!line) return;
      make(
        { what: 'takeOut', seq },
        async (to) => {
          await takeOutTheLine(to, line);
          return ({ transcript, typedLines }) => ({
            transcript: withLines(transcript, (other) => (other.seq === seq ? [] : [other])),
            typedLines: without(typedLines, seq),
          });
        },
        `Took out the line at ${at}. The summary is held back from the public until you publish it here, as it is or changed.`,
      );
    },
    saveTheNames() {
      const { read } = state();
      if (read.is !== 'loaded') return;
      const { typedNames } = read;
      make(
        { what: 'names', seq: null },
        async (to) => {
          const speakerNames = await saveTheNames(to, seen.names, typedNames);
          return ({ transcript }) => ({
            transcript: { ...transcript, speakerNames },
            typedNames: NOTHING_TYPED.typedNames,
          });
        },
        "Saved the speakers' names.",
      );
    },
    end() {
      changes.end();
      latest.forget();
      cancelTheNextRead?.();
    },
  };
}

/** Gives back what was typed, as much of it may be needed in the new transcript too. */
function whatWasTyped({ typedLines, typedNames }: LoadedTranscript): Outcome {
  const text =
    'The recording was transcribed after you opened this transcript, so your changes were not saved and have been cleared. The transcript now shows what was made from the recording.';
  return {
    text: text + inQuotes([...typedLines.values(), ...typedNames.values()]),
    isRefusal: true,
  };
}

function inQuotes(typed: readonly string[]): string {
  const quoted = typed.filter((text) => text.trim()).map((text) => `“${isolated(text)}”`);
  return quoted.length > 0 ? ` You had typed: ${quoted.join(', ')}` : '';
}

function withLines(
  transcript: TranscriptRecord,
  change: (line: TranscriptLine) => TranscriptLine[],
): TranscriptRecord {
  return { ...transcript, lines: transcript.lines.flatMap(change) };
}

function without(typed: ReadonlyMap<number, string>, seq: number): ReadonlyMap<number, string> {
  const others = new Map(typed);
  others.delete(seq);
  return others;
}

/**
 * Keeps what was typed. A text that is the same as what is shown isn't kept, so that it follows the
 * changes of others.
 */
function typedOver(
  typed: ReadonlyMap<number, string>,
  seen: Map<number, string>,
  { key, text, shown }: { key: number; text: string; shown: string },
): ReadonlyMap<number, string> {
  if ((typed.get(key) ?? shown) === shown) seen.set(key, shown);
  return text === shown ? without(typed, key) : new Map(typed).set(key, text);
}
