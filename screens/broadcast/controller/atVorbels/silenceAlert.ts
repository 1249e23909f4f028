/** Tells support when almost nothing can be heard of a meeting on air. */
import { ignoringFailure, isOursAnd, type Controller } from '../controller.ts';
import type { SilenceAlert } from '../known/known.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';

const TOLD_AGAIN_AFTER_MILLISECONDS = 600_000;

export function watchForSilence(controller: Controller): Watch {
  return {
    key: () => whileSo(isLowOnAir(controller)),
    begin: () => tellOfTheSilence(controller),
  };
}

function isLowOnAir(controller: Controller): boolean {
  const { status } = controller.known;
  const { onAir, warnings } = status;
  return (
    isOursAnd(controller, status, 'live') && onAir === 'onAir' && warnings.includes('lowLevel')
  );
}

function tellOfTheSilence(controller: Controller): void {
  const { known, parts } = controller;
  const { meetingId } = known.status;
  if (!noteAnAlertIfDue(known.silenceAlert, meetingId, parts.monotonicNow())) return;
  ignoringFailure(parts.vorbels.sendSilenceAlert(meetingId));
}

/** True for an alert that is due, which is then noted as sent. */
function noteAnAlertIfDue(last: SilenceAlert, meetingId: number, now: number): boolean {
  if (last.meetingId === meetingId && now - last.sentAt < TOLD_AGAIN_AFTER_MILLISECONDS) {
    return false;
  }
  last.meetingId = meetingId;
  last.sentAt = now;
  return true;
}
