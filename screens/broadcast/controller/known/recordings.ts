/** This device's recordings as they were last read, and what of them is still to be found out. */
import type { Recording } from '../../../../protocol/finishProtocol.ts';

type Written = {
  list: readonly Recording[];
  reads: number;
  taken: number;
  /** Those read while the capture was idle. */
  toDecideOn: readonly Recording[] | null;
  unfinishedSeen: ReadonlySet<string>;
  /** Counts the times that an unfinished recording was seen first. */
  generation: number;
  /** A broadcast was just cut short, and is most likely to go on by them. */
  awaitedAfterALoss: boolean;
  /** When each was first seen being sent, by the monotonic clock. */
  seenBeingSent: ReadonlyMap<string, number>;
  /** Whether vorbels knows each council that they name. */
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
    awaitedAfterALoss: false,
    seenBeingSent: new Map(),
    councils: new Map(),
  };
}

/** Gives the read's number. */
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

/** Whether one of them is unfinished that was not so before. */
export function decideOnThem(recordings: Written, council: string): boolean {
  const unfinished = recordings.list
    .filter((recording) => recording.council === council && !recording.over)
    .map(({ id }) => id);
  const isOneNew = unfinished.some((id) => !recordings.unfinishedSeen.has(id));
  if (isOneNew) judgeThemByANewRow(recordings);
  recordings.unfinishedSeen = new Set(unfinished);
  recordings.toDecideOn = recordings.list;
  recordings.awaitedAfterALoss = false;
  return isOneNew;
}

/** The capture is busy: they are decided on once they were read with it idle again. */
export function decideOnNoneOfThem(recordings: Written): void {
  recordings.toDecideOn = null;
  recordings.unfinishedSeen = new Set();
  recordings.awaitedAfterALoss = false;
}

/** A capture that crashed takes a moment until it says what it holds, and no other meeting is to begin. */
export function awaitThemAfterALoss(recordings: Written, areAwaited: boolean): void {
  recordings.awaitedAfterALoss = areAwaited;
}

/** What vorbels said until now says nothing of them any more. */
export function judgeThemByANewRow(recordings: Written): void {
  recordings.generation += 1;
}

export function noteWhatIsBeingSent(recordings: Written, monotonicNow: number): void {
  const isNew = ({ id, sending }: Recording) =>
    sending === 'going' && !recordings.seenBeingSent.has(id);
  const seen = recordings.list.filter(isNew).map(({ id }) => [id, monotonicNow] as const);
  recordings.seenBeingSent = new Map([...recordings.seenBeingSent, ...seen]);
}

/** Without an answer a council is asked about again when the list next changes. */
export function noteWhetherKnown(
  recordings: Written,
  council: string,
  isKnown: boolean | 'asking' | null,
): void {
  const others = [...recordings.councils].filter(([other]) => other !== council);
  recordings.councils = new Map(isKnown === null ? others : [...others, [council, isKnown]]);
}
