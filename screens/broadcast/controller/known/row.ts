/** The council's control row as vorbels last gave it, and what was learnt from it on the way. */
import { isStreamingOrPaused, type ControlRow } from '../../../../protocol/controlRow.ts';

type Written = {
  now: ControlRow | null;
  /** Each read is numbered, so that an old answer never overwrites a newer one, or a change. */
  reads: number;
  taken: number;
  /** The recordings' generation when the row was asked for: only one asked for since may end a meeting. */
  generation: number;
  startedAtVorbelsMs: number | null;
  listenersCannotHear: boolean;
};

export type RowRead = Readonly<Written>;

export function noRowYet(): RowRead {
  return {
    now: null,
    reads: 0,
    taken: 0,
    generation: -1,
    startedAtVorbelsMs: null,
    listenersCannotHear: false,
  };
}

/** Gives the read's number. */
export function askForTheRow(row: Written): number {
  row.reads += 1;
  return row.reads;
}

export function keepTheRow(row: Written, read: number, now: ControlRow, generation: number): void {
  row.taken = read;
  row.now = now;
  row.generation = generation;
  if (isStreamingOrPaused(now) && now.startedAtMs !== null) {
    row.startedAtVorbelsMs = now.startedAtMs;
  }
}

/** The row has just been changed: until it is read again, and whatever is still on its way, it isn't known. */
export function forgetTheRow(row: Written): void {
  row.now = null;
  row.taken = row.reads + 1;
}

/** A meeting that is only prepared has not started. */
export function forgetWhenItStarted(row: Written): void {
  row.startedAtVorbelsMs = null;
}

/** Public broadcast may be on, and vorbels unable to start the stream to listeners. */
export function noteWhetherListenersCanHear(row: Written, canHear: boolean): void {
  row.listenersCannotHear = !canHear;
}
