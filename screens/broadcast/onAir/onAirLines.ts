/** Lines about a meeting on air, beside its controls. */
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import { warningsInWords } from '../checks/CaptureWarnings.tsx';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { forDuration } from '../words/afterALoss.ts';
import { listenersHearingLine } from '../words/capture.ts';
import { batteryLine, NOTHING_IS_HEARD } from '../words/checks.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { BROADCAST_STEPS_IN_WORDS } from '../words/steps.ts';
import { WITNESS_WORDS } from '../words/stopping.ts';
import type { Standing } from './lamps.ts';

export function pauseUnderWay({ busy }: BroadcastControllerState): string | null {
  return busy === 'pausing' || busy === 'endingThePause' ? BROADCAST_STEPS_IN_WORDS[busy] : null;
}

/** False if something went wrong with the pause, or vorbels has ended the broadcast meanwhile. */
export function playerTellsOfThePause({
  capture,
  captureNotAnswering,
  pauseLine,
}: Pick<BroadcastControllerState, 'capture' | 'captureNotAnswering' | 'pauseLine'>): boolean {
  return pauseLine === null && !captureNotAnswering && capture.onAir !== 'noLongerLive';
}

/** Says what is wrong and for how long, as a time alone would mean nothing. */
export function notHeardForLine({
  capture: { onAir, muted, forSeconds },
  captureNotAnswering,
}: Pick<BroadcastControllerState, 'capture' | 'captureNotAnswering'>): string | null {
  const isAsItShould = onAir === null || onAir === 'starting' || onAir === 'onAir';
  if (captureNotAnswering || muted || isAsItShould) return null;
  const isUnheard = onAir === 'notReaching' || onAir === 'notReachingListeners';
  const says = isUnheard ? listenersHearingLine(onAir, null) : WITNESS_WORDS.notConfirmed;
  return `${says} ${forDuration(forSeconds)}`;
}

/**
 * Says how this device is doing. If the capture doesn't answer, nobody knows whether it records.
 */
export function thisDeviceLine(
  {
    capture,
    captureNotAnswering,
  }: Pick<BroadcastControllerState, 'capture' | 'captureNotAnswering'>,
  standing: Standing,
): string {
  if (captureNotAnswering) return ON_AIR_WORDS.notKnown;
  const battery = batteryLine(capture.onBattery, capture.batteryPercent);
  // During a pause only silence is recorded, so the line about the recording is left out.
  if (standing === 'paused') return battery;
  return `${isRecording(capture) ? ON_AIR_WORDS.recording : ON_AIR_WORDS.notRecording} · ${battery}`;
}

/** Whether the room is recorded: not with a full disk, for example, or an unplugged microphone. */
export function isRecording(capture: BroadcastControllerState['capture']): boolean {
  const { warnings, inputs, inputInUse } = capture;
  // A tablet whose chosen microphone is unplugged takes another by itself.
  const hasAMicrophone = inputs.some(({ id }) => id === inputInUse);
  return !warnings.some((warning) =>
    warning === 'inputUnplugged'
      ? !hasAMicrophone
      : warning === 'notRecording' || isAnAlarm(warning),
  );
}

/** An alarm is a warning that is shown in the head, beside the lamp. */
export function isAnAlarm(warning: CaptureWarning): boolean {
  return NOTHING_IS_HEARD.includes(warning);
}

export function warningsBelowTheHead({
  warnings,
}: BroadcastControllerState['capture']): CaptureWarning[] {
  return warnings.filter((warning) => !isAnAlarm(warning));
}

/** True if the controls have something to report while another tab is open. */
export function needsALook(state: BroadcastControllerState, soundProblem: string | null): boolean {
  const { problem, pauseLine, listenersCannotHear, capture } = state;
  return (
    problem !== null ||
    pauseLine !== null ||
    soundProblem !== null ||
    listenersCannotHear ||
    warningsInWords(capture.warnings).length > 0
  );
}
