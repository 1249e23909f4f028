/** What happens when the computer wakes, besides telling the capture. */
import { PUSHES } from '../../../protocol/bridge.ts';
import type { FinishingWatch } from '../children/finishingWatch.ts';
import type { QuestionWatch } from '../children/questionLeftTwelveHours.ts';
import type { PowerMonitor } from '../runtime/desktopRuntime.ts';

export type WakesParts = {
  readonly finishingWatch: Pick<FinishingWatch, 'cutAndRunAgain'>;
  readonly questionWatch: Pick<QuestionWatch, 'computerWoke'>;
  readonly screens: { push(channel: string, value: unknown): void };
};

/**
 * Gives back nothing to remove the listener with, so it is meant to be called once for a power
 * monitor.
 */
export function followTheWakes(
  power: Pick<PowerMonitor, 'on'>,
  { finishingWatch, questionWatch, screens }: WakesParts,
): void {
  power.on('resume', () => {
    // The three steps run in this order within one turn, so one that throws keeps those after it
    // from running.
    screens.push(PUSHES.onWaking, null);
    finishingWatch.cutAndRunAgain();
    questionWatch.computerWoke();
  });
}
