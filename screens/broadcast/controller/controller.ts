/** What every module of the broadcast controller is given. */
import type { CapturePhase } from '../../../protocol/captureProtocol.ts';
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import type { BroadcastControllerParts } from './controllerParts.ts';
import type { Known } from './known/known.ts';

export type Controller = {
  readonly parts: BroadcastControllerParts;
  readonly known: Known;
  /**
   * Call this after each change of `known`. It tells the page and begins whatever follows from the
   * change.
   */
  changed(): void;
};

export function isOurs({ parts, known }: Controller): boolean {
  return known.status.council === parts.council;
}

export function isOursAnd(
  { parts }: Controller,
  status: DeviceCaptureStatus,
  phase: CapturePhase,
): boolean {
  return status.phase === phase && status.council === parts.council;
}

/** For work that nobody waits for, and whose failure needs no answer. */
export function ignoringFailure(work: Promise<unknown> | undefined): void {
  work?.catch(() => {});
}
