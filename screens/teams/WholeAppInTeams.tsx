/*
 * Hands the token from the Teams sign-in to the application's own session, then shows the ordinary
 * session screens. Until the token is stored and the session has had its chance to look again,
 * only a message is shown. If that fails, the person is pointed to the browser or the app instead.
 * After a sign-out, the button leads back to the Teams sign-in through onSignIn.
 */
import type { ReactElement } from 'react';
import { SETTINGS } from '../../protocol/settings.ts';
import type { OpensMeeting } from '../vorbels/meetings/meetingTabs.ts';
import { keepStoredSessionToken } from '../device/storage/sessionTokenStore.ts';
import { OutsideLink, Screen, useReading } from '../kit/index.ts';
import { SessionScreens } from '../session/SessionScreens.tsx';
import { pageSession } from '../session/state/pageSession.ts';
import { TeamsMessage, TeamsMessageText } from './TeamsFrame.tsx';
import { TEAMS_SIGN_IN_WORDS, TEAMS_TAB_WORDS as WORDS } from './teamsWords.ts';

export type WholeAppInTeamsProps = {
  token: string;
  opensMeeting: OpensMeeting | null;
  /** Signs the person in through Teams again. */
  onSignIn: () => void;
};

/** The same application as everywhere else, in which the person is signed in through Teams. */
export function WholeAppInTeams(props: WholeAppInTeamsProps): ReactElement {
  const { token, opensMeeting, onSignIn } = props;
  const { reading } = useReading(() => signTheAppIn(token), token);
  if (reading.read === 'loading') {
    return <TeamsMessage>{TEAMS_SIGN_IN_WORDS.signingIn}</TeamsMessage>;
  }
  if (reading.read === 'failed') {
    const { webAppUrl } = SETTINGS;
    return (
      <TeamsMessage hasFailed>
        <span>
          {WORDS.cannotKeepTheSignIn} Use Ondraval in a web browser at{' '}
          <OutsideLink address={webAppUrl}>{webAppUrl}</OutsideLink>, or in the Ondraval app.
        </span>
      </TeamsMessage>
    );
  }
  // The key makes React build the session screens afresh for a new token, so no screen state
  // carries over from the previous sign-in.
  return (
    <SessionScreens
      key={token}
      {...(opensMeeting && { opensMeeting })}
      signedOutScreen={
        <Screen alone title="Ondraval">
          <TeamsMessageText action={{ name: WORDS.signIn, press: onSignIn }}>
            {WORDS.signedOut}
          </TeamsMessageText>
        </Screen>
      }
    />
  );
}

async function signTheAppIn(token: string): Promise<void> {
  // The token must be stored before the session is asked to check again, or that check could still
  // find none. A rejection here skips the check and ends in the failed message above.
  await keepStoredSessionToken(token);
  const session = pageSession();
  // The application's session looks for its token only once, and the person may have signed out
  // since.
  if (session.state().status === 'signedOut') await session.actions.checkAgain();
}
