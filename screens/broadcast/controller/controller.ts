/** What every module of the broadcast controller is given. */
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import type { BroadcastControllerParts } from './controllerParts.ts';
import type { Known } from './known/known.ts';

export type Controller = {
  readonly parts: BroadcastControllerParts;
  readonly known: Known;
  /** Call it after each change of `known`: the page is told, and what follows from it begins. */
  changed(): void;
};

export function isOurs({ parts, known }: Controller): boolean {
  return known.status.council === parts.council;
}

export function isOursAnd(
  { parts }: Controller,
  status: DeviceCaptureStatus,
  phase: string,
): boolean {
  return status.phase === phase && status.council === parts.council;
}

/** For what nobody waits for, and which is tried again or can't be mended. */
export function ignoringFailure(work: Promise<unknown> | undefined): void {
  work?.catch(() => {});
}
