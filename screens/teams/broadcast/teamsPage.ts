/** The props and helpers that the pages of a broadcast in Teams share. */
import type { Account } from '../../vorbels/account/sessionDetails.ts';
import type { StreamedMeetingStep } from '../../broadcast/anotherSystem/streamedMeeting.ts';
import type { TeamsBroadcastActions, TeamsBroadcastState } from './teamsBroadcast.ts';

export type TeamsPageProps = {
  council: Account;
  state: TeamsBroadcastState;
  actions: TeamsBroadcastActions;
  /** `asked` is true when a press was lost with the session. */
  onSessionLost: (asked?: boolean) => void;
};

/**
 * The state of a button that begins a step: pending during that step, and disabled during any
 * other.
 */
export function stepButton(busy: StreamedMeetingStep | null, step: StreamedMeetingStep) {
  return { isPending: busy === step, isDisabled: busy !== null && busy !== step };
}
