/** What the controls say of a meeting on air. */
import type { CaptureWarning } from '../../../protocol/captureProtocol.ts';
import { warningsInWords } from '../checks/CaptureWarnings.tsx';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { BROADCAST_STEPS_IN_WORDS } from '../words/steps.ts';

export function pauseUnderWay({ busy }: BroadcastControllerState): string | null {
  return busy === 'pausing' || busy === 'endingThePause' ? BROADCAST_STEPS_IN_WORDS[busy] : null;
}

/** Nothing is heard: it is said in the head. */
export function isAnAlarm(warning: CaptureWarning): boolean {
  return warning === 'inputUnplugged' || warning === 'noInputChosen';
}

export function warningsBelowTheHead({
  warnings,
}: BroadcastControllerState['capture']): CaptureWarning[] {
  return warnings.filter((warning) => !isAnAlarm(warning));
}

/** For the tab of the controls, while another is open. */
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
