/*
 * Shows one button per council and passes the uid of the pressed one to onChoose. It keeps no
 * state: the list, the choice between two explanations and busy come from the sign-in state. While
 * busy, all buttons are disabled, so no second choice can be pressed.
 */
import type { ReactElement } from 'react';
import { Button } from '../../kit/index.ts';
import { TeamsFrame } from '../TeamsFrame.tsx';
import { TEAMS_SIGN_IN_WORDS as WORDS } from '../teamsWords.ts';
import type { TeamsSignInState } from './teamsSignIn.ts';

export type TeamsChooseCouncilProps = {
  state: Extract<TeamsSignInState, { status: 'choosingCouncil' }>;
  onChoose: (uid: string) => void;
};

export function TeamsChooseCouncil({ state, onChoose }: TeamsChooseCouncilProps): ReactElement {
  const { councils, master, busy } = state;
  return (
    <TeamsFrame alone title={WORDS.chooseCouncil}>
      <div className="form">
        <p>{master ? WORDS.anyCouncil : WORDS.linkedCouncils}</p>
        <div className="form form--near">
          {councils.map(({ uid, title }) => (
            <Button key={uid} variant="primary" isDisabled={busy} onPress={() => onChoose(uid)}>
              {title || uid}
            </Button>
          ))}
        </div>
      </div>
    </TeamsFrame>
  );
}
