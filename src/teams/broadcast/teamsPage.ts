/** What the pages of a broadcast in Teams share. */
import type { Account } from '../../session/state/sessionDetails.ts';
import type { TeamsBroadcastActions } from './teamsBroadcast.ts';
import type { TeamsBroadcastState, TeamsStep } from './teamsBroadcastState.ts';

export type TeamsPageProps = {
  council: Account;
  token: string;
  state: TeamsBroadcastState;
  actions: TeamsBroadcastActions;
  onSessionLost: () => void;
};

/** For a button that begins a step: pending while that one runs, and off while another does. */
export function stepButton(busy: TeamsStep | null, step: TeamsStep) {
  return { isPending: busy === step, isDisabled: busy !== null && busy !== step };
}
