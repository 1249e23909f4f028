/*
 * Signs a person in with council, email and password, and leads to the other ways in. The fields
 * start from what the state remembers, and their text goes along to the forgotten-password screen.
 * The password attempt and the Microsoft way have separate messages, each shown beside its own
 * button. When vorbels does not answer and the capture is idle, recording on the device is offered
 * too.
 */
import { type ReactElement, useState } from 'react';
import {
  Button,
  Form,
  FormMessage,
  Screen,
  Status,
  TextField,
  useAction,
} from '../../kit/index.ts';
import type { SessionActions, SessionState } from '../state/appSession.ts';
import { MicrosoftOtherWay } from './MicrosoftOtherWay.tsx';
import { RecordOnlyPanel } from './RecordOnlyPanel.tsx';
import { CouncilField, EmailField } from './SignInFields.tsx';

export type SignInScreenProps = {
  state: Extract<SessionState, { status: 'signedOut' }>;
  isCaptureIdle: boolean;
  actions: Pick<
    SessionActions,
    'signIn' | 'signInWithMicrosoft' | 'showJoin' | 'showForgotPassword'
  >;
};

export function SignInScreen({ state, isCaptureIdle, actions }: SignInScreenProps): ReactElement {
  // Text typed earlier comes before the last council, even when it is empty. The password below
  // has no such start and must be typed each time.
  const [council, setCouncil] = useState(state.typed?.council ?? state.lastCouncil);
  const [email, setEmail] = useState(state.typed?.email ?? '');
  const [password, setPassword] = useState('');
  const [failure, setFailure] = useState<string | null>(null);
  // Taken from the state once, when the screen appears. After that it is only ever cleared, so no
  // message can repeat here and the message number below can stay 0.
  const [microsoftProblem, setMicrosoftProblem] = useState(state.problem);
  const { running, run } = useAction();
  const isSigningIn = running !== null;

  function signIn(): void {
    setFailure(null);
    // Removes an old Microsoft problem, so that it is not read as the result of this attempt.
    setMicrosoftProblem(null);
    run(async () =>
      setFailure(await actions.signIn(council.trim().toLowerCase(), email.trim(), password)),
    );
  }

  return (
    <Screen
      alone
      title="Sign in"
      footer={
        <>
          <Button variant="quiet" onPress={() => actions.showForgotPassword({ council, email })}>
            Forgotten your password?
          </Button>
          <Button variant="quiet" onPress={actions.showJoin}>
            I have a code
          </Button>
        </>
      }
    >
      <div className="form">
        {state.notice && <Status>{state.notice}</Status>}
        <Form onSend={signIn}>
          <CouncilField value={council} onChange={setCouncil} />
          <EmailField value={email} onChange={setEmail} />
          <TextField
            label="Password"
            type="password"
            autoComplete="current-password"
            isRequired
            value={password}
            onChange={setPassword}
          />
          <FormMessage message={failure} />
          <Button type="submit" variant="primary" isPending={isSigningIn}>
            {isSigningIn ? 'Signing in…' : 'Sign in'}
          </Button>
        </Form>
        {state.vorbelsNotAnswering && isCaptureIdle && <RecordOnlyPanel council={null} />}
        <MicrosoftOtherWay
          label="Sign in with Microsoft"
          message={microsoftProblem}
          messageNumber={0}
          isDisabled={isSigningIn}
          onPress={actions.signInWithMicrosoft}
        />
      </div>
    </Screen>
  );
}
