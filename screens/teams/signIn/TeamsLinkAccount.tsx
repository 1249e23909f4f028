/*
 * Asks for an invitation code and hands it, after invitationFromText, to onLink. Only the typed
 * text is kept here; the account, the problem and busy come from the sign-in state, which changes
 * in answer to onLink.
 */
import { type ReactElement, useState } from 'react';
import { Button, Form, FormMessage, TextField } from '../../kit/index.ts';
import { invitationFromText, invitationProblem } from '../../session/signIn/signInRules.ts';
import { TeamsFrame } from '../TeamsFrame.tsx';
import { TEAMS_SIGN_IN_WORDS as WORDS } from '../teamsWords.ts';
import type { TeamsSignInState } from './teamsSignIn.ts';

export type TeamsLinkAccountProps = {
  state: Extract<TeamsSignInState, { status: 'linkNeeded' }>;
  onLink: (invitation: string) => void;
};

export function TeamsLinkAccount({ state, onLink }: TeamsLinkAccountProps): ReactElement {
  // With a null account there is no name to warn about, so the paragraph on which account gets
  // linked is left out.
  const { account, problem, busy } = state;
  // The text outlives a refused code as long as the status stays linkNeeded, because the component
  // then stays mounted and the person can correct what was typed.
  const [code, setCode] = useState('');
  return (
    <TeamsFrame alone title={WORDS.link}>
      <div className="form">
        <p>{WORDS.linkExplained}</p>
        {account !== null && (
          <p>
            The code will be linked to <strong>{account}</strong>, the account signed in to Teams.
            If that is not the account you use for Ondraval, sign in to Teams with the right one
            first: a code can be used only once.
          </p>
        )}
        <Form onSend={() => onLink(invitationFromText(code))}>
          <TextField
            label={WORDS.code}
            name="invitation"
            autoComplete="one-time-code"
            plainText
            monospace
            isRequired
            value={code}
            onChange={setCode}
            validate={invitationProblem}
          />
          <FormMessage message={problem} />
          <Button type="submit" variant="primary" isPending={busy}>
            {busy ? WORDS.linking : WORDS.linkAndSignIn}
          </Button>
        </Form>
      </div>
    </TeamsFrame>
  );
}
