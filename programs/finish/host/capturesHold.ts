/**
 * Which recordings the capture process holds, as the main process last said, and which ones other
 * capture processes hold that were left running.
 */
import { programReaderFor } from '../../recordings/running/programReader.ts';
import { recordingsHeldByOthers } from '../../recordings/running/programsLeftBehind.ts';
import { countsAsBroadcasting, type HeldByTheCapture } from '../../../protocol/finishProtocol.ts';

export type CapturesHold = {
  /** Takes what the main process says. True when a broadcast has begun since it last did. */
  readonly take: (given: HeldByTheCapture) => boolean;
  readonly hasSaid: () => boolean;
  readonly isBroadcasting: () => boolean;
  /** The recording that the capture holds, or null. */
  readonly recording: () => string | null;
  /** The recordings that capture processes left running hold, looked up afresh. */
  readonly heldByOthers: () => Promise<string[]>;
  /**
   * Every recording that nothing here may touch. None while the capture has not said what it holds.
   */
  readonly untouchable: () => Promise<string[]>;
};

export function createCapturesHold(runFolder: string, log: (line: string) => void): CapturesHold {
  const reader = programReaderFor(process.platform);
  let held: HeldByTheCapture = { said: false };

  const recording = () => (held.said ? held.recording : null);
  const heldByOthers = () =>
    recordingsHeldByOthers(runFolder, reader, held.said ? held.pid : null, log);

  return {
    take(given) {
      const wasBroadcasting = countsAsBroadcasting(held);
      held = given;
      return !wasBroadcasting && countsAsBroadcasting(held);
    },
    hasSaid: () => held.said,
    isBroadcasting: () => countsAsBroadcasting(held),
    recording,
    heldByOthers,
    async untouchable() {
      if (!held.said) return [];
      const byOthers = await heldByOthers();
      // The capture's own recording is read last, as it may have begun one meanwhile.
      const own = recording();
      return own === null ? byOthers : [own, ...byOthers];
    },
  };
}
