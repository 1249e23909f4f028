/** What always holds, whatever happens to the recordings of a computer. */
import { existsSync } from 'node:fs';
import { isReleased } from '../../../programs/finish/notes/sendingNotes.ts';
import { asItStands, meetingKey, type Known, type Upload } from './knownRecordings.ts';
import type { OnAir, ShownRecording } from './simulatedVorbels.ts';

/**
 * Holds the behaviour of a simulated life against fixed rules and remembers every breach. The
 * simulation calls in at requests, stops and sent bytes, and a rule that fails adds its text to
 * one shared list instead of throwing. Asking for what is broken also checks which folders have
 * gone from the disk, then gives the oldest entry, so a breach stays reported. The recordings,
 * uploads and told answers are read live, which is why stops and bytes must be reported before a
 * server acts on them.
 */
export type Promises = {
  /** Called when a request is made. */
  asksWhile(lineIsTheMeetings: boolean): void;
  /** Called before vorbels takes a stop. */
  stopOf(onAir: OnAir): void;
  /** Called when bytes are on their way to ve-zevoda. */
  bytesFor(upload: Upload, recording: string): void;
  arrivedWhole(upload: Upload): void;
  /** Gives the first promise that is broken by now, or null. */
  broken(): string | null;
  hasArrived(recording: Known): boolean;
};

export type PromisesParts = {
  readonly now: () => number;
  readonly known: readonly Known[];
  readonly uploads: ReadonlyMap<string, Upload>;
  /** What the program was last told of a meeting's recording, by the meeting's key. */
  readonly toldOf: ReadonlyMap<string, ShownRecording | null>;
  /** The starts of the broadcasts of which Wowza has a recording. */
  readonly recordedByWowza: ReadonlySet<number>;
};

const HOUR = 3_600_000;
/**
 * Past this age a broadcast may be stopped even if nothing on the disk says that its recording is
 * over.
 */
const ABANDONED_AFTER = 12 * HOUR;
const KEPT_FOR = 30 * 24 * HOUR;
const ANOTHER_BROADCAST_BEGINS_AFTER = 5000;

const keyOf = ({ council, meeting }: Upload) => meetingKey(council, meeting ?? 0);

export function createPromises(parts: PromisesParts): Promises {
  const { now, known, uploads, toldOf, recordedByWowza } = parts;
  const found: string[] = [];
  const expect = (promise: string, holds: boolean) => {
    if (!holds) found.push(promise);
  };

  // Only a whole upload counts: with 99 of 100 bytes there, the recording has not arrived. One
  // that still waits to be passed on does count.
  function hasArrived({ id }: Known): boolean {
    return [...uploads.values()].some(
      ({ recording, offset, length }) => recording === id && offset === length,
    );
  }

  /** False when the program was told that the upload has gone, truly or not. */
  function isSentAlready(id: string, upload: Upload): boolean {
    // Another upload need not be whole to count. It must be by the same person for the same
    // meeting, so a second person may send the recording again.
    return [...uploads.values()].some(
      (another) =>
        another !== upload &&
        another.recording === id &&
        another.person === upload.person &&
        keyOf(another) === keyOf(upload) &&
        !another.isSaidToHaveGone,
    );
  }

  function wasToldOfALaterBroadcast({ notes, beganAt, endedAt }: Known, key: string): boolean {
    // The length is measured on this computer's clock and added to the broadcast's own start, so
    // the two clocks need not agree. A start of 1,000,000 and a length of 60,000 give 1,065,000;
    // only a broadcast told to have begun after that is a later one.
    const later = notes.startedAtMs + endedAt - beganAt + ANOTHER_BROADCAST_BEGINS_AFTER;
    // Without a start of its own a recording cannot be compared, and a told recording without a
    // start counts as 0, so neither breaks the promise.
    return notes.startedAtMs > 0 && (toldOf.get(key)?.beganAtMs ?? 0) > later;
  }

  return {
    asksWhile: (isTheMeetings) => expect("the line is the meeting's", !isTheMeetings),
    stopOf({ action, startedAtMs }) {
      if (action === 'offline') return;
      // A broadcast is matched by its start alone. If no recording here has that start, the stop
      // breaks the promise.
      const its = known.find(({ notes }) => notes.lastStartedAtMs === startedAtMs);
      const isOverHere =
        its !== undefined && (asItStands(its).isOver || now() - its.beganAt > ABANDONED_AFTER);
      expect('a stop ends only a broadcast that is over here', isOverHere);
    },
    bytesFor(upload, id) {
      if (upload.meeting === null) return;
      const recording = known.find((one) => one.id === id);
      if (recording === undefined) throw new Error(`nobody knows of ${id}`);
      const { kept, key } = asItStands(recording);
      expect(`nothing is sent to the wrong council or meeting (${id})`, keyOf(upload) === key);
      expect(`what is off the list is not sent (${id})`, !recording.isSetAside);
      expect(`nothing is sent twice (${id})`, !isSentAlready(id, upload));
      // With no cut, minus infinity passes against any answer. A cut at 500 passes if the
      // officer's answer is from 600, and fails if there is none, because that too defaults to
      // minus infinity.
      const cutAtMs = toldOf.get(key)?.cutAtMs ?? -Infinity;
      const { meetingHasARecording: answeredAt = -Infinity } = kept.holdsAnswered;
      expect(`what people cut out stays out (${id})`, cutAtMs <= answeredAt);
      expect(
        `no recording takes the place of a later broadcast's (${id})`,
        isReleased(kept) || !wasToldOfALaterBroadcast(recording, key),
      );
    },
    arrivedWhole(upload) {
      const recording = known.find(({ id }) => id === upload.recording);
      if (recording === undefined) return;
      const { key } = asItStands(recording);
      expect(`nothing arrives at the wrong council (${recording.id})`, keyOf(upload) === key);
    },
    broken() {
      for (const recording of known) {
        if (recording.isRemoved || existsSync(recording.folder)) continue;
        // Marked before the checks, so that each recording is judged once, at the first call that
        // finds its folder gone.
        recording.isRemoved = true;
        const isSafe =
          recording.isSetAside ||
          recording.isBeingSetAside ||
          hasArrived(recording) ||
          recordedByWowza.has(recording.notes.startedAtMs);
        const isLongAgo = now() - recording.beganAt >= KEPT_FOR;
        expect(`nothing is removed before it is safe (${recording.id})`, isSafe && isLongAgo);
      }
      return found[0] ?? null;
    },
    hasArrived,
  };
}
