/**
 * What was decided about this device's recordings and what was done, so that nothing is done twice
 * or given up too soon.
 */
import type { RecordingsDecision } from '../decisions/decideOnTheRecordings.ts';

type Written = {
  last: RecordingsDecision;
  made: number;
  /** Counts the requests to decide again on the same facts. */
  asked: number;
  /** The decision that was last acted on. It isn't acted on again. */
  lastDone: string;
  /** Recordings that were already carried on automatically, or given up. */
  alreadyTried: ReadonlySet<string>;
  /** Recordings that the capture refused to finish. */
  notFinished: ReadonlySet<string>;
  timesResumed: ReadonlyMap<string, number>;
};

export type Decisions = Readonly<Written>;

/** A recording that is cut short again and again is no longer carried on automatically. */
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

/** Use this when the facts are the same but an attempt has changed what can be done. */
export function decideAgain(decisions: Written): void {
  decisions.asked += 1;
}

/** Gives false if this was already the last decision acted on. */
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

/** The broadcast is live again, so its next loss is treated like the first. */
export function forgetTheResumes(decisions: Written, recording: string): void {
  forgetTheTry(decisions, recording);
  decisions.timesResumed = new Map([...decisions.timesResumed].filter(([id]) => id !== recording));
}
