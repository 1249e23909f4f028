/*
 * Turns a code from an email into a way to sign in, by a new password or by a Microsoft account.
 * Both ways read the same code field and clean its text with invitationFromText before use. Each
 * has a message of its own, and starting either one clears the other's, so that only the latest
 * attempt is spoken of. The Microsoft button stands outside the form, so its handler checks the
 * code itself.
 */
import { type ReactElement, useRef, useState } from 'react';
import { Button, Form, FormMessage, Screen, TextField, useAction } from '../../kit/index.ts';
import type { SessionActions, SessionState } from '../state/appSession.ts';
import { MicrosoftOtherWay } from './MicrosoftOtherWay.tsx';
import { invitationFromText, invitationProblem, passwordProblem } from './signInRules.ts';

export type JoinWithCodeScreenProps = {
  state: Extract<SessionState, { status: 'joining' }>;
  actions: Pick<SessionActions, 'join' | 'joinWithMicrosoft' | 'showSignIn'>;
};

export function JoinWithCodeScreen({ state, actions }: JoinWithCodeScreenProps): ReactElement {
  const [code, setCode] = useState(state.invitation);
  const [password, setPassword] = useState('');
  // Only compared with the first password by its field's validate. It is not sent.
  const [again, setAgain] = useState('');
  const [failure, setFailure] = useState<string | null>(null);
  // Starts with the problem that the state brings, if there is one. The number becomes the key of
  // the message, so a higher number makes React build the message anew.
  const [microsoft, setMicrosoft] = useState({ message: state.problem, number: 0 });
  const codeField = useRef<HTMLDivElement>(null);
  const { running, run } = useAction();
  const isJoining = running !== null;

  function join(): void {
    setFailure(null);
    setMicrosoft({ message: null, number: 0 });
    // The spaces and line breaks that come with a copied code are taken out here. The field itself
    // keeps the text as it was pasted. The password goes as typed.
    run(async () => setFailure(await actions.join(invitationFromText(code), password)));
  }

  function joinWithMicrosoft(): void {
    setFailure(null);
    const invitation = invitationFromText(code);
    // An empty code needs its own test, because invitationProblem finds nothing wrong with an
    // empty string. Without it, the Microsoft way would start with no code.
    const problem =
      invitation === '' ? 'Put the code from your email in first.' : invitationProblem(invitation);
    if (problem === null) {
      actions.joinWithMicrosoft(invitation);
      return;
    }
    // Pressing twice with an empty field gives the same sentence with the numbers 1 and 2, so the
    // second one is also a new message.
    setMicrosoft(({ number }) => ({ message: problem, number: number + 1 }));
    // The ref holds the div around the field, so the input has to be looked up inside it.
    codeField.current?.querySelector('input')?.focus();
  }

  return (
    <Screen
      alone
      title="Use the code from your email"
      footer={
        <Button variant="quiet" onPress={actions.showSignIn}>
          I already have a password
        </Button>
      }
    >
      <div className="form">
        <p>
          Your code came by email: an invitation from whoever added you, or a code to choose a new
          password that you or an Admin asked for. Choose the password you will sign in with, or
          join with your council's Microsoft account and sign in with that from now on.
        </p>
        <Form onSend={join}>
          <TextField
            ref={codeField}
            label="Code from your email"
            autoComplete="one-time-code"
            plainText
            monospace
            isRequired
            value={code}
            onChange={setCode}
            validate={invitationProblem}
          />
          <TextField
            label="Choose a password"
            description="At least 10 characters."
            type="password"
            autoComplete="new-password"
            isRequired
            value={password}
            onChange={setPassword}
            validate={passwordProblem}
          />
          <TextField
            label="Type the password again"
            type="password"
            autoComplete="new-password"
            isRequired
            value={again}
            onChange={setAgain}
            validate={(typed) => (typed === password ? null : 'The two passwords are different.')}
          />
          <FormMessage message={failure} />
          <Button type="submit" variant="primary" isPending={isJoining}>
            {isJoining ? 'Joining…' : 'Join and sign in'}
          </Button>
        </Form>
        <MicrosoftOtherWay
          label="Join with Microsoft"
          message={microsoft.message}
          messageNumber={microsoft.number}
          isDisabled={isJoining}
          onPress={joinWithMicrosoft}
        />
      </div>
    </Screen>
  );
}
