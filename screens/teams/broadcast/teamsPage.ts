/** What the pages of a broadcast in Teams share. */
import type { Account } from '../../vorbels/account/sessionDetails.ts';
import type { StreamedMeetingStep } from '../../broadcast/anotherSystem/streamedMeeting.ts';
import type { TeamsBroadcastActions, TeamsBroadcastState } from './teamsBroadcast.ts';

export type TeamsPageProps = {
  council: Account;
  state: TeamsBroadcastState;
  actions: TeamsBroadcastActions;
  /** `asked`: by a press that came to nothing. */
  onSessionLost: (asked?: boolean) => void;
};

/** For a button that begins a step: pending while that one runs, and off while another does. */
export function stepButton(busy: StreamedMeetingStep | null, step: StreamedMeetingStep) {
  return { isPending: busy === step, isDisabled: busy !== null && busy !== step };
}
