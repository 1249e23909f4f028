/** The council's control row as vorbels last gave it, and what else its reads have shown. */
import {
  isStreamingOrPaused,
  liveMeetingId,
  type ControlRow,
} from '../../../../protocol/controlRow.ts';

type Written = {
  now: ControlRow | null;
  /** Reads are numbered, so that an old answer never replaces a newer one or undoes a change. */
  reads: number;
  taken: number;
  /**
   * The recordings' generation when the row was asked for. An older row can't decide that a meeting
   * is over.
   */
  generation: number;
  /** The first start: the end of a pause gives the row a new one, and the broadcast goes on. */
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

/** Gives the new read's number. */
export function askForTheRow(row: Written): number {
  row.reads += 1;
  return row.reads;
}

export function keepTheRow(row: Written, read: number, now: ControlRow, generation: number): void {
  if (isStreamingOrPaused(now)) {
    const goesOn = row.now !== null && liveMeetingId(row.now) === liveMeetingId(now);
    if (!goesOn) row.startedAtVorbelsMs = null;
    row.startedAtVorbelsMs ??= now.startedAtMs;
  }
  row.taken = read;
  row.now = now;
  row.generation = generation;
}

/**
 * After a change the row isn't known until it is read again. Answers that are still on their way
 * are too old.
 */
export function forgetTheRow(row: Written): void {
  row.now = null;
  row.taken = row.reads + 1;
}

export function noteWhenItFirstStarted(row: Written, startedAtVorbelsMs: number): void {
  row.startedAtVorbelsMs = startedAtVorbelsMs;
}

/** A meeting that is only prepared has not started, and one that is started again has a new start. */
export function forgetWhenItStarted(row: Written): void {
  row.startedAtVorbelsMs = null;
}

/** Even with public broadcast on, vorbels may fail to start the stream to listeners. */
export function noteWhetherListenersCanHear(row: Written, canHear: boolean): void {
  row.listenersCannotHear = !canHear;
}
