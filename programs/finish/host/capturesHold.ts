/** What the capture holds, as the main process last heard it, and what others left running hold. */
import { programReaderFor } from '../../recordings/running/programReader.ts';
import { recordingsHeldByOthers } from '../../recordings/running/programsLeftBehind.ts';
import { countsAsBroadcasting, type HeldByTheCapture } from '../../../protocol/finishProtocol.ts';

export type CapturesHold = {
  /** Gives whether a broadcast has begun with it. */
  readonly take: (given: HeldByTheCapture) => boolean;
  readonly hasSaid: () => boolean;
  readonly isBroadcasting: () => boolean;
  /** The one that the capture holds, or null. */
  readonly recording: () => string | null;
  /** By capture processes left running, looked at afresh. */
  readonly heldByOthers: () => Promise<string[]>;
  /** All that nothing here may touch. None while the capture has not said what it holds. */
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
      // Read last: the capture may have begun one meanwhile.
      const own = recording();
      return own === null ? byOthers : [own, ...byOthers];
    },
  };
}
