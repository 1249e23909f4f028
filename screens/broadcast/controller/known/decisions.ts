/** What was decided about this device's recordings, and what was done, so that nothing is done twice or given up too soon. */
import type { RecordingsDecision } from '../decisions/decideOnTheRecordings.ts';

type Written = {
  last: RecordingsDecision;
  made: number;
  /** Raised where the same facts must be decided on again. */
  asked: number;
  /** The decision that was last acted on, so that it is done once. */
  lastDone: string;
  /** Carried on by itself once, or given up. */
  alreadyTried: ReadonlySet<string>;
  /** The capture would not take them as over. */
  notFinished: ReadonlySet<string>;
  timesResumed: ReadonlyMap<string, number>;
};

export type Decisions = Readonly<Written>;

/** A recording that keeps being cut short is no longer carried on by itself. */
const CARRIED_ON_BY_ITSELF_AT_MOST = 2;

export function nothingDecidedYet(): Decisions {
  return {
    last: { do: 'nothing' },
    made: 0,
    asked: 0,
    lastDone: '',
    alreadyTried: new Set(),
    notFinished: new Set(),
    timesResumed: new Map(),
  };
}

export function keepTheDecision(decisions: Written, decision: RecordingsDecision): void {
  decisions.made += 1;
  decisions.last = decision;
}

/** The facts that it takes are the same, but not what has become of them. */
export function decideAgain(decisions: Written): void {
  decisions.asked += 1;
}

/** False when it was the last that was done. */
export function markAsDone(decisions: Written, decision: string): boolean {
  if (decision === decisions.lastDone) return false;
  decisions.lastDone = decision;
  return true;
}

export function letItBeDoneAgain(decisions: Written): void {
  decisions.lastDone = '';
}

export function noteTheCarryOn(decisions: Written, recording: string | null): void {
  decisions.lastDone = `carryOn ${recording ?? ''}`;
}

export function noteTheTry(decisions: Written, ...recordings: string[]): void {
  decisions.alreadyTried = new Set([...decisions.alreadyTried, ...recordings]);
}

export function forgetTheTry(decisions: Written, recording: string): void {
  decisions.alreadyTried = new Set([...decisions.alreadyTried].filter((id) => id !== recording));
}

export function noteThatItIsNotFinished(decisions: Written, recording: string): void {
  decisions.notFinished = new Set([...decisions.notFinished, recording]);
  decideAgain(decisions);
}

export function noteTheResume(decisions: Written, recording: string): void {
  const times = (decisions.timesResumed.get(recording) ?? 0) + 1;
  decisions.timesResumed = new Map([...decisions.timesResumed, [recording, times]]);
  if (times <= CARRIED_ON_BY_ITSELF_AT_MOST) forgetTheTry(decisions, recording);
  decideAgain(decisions);
}

/** It is live again: should it be lost once more, that is as good as for the first time. */
export function forgetTheResumes(decisions: Written, recording: string): void {
  forgetTheTry(decisions, recording);
  decisions.timesResumed = new Map([...decisions.timesResumed].filter(([id]) => id !== recording));
}
