/** Decides which screen the Broadcast page shows. */
import type { AnotherSystemBroadcastState } from '../anotherSystem/anotherSystemBroadcast.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { BROADCAST_STEPS_IN_WORDS } from '../words/steps.ts';

export type BroadcastScreen =
  | 'cannotBroadcast'
  | 'otherCouncil'
  | 'preparedElsewhere'
  | 'liveElsewhere'
  | 'stopped'
  | 'recordings'
  | 'step'
  | 'chooseMeeting'
  | 'prepared'
  | 'live'
  | 'sendingAfterTheStop'
  | 'resuming'
  | 'recordingOnly';

type ThisDevice = Pick<BroadcastControllerState, 'canCapture' | 'capture' | 'after' | 'busy'>;

export function whichScreen(
  { canCapture, capture, after, busy }: ThisDevice,
  elsewhere: Pick<AnotherSystemBroadcastState, 'phase' | 'busy'>,
  council: string,
): BroadcastScreen {
  if (!canCapture) return 'cannotBroadcast';
  if (capture.phase !== 'idle') {
    // A meeting of another council that is stopped already must not ask for a Stop.
    if (capture.toSendAfterTheStopSeconds !== undefined) return 'sendingAfterTheStop';
    return capture.council === council ? capture.phase : 'otherCouncil';
  }
  if (elsewhere.phase === 'prepared') return 'preparedElsewhere';
  if (elsewhere.phase === 'live') return 'liveElsewhere';
  if (after?.shows === 'recordings') return 'recordings';
  if (stepInWords(busy) !== null) return 'step';
  if (after?.shows === 'stopped') return 'stopped';
  return stepInWords(elsewhere.busy) === null ? 'chooseMeeting' : 'step';
}

/** Gives null for a step that has no words here. */
export function stepInWords(step: string | null): string | null {
  const words: Partial<Record<string, string>> = BROADCAST_STEPS_IN_WORDS;
  return words[step ?? ''] ?? null;
}
