/**
 * This device's recordings as they were last read, and what is still to be found out about them.
 */
import type { Recording } from '../../../../protocol/finishProtocol.ts';

type Written = {
  list: readonly Recording[];
  reads: number;
  taken: number;
  /** The recordings as read while the capture was idle. */
  toDecideOn: readonly Recording[] | null;
  unfinishedSeen: ReadonlySet<string>;
  /** Counts how often a new unfinished recording appeared. */
  generation: number;
  /**
   * Set while a broadcast that was cut short, just now or before this page began, may have a
   * recording that has yet to be read.
   */
  awaited: 'atTheStart' | 'afterALoss' | null;
  /** When each recording was first seen being sent, by the monotonic clock. */
  seenBeingSent: ReadonlyMap<string, number>;
  /** Whether vorbels knows the council that a recording names. */
  councils: ReadonlyMap<string, boolean | 'asking'>;
};

export type RecordingsRead = Readonly<Written>;

export function noRecordingsYet(): RecordingsRead {
  return {
    list: [],
    reads: 0,
    taken: 0,
    toDecideOn: null,
    unfinishedSeen: new Set(),
    generation: 0,
    awaited: 'atTheStart',
    seenBeingSent: new Map(),
    councils: new Map(),
  };
}

/** Gives the new read's number. */
export function askForTheRecordings(recordings: Written): number {
  recordings.reads += 1;
  return recordings.reads;
}

export function keepTheRecordings(
  recordings: Written,
  read: number,
  list: readonly Recording[],
): void {
  recordings.taken = read;
  recordings.list = list;
}

/** Gives whether a recording is unfinished that wasn't among the unfinished ones before. */
export function decideOnThem(recordings: Written, council: string): boolean {
  const unfinished = recordings.list
    .filter((recording) => recording.council === council && !recording.over)
    .map(({ id }) => id);
  const isOneNew = unfinished.some((id) => !recordings.unfinishedSeen.has(id));
  if (isOneNew) judgeThemByANewRow(recordings);
  recordings.unfinishedSeen = new Set(unfinished);
  recordings.toDecideOn = recordings.list;
  recordings.awaited = null;
  return isOneNew;
}

/** While the capture is busy nothing is decided. The recordings are read again once it is idle. */
export function decideOnNoneOfThem(recordings: Written): void {
  recordings.toDecideOn = null;
  recordings.unfinishedSeen = new Set();
  recordings.awaited = null;
}

/**
 * After a crash the capture needs a moment to find its recording. Until then no other meeting may
 * begin.
 */
export function awaitThemAfterALoss(recordings: Written): void {
  recordings.awaited = 'afterALoss';
}

export function awaitThemNoLonger(recordings: Written): void {
  recordings.awaited = null;
}

/** From now on, only a row that is asked for later can decide about the recordings. */
export function judgeThemByANewRow(recordings: Written): void {
  recordings.generation += 1;
}

export function noteWhatIsBeingSent(recordings: Written, monotonicNow: number): void {
  const isNew = ({ id, sending }: Recording) =>
    sending === 'going' && !recordings.seenBeingSent.has(id);
  const seen = recordings.list.filter(isNew).map(({ id }) => [id, monotonicNow] as const);
  recordings.seenBeingSent = new Map([...recordings.seenBeingSent, ...seen]);
}

/**
 * `isKnown` is null when there was no answer. The council is then asked about again when the list
 * changes.
 */
export function noteWhetherKnown(
  recordings: Written,
  council: string,
  isKnown: boolean | 'asking' | null,
): void {
  const others = [...recordings.councils].filter(([other]) => other !== council);
  recordings.councils = new Map(isKnown === null ? others : [...others, [council, isKnown]]);
}
