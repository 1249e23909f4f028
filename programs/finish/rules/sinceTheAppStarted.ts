/**
 * What is known of the recordings only while the application runs. The main process keeps the
 * failed joins and the log lines written only once, and hands them to the next finishing process.
 * The rest ends with its process.
 */
import type { Remembered } from '../../../protocol/finishMessages.ts';
import { NOBODY } from '../../../protocol/finishProtocol.ts';

export type JoinsWantingDiskSpace = {
  refused(recording: string, atClock: number): void;
  /** True when its join was refused for lack of disk space less than an hour ago. */
  waiting(recording: string, nowClock: number): boolean;
};

export type RememberedSinceTheAppStarted = {
  joinFailed(recording: string): void;
  joinFailedSinceTheAppStarted(recording: string): boolean;
  /** Takes the key of a log line. True the first time since the application started. */
  noteSaid(what: string): boolean;
  /** Takes in what the main process has already, which is not told to it again. */
  takeIn(failed: readonly string[], saidBefore: readonly string[]): void;
  joinsFailed(): string[];
};

export type RecordingsBeingSent = {
  began(recording: string, asPerson: number): void;
  ended(recording: string): void;
  /** The person as whom the recording is being sent, or NOBODY. */
  goingAs(recording: string): number;
  isGoing(recording: string): boolean;
  bytesWritten(recording: string, bytes: number): void;
  /** How much of the recording has gone, counting the request under way. */
  bytesWrittenOf(recording: string): number;
};

const A_JOIN_WANTING_DISK_SPACE_IS_TRIED_AGAIN_AFTER_MILLISECONDS = 3_600_000;

export function createJoinsWantingDiskSpace(): JoinsWantingDiskSpace {
  const refusedAtClock = new Map<string, number>();
  return {
    refused: (recording, atClock) => void refusedAtClock.set(recording, atClock),
    waiting(recording, nowClock) {
      const since = nowClock - (refusedAtClock.get(recording) ?? -Infinity);
      // A clock set back could otherwise keep the join waiting for as long as it was set back by.
      if (since >= 0 && since < A_JOIN_WANTING_DISK_SPACE_IS_TRIED_AGAIN_AFTER_MILLISECONDS)
        return true;
      refusedAtClock.delete(recording);
      return false;
    },
  };
}

export function rememberedSinceTheAppStarted(
  tell: (remembered: Remembered) => void,
): RememberedSinceTheAppStarted {
  const joinsFailed = new Set<string>();
  const said = new Set<string>();
  return {
    joinFailed(recording) {
      if (joinsFailed.has(recording)) return;
      joinsFailed.add(recording);
      tell({ kind: 'joinFailed', recording });
    },
    joinFailedSinceTheAppStarted: (recording) => joinsFailed.has(recording),
    noteSaid(what) {
      if (said.has(what)) return false;
      said.add(what);
      tell({ kind: 'said', what });
      return true;
    },
    takeIn(failed, saidBefore) {
      for (const recording of failed) joinsFailed.add(recording);
      for (const what of saidBefore) said.add(what);
    },
    joinsFailed: () => [...joinsFailed],
  };
}

export function createSendingNow(
  tell: (recording: string, isGoing: boolean) => void,
): RecordingsBeingSent {
  const going = new Map<string, { readonly asPerson: number; bytesWritten: number }>();
  return {
    began(recording, asPerson) {
      going.set(recording, { asPerson, bytesWritten: 0 });
      tell(recording, true);
    },
    ended(recording) {
      if (going.delete(recording)) tell(recording, false);
    },
    goingAs: (recording) => going.get(recording)?.asPerson ?? NOBODY,
    isGoing: (recording) => going.has(recording),
    bytesWritten(recording, bytes) {
      const send = going.get(recording);
      if (send !== undefined) send.bytesWritten = bytes;
    },
    bytesWrittenOf: (recording) => going.get(recording)?.bytesWritten ?? 0,
  };
}
