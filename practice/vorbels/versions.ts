/** The versions of a meeting's recording, and how one is made from another. */
import {
  type KeptPiece,
  type Meeting,
  type ShownRecording,
  type Span,
  type Store,
  type Version,
  nextId,
} from '../council/store.ts';
import type { Asker } from './answers.ts';
import { inTheOriginal, inTheVersion, piecesBetween } from './keptPieces.ts';
import type { Workshop } from './workshop.ts';

export type RecordingInHand = Asker & {
  /** The meeting's id. */
  id: number;
  meeting: Meeting;
  shown: ShownRecording;
  versions: Version[];
  original: Version;
  /** The version that the meeting plays. */
  current: Version;
};

export function takeInHand(store: Store, asker: Asker, id: number): RecordingInHand | null {
  const meeting = asker.council.meetings.get(id);
  const shown = asker.council.recordings.get(id);
  if (!meeting || !shown) return null;
  // A recording that has just come is its own only version.
  shown.versions ??= [originalOf(store, shown)];
  const { versions, path } = shown;
  const [original = originalOf(store, shown)] = versions;
  const current = versions.find(({ file }) => file === path) ?? original;
  return { ...asker, id, meeting, shown, versions, original, current };
}

/**
 * The new version plays these stretches of the one in use, and a sentence in the place of each
 * pause.
 */
export async function makeAVersion(
  store: Store,
  workshop: Workshop,
  recording: RecordingInHand,
  ranges: readonly Span[],
  {
    pauses = [],
    secondMeeting = null,
  }: { pauses?: Span[]; secondMeeting?: Version['secondMeeting'] } = {},
): Promise<Version> {
  const { versions, original, current, session, person, id } = recording;
  const stretches = ranges.flatMap(([from, to]) => piecesBetween(from, to, current.kept));
  const gaps = stretches.slice(1).map(([next], at): Span => [stretches[at]?.[1] ?? 0, next]);
  const sentencePauses = [...current.sentencePauses, ...pauses].filter((pause) =>
    gaps.some((gap) => isInTheGap(pause, gap)),
  );
  const pieces = stretches.map(([from, to], at) => {
    const gap = gaps[at];
    const sentenceAfter =
      gap !== undefined && sentencePauses.some((pause) => isInTheGap(pause, gap));
    return { from, to, sentenceAfter };
  });

  const assetId = nextId(store);
  const file = `${session.council}-${id}-version-${assetId}.mp4`;
  await workshop.cut(session.council, original.file, pieces, file);
  let begins = 0;
  const kept = pieces.map(({ from, to, sentenceAfter }): KeptPiece => {
    const piece: KeptPiece = [from, to, begins];
    begins += to - from + (sentenceAfter ? workshop.sentenceMilliseconds : 0);
    return piece;
  });
  const version: Version = {
    assetId,
    file,
    kept,
    sentencePauses,
    split: secondMeeting !== null,
    secondMeeting,
    madeAtMs: Date.now(),
    madeBy: person.name,
    joined: false,
  };
  versions.push(version);
  return version;
}

/** From now on the meeting plays this version, and its agenda items start where they do there. */
export function play({ shown, meeting, current }: RecordingInHand, version: Version): void {
  shown.path = version.file;
  for (const item of meeting.agenda) {
    if (item.offset === null) continue;
    const inOriginal = inTheOriginal(item.offset * 1000, current.kept);
    item.offset = Math.round(inTheVersion(inOriginal, version.kept) / 1000);
  }
}

/** Takes along the agenda items that start after the split. */
export function secondPartOf(
  store: Store,
  { title, agenda, ...meeting }: Meeting,
  at: number,
): Meeting {
  const after = agenda.flatMap((item) =>
    item.offset !== null && item.offset * 1000 >= at
      ? [{ ...item, id: nextId(store), offset: item.offset - Math.round(at / 1000) }]
      : [],
  );
  const partTwo = `${Array.from(title).slice(0, 246).join('')} (part 2)`;
  return { ...meeting, title: partTwo, agenda: after, published: false, source: 'hand' };
}

function originalOf(store: Store, { path }: ShownRecording): Version {
  return {
    assetId: nextId(store),
    file: path,
    kept: null,
    sentencePauses: [],
    split: false,
    secondMeeting: null,
    madeAtMs: null,
    madeBy: null,
    joined: false,
  };
}

function isInTheGap([from, to]: Span, [gapFrom, gapTo]: Span): boolean {
  const middle = (from + to) / 2;
  return gapFrom <= middle && middle <= gapTo;
}
