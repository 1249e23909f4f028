/**
 * Joins the recordings that the screens have finished, so that the officer need not wait for a run.
 * They are joined one after another, and never while a run joins or checks one.
 */
import { messageOf } from '../../shared/errors.ts';
import type { MessageFromTheFinishing } from '../../../protocol/finishMessages.ts';
import { createTurns } from '../../shared/turns.ts';
import { saysTheDiskIsTooFull } from '../job/joinStep.ts';
import { TooLittleDiskSpace, NotWhole } from '../joining/joinFailures.ts';
import {
  joinUnlessJoined,
  saysTheCheckRefused,
  saysWhatWasJoined,
  type JoinParts,
  type JoinTold,
} from '../joining/joinedRecording.ts';
import { asItStands, type RecordingInHand } from '../recordings/recordingAsItStands.ts';
import type {
  JoinsWantingDiskSpace,
  RememberedSinceTheAppStarted,
} from '../rules/sinceTheAppStarted.ts';

export type BackgroundJoins = {
  /**
   * Settles once the join is queued. A recording that is joined already, or not to be tried, gets
   * none.
   */
  readonly join: (recording: RecordingInHand) => Promise<void>;
  /** True while the application runs for a join that failed, and for an hour when the disk is full. */
  readonly isNotToBeTriedNow: (id: string) => boolean;
  /** True for a join that is queued or under way, here or in a run. */
  readonly isBeingJoined: (id: string) => boolean;
  /** Tells the main process of a run's own join. */
  readonly toldOf: (id: string) => JoinTold;
  /** Settles once no join is queued or under way here. */
  readonly done: () => Promise<void>;
};

export type BackgroundJoinsParts = {
  readonly joinParts: JoinParts;
  readonly remembered: RememberedSinceTheAppStarted;
  readonly wantingDiskSpace: JoinsWantingDiskSpace;
  /** The calendar clock. */
  readonly clock: () => number;
  readonly tell: (message: MessageFromTheFinishing) => void;
};

export function createBackgroundJoins(parts: BackgroundJoinsParts): BackgroundJoins {
  const { joinParts, remembered, wantingDiskSpace, clock, tell } = parts;
  const { log } = joinParts;
  const beingJoined = new Set<string>();
  const inTurn = createTurns();
  let last = Promise.resolve();

  function isNotToBeTriedNow(id: string): boolean {
    return remembered.joinFailedSinceTheAppStarted(id) || wantingDiskSpace.waiting(id, clock());
  }

  async function joinOne({ id, folder, notes }: RecordingInHand): Promise<void> {
    tell({ kind: 'joinBegun', recording: id });
    let failed = false;
    try {
      const joined = await joinUnlessJoined(folder, notes, joinParts);
      if (joined !== null) log(saysWhatWasJoined(id, joined));
    } catch (error) {
      failed = !(error instanceof TooLittleDiskSpace);
      if (error instanceof TooLittleDiskSpace) {
        wantingDiskSpace.refused(id, clock());
        log(saysTheDiskIsTooFull(id, error));
      } else {
        const refused = error instanceof NotWhole;
        log(refused ? saysTheCheckRefused(id, error) : `could not join ${id}: ${messageOf(error)}`);
        // The main process isn't told here, as it learns of the failure from the join's end.
        remembered.takeIn([id], []);
      }
    }
    takeTheEnd(id, failed);
  }

  function takeTheEnd(id: string, failed: boolean): void {
    beingJoined.delete(id);
    tell({ kind: 'joinEnded', recording: id, failed });
    tell({ kind: 'recordingsChanged' });
  }

  return {
    async join(recording) {
      const { id } = recording;
      const { joinedBytes, joinFailedForGood } = await asItStands(recording);
      if (joinedBytes !== null || joinFailedForGood || isNotToBeTriedNow(id)) return;
      if (beingJoined.has(id)) return;
      beingJoined.add(id);
      last = inTurn(() => joinOne(recording));
    },
    isNotToBeTriedNow,
    isBeingJoined: (id) => beingJoined.has(id),
    toldOf: (id) => ({
      began() {
        beingJoined.add(id);
        tell({ kind: 'joinBegun', recording: id });
        tell({ kind: 'recordingsChanged' });
      },
      ended: (failed) => takeTheEnd(id, failed),
    }),
    async done() {
      let waitedFor: Promise<void>;
      do {
        waitedFor = last;
        await waitedFor;
      } while (waitedFor !== last);
    },
  };
}
