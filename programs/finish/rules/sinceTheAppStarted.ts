/**
 * What is known of the recordings only while the application runs. The main process keeps the failed
 * joins and the lines said once, as they must outlive a finishing process, and hands them to the next
 * one; the rest goes with its process.
 */
import type { Remembered } from '../../../protocol/finishMessages.ts';
import { NOBODY } from '../../../protocol/finishProtocol.ts';

export type JoinsWantingDiskSpace = {
  refused(recording: string, atClock: number): void;
  /** Its join was refused for want of disk space less than an hour ago. */
  waiting(recording: string, nowClock: number): boolean;
};

export type RememberedSinceTheAppStarted = {
  joinFailed(recording: string): void;
  joinFailedSinceTheAppStarted(recording: string): boolean;
  /** Takes a line's key: true the first time in the application's whole life. */
  noteSaid(what: string): boolean;
  /** What the main process has already, and so is not told. */
  takeIn(failed: readonly string[], saidBefore: readonly string[]): void;
  joinsFailed(): string[];
};

export type RecordingsBeingSent = {
  began(recording: string, asPerson: number): void;
  ended(recording: string): void;
  /** The person whose sign-in the bytes go with, or NOBODY. */
  goingAs(recording: string): number;
  isGoing(recording: string): boolean;
  bytesWritten(recording: string, bytes: number): void;
  /** Within the request in hand. */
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
