/*
 * Runs the sign-in for a page inside Teams and picks the screen for its current status. The
 * sign-in object holds the state; the screens get its actions, and a press on them changes the
 * state and so brings the next screen. Once signed in, a page for the whole application is shown
 * before the terms are looked at, and pending terms come before the broadcast pages.
 */
import { type ReactElement, useEffect, useState } from 'react';
import { realTimers } from '../../../tools/timers.ts';
import { useAction, useStore } from '../../kit/index.ts';
import { TermsForm } from '../../session/blocking/TermsScreen.tsx';
import {
  councilTitle,
  type SessionDetails,
  termsPending,
} from '../../vorbels/account/sessionDetails.ts';
import { SESSION_REQUESTS } from '../../vorbels/account/sessionRequests.ts';
import { TeamsBroadcastPages } from '../broadcast/TeamsBroadcastPages.tsx';
import { meetingOfSubPage } from '../host/tabAddresses.ts';
import type { TeamsHost } from '../host/teamsHost.ts';
import { TeamsFrame, TeamsMessage } from '../TeamsFrame.tsx';
import { TEAMS_SIGN_IN_WORDS as WORDS } from '../teamsWords.ts';
import { WholeAppInTeams } from '../WholeAppInTeams.tsx';
import { TeamsChooseCouncil } from './TeamsChooseCouncil.tsx';
import { TeamsLinkAccount } from './TeamsLinkAccount.tsx';
import { createTeamsSignIn, type TeamsSignInActions } from './teamsSignIn.ts';

export type TeamsSignedInProps = { host: TeamsHost; isWholeAppWanted: boolean };

/** Signs the person in through Teams, and shows what they may see of Ondraval. */
export function TeamsSignedIn({ host, isWholeAppWanted }: TeamsSignedInProps): ReactElement {
  // Made in an initialiser that runs once per mount, so a new render keeps the sign-in and its
  // state. A different host passed later would not reach it.
  const [signIn] = useState(() =>
    createTeamsSignIn({
      getToken: host.getToken,
      requests: SESSION_REQUESTS,
      timers: realTimers,
      // This clock doesn't jump when the device's time is changed, so measured intervals stay
      // right.
      monotonicNow: () => performance.now(),
    }),
  );
  // React's strict mode runs effects twice in development, so begin has to tolerate a second call.
  useEffect(() => signIn.begin(), [signIn]);
  const state = useStore(signIn);
  const { actions } = signIn;
  switch (state.status) {
    case 'signingIn':
      return <TeamsMessage>{WORDS.signingIn}</TeamsMessage>;
    case 'linkNeeded':
      return <TeamsLinkAccount state={state} onLink={actions.link} />;
    case 'choosingCouncil':
      return <TeamsChooseCouncil state={state} onChoose={actions.chooseCouncil} />;
    case 'problem':
      return (
        <TeamsMessage hasFailed action={{ name: WORDS.tryAgain, press: actions.tryAgain }}>
          {state.message}
        </TeamsMessage>
      );
    case 'signedIn': {
      const { token, details, hasLostAPress } = state;
      if (isWholeAppWanted) {
        const opensMeeting = meetingOfSubPage(host.subPageId);
        return <WholeAppInTeams {...{ token, opensMeeting }} onSignIn={actions.tryAgain} />;
      }
      // The version is the key below, so newer terms get a fresh form and a fresh action.
      if (termsPending(details)) {
        return <TeamsTerms key={details.terms?.version} {...{ token, details, actions }} />;
      }
      // A new token remounts the pages and drops their own state, which is why hasLostAPress comes
      // from the sign-in. The token goes along with sessionLost to tell which session was lost.
      return (
        <TeamsBroadcastPages
          key={token}
          account={details.account}
          token={token}
          hasLostAPress={hasLostAPress}
          onSessionLost={(asked) => actions.sessionLost(token, asked)}
          openInTheAppTab={host.openInTheAppTab}
        />
      );
    }
  }
}

type TeamsTermsProps = { token: string; details: SessionDetails; actions: TeamsSignInActions };

function TeamsTerms({ token, details, actions }: TeamsTermsProps): ReactElement | null {
  const council = councilTitle(details.account);
  const action = useAction();
  return (
    details.terms && (
      <TeamsFrame alone title={WORDS.terms} council={council}>
        <TermsForm
          terms={details.terms}
          council={council}
          token={async () => token}
          action={action}
          onAnswer={async (now) => {
            // A refusal and an empty answer both lead to a new sign-in.
            if (now?.accepted) actions.termsAccepted(now);
            else actions.tryAgain();
          }}
        />
      </TeamsFrame>
    )
  );
}
