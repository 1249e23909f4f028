/** What every module of the broadcast controller is given. */
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import type { BroadcastControllerParts } from './controllerParts.ts';
import type { Held } from './controllerState.ts';

export type Controller = {
  readonly parts: BroadcastControllerParts;
  readonly held: Readonly<Held>;
  /** Call it after each change of `held`: the page is told, and what follows from it begins. */
  changed(): void;
};

export function isOurs({ parts, held }: Controller): boolean {
  return held.status.council === parts.council;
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
