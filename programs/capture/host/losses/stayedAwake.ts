/**
 * Whether the computer stayed up and awake since the capture last ran. Only then may a meeting be
 * carried on without asking: otherwise it may have ended while nobody was there to see it.
 */
import type { PowerEventsAfter } from '../../../shared/files/powerEventsFile.ts';
import type { AnswerWantedBecause, PowerEvent } from '../../../../protocol/captureProtocol.ts';
import { areOfOneBoot, bootedAtClock } from '../../../recordings/notesClocks.ts';
import type { NotesOfARecording, ToldOf } from '../../../recordings/recordingNotes.ts';
import type { LastWoke } from '../captureHostParts.ts';
import { NO_WAKE_SINCE_BOOT } from './lastWake.ts';

export type ComputerShows = {
  readonly nowClock: number;
  readonly sinceBootMilliseconds: number;
  /** The events that the notes have not taken in. */
  readonly powerEvents: PowerEventsAfter;
  readonly lastWoke: LastWoke;
};

export type AnswerWantedReason = {
  readonly because: AnswerWantedBecause;
  readonly lostAtClock: number;
  readonly inWords: string;
};

const WHAT_IT_WAS_TOLD: Record<ToldOf, Pick<AnswerWantedReason, 'because' | 'inWords'>> = {
  sleep: { because: 'slept', inWords: 'the capture was told the computer was going to sleep' },
  computerGoingDown: {
    because: 'computerWentDown',
    inWords: 'the capture was told the computer was going down',
  },
};

const WHAT_AN_EVENT_MEANS: Record<PowerEvent, AnswerWantedBecause> = {
  suspend: 'slept',
  resume: 'slept',
  shutdown: 'computerWentDown',
  sessionEnding: 'computerWentDown',
};

/** Takes the notes as they were read: the first write would say that the capture ran until now. */
export function whyAnAnswerIsWanted(
  notes: NotesOfARecording,
  shows: ComputerShows,
): AnswerWantedReason | null {
  const reason =
    whatTheCaptureKnew(notes) ??
    whatTheMainProcessNoted(notes, shows) ??
    whatTheSystemShows(notes, shows);
  // What came since a gap in the ticks may not be the meeting's, so the loss begins no later.
  return (
    reason && {
      ...reason,
      lostAtClock: Math.min(reason.lostAtClock, notes.gapFoundAtClock ?? Infinity),
    }
  );
}

function whatTheCaptureKnew(notes: NotesOfARecording): AnswerWantedReason | null {
  const { toldOf, gapFoundAtClock } = notes;
  if (toldOf !== null) return { ...WHAT_IT_WAS_TOLD[toldOf.what], lostAtClock: toldOf.atClock };
  if (gapFoundAtClock === null) return null;
  return {
    because: 'slept',
    lostAtClock: gapFoundAtClock,
    inWords:
      'the capture found its ticks stopped, and was lost before its connection had lived through it',
  };
}

/** An event is new by its line's number, which neither a late write nor a clock set back can hide. */
function whatTheMainProcessNoted(
  notes: NotesOfARecording,
  { powerEvents }: ComputerShows,
): AnswerWantedReason | null {
  if (powerEvents === 'cannotTell') {
    return {
      because: 'couldNotTell',
      lostAtClock: notes.lastRanAtClock,
      inWords: "the file of the computer's power events cannot be read",
    };
  }
  const { first } = powerEvents;
  if (first === null) return null;
  return {
    because: WHAT_AN_EVENT_MEANS[first.what],
    lostAtClock: first.atClock,
    inWords: `the main process noted the computer's ${first.what}, which the capture did not take in`,
  };
}

function whatTheSystemShows(
  notes: NotesOfARecording,
  { nowClock, sinceBootMilliseconds, lastWoke }: ComputerShows,
): AnswerWantedReason | null {
  const lostAtClock = notes.lastRanAtClock;
  const bootedAt = bootedAtClock(nowClock, sinceBootMilliseconds);
  if (!areOfOneBoot(bootedAt, notes.lastRanBootedAtClock)) {
    return {
      because: 'computerRestarted',
      lostAtClock,
      inWords: 'the computer has started again since the capture last ran',
    };
  }
  if (lastWoke === 'cannotTell') {
    return {
      because: 'couldNotTell',
      lostAtClock,
      inWords: 'the system cannot say when the computer last woke',
    };
  }
  if (lastWoke === NO_WAKE_SINCE_BOOT || lastWoke < lostAtClock) return null;
  return {
    because: 'wokeWhileNotRunning',
    lostAtClock,
    inWords: 'the system shows a wake since the capture last ran',
  };
}
