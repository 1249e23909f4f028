/*
 * Holds a signed-in person at the terms of use until they accept them or sign out. The screen owns
 * one action and hands it to the form, so that while one of the two buttons is at work the other
 * is disabled. The form fetches a token, sends it with the version it is showing, and passes the
 * terms that come back, or null, to its caller. On this screen the caller is just a fresh check of
 * the session, which takes no notice of the terms handed to it.
 */
import { type ReactElement, useState } from 'react';
import { TERMS_OF_USE_LINK } from '../../council/links.tsx';
import { OutboundLinks } from '../../council/OutboundLinks.tsx';
import { longDateInWords } from '../../words/days.ts';
import { Button, FormMessage, Screen, useAction } from '../../kit/index.ts';
import { currentSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import {
  NOT_ACCEPTED_MESSAGE,
  VorbelsError,
  messageOf,
} from '../../vorbels/client/vorbelsError.ts';
import { type TermsRecord, readTermsRecord } from '../../vorbels/account/sessionDetails.ts';
import { SESSION_REQUESTS } from '../../vorbels/account/sessionRequests.ts';

export type TermsScreenProps = {
  terms: TermsRecord;
  council: string;
  onCheckSession: () => Promise<void>;
  onSignOut: () => Promise<void>;
};

export function TermsScreen(props: TermsScreenProps): ReactElement {
  const { terms, council, onCheckSession, onSignOut } = props;
  const action = useAction();
  const { running, run } = action;
  return (
    <Screen
      alone
      title="Terms of use"
      footer={
        <Button
          variant="quiet"
          isPending={running === 'signOut'}
          isDisabled={running === 'accept'}
          onPress={() => run(onSignOut, 'signOut')}
        >
          {running === 'signOut' ? 'Signing out…' : 'Sign out'}
        </Button>
      }
    >
      <TermsForm
        terms={terms}
        council={council}
        token={currentSessionToken}
        action={action}
        onAnswer={onCheckSession}
      />
    </Screen>
  );
}

export type TermsFormProps = {
  terms: TermsRecord;
  council: string;
  /**
   * Called on each press, so the token is fetched when it is needed and not when the form is
   * drawn.
   */
  token: () => Promise<string | null>;
  action: ReturnType<typeof useAction>;
  /** Given the terms as they now stand. Null means that the session may be over. */
  onAnswer: (now: TermsRecord | null) => Promise<void>;
};

/** The form is also used in Teams. */
export function TermsForm(props: TermsFormProps): ReactElement {
  const { terms, council, token, onAnswer } = props;
  const { running, run } = props.action;
  // Held from the first render, as useState ignores later arguments. The opening sentence
  // therefore stays the same while the form is mounted, even if the prop changes.
  const [changedBefore] = useState(terms.acceptedBefore);
  // State and not the prop, because a 409 answer can bring a newer version, which the next press
  // then has to send.
  const [version, setVersion] = useState(terms.version);
  const [failure, setFailure] = useState<string | null>(null);

  async function accept(): Promise<void> {
    setFailure(null);
    let now: TermsRecord | null = null;
    try {
      const signedInWith = await token();
      // With no token nothing is sent, but the code still goes on to onAnswer with null.
      if (signedInWith === null) setFailure(NOT_ACCEPTED_MESSAGE);
      else now = await SESSION_REQUESTS.acceptTerms(signedInWith, version);
    } catch (error) {
      // A 401 falls through with now still null, which tells the caller that the session may be
      // over. Other failures stay on the form and return before onAnswer.
      if (!(error instanceof VorbelsError && error.status === 401)) {
        // Gives the answer's body for a 409 and something falsy otherwise, so that terms are
        // looked for in a 409 answer alone.
        const newer = error instanceof VorbelsError && error.status === 409 && error.answer;
        const newerTerms = newer && readTermsRecord(newer['terms']);
        // Changes what is shown and would be sent next, but accepts nothing. The person has to
        // press again.
        if (newerTerms) setVersion(newerTerms.version);
        setFailure(messageOf(error));
        return;
      }
    }
    await onAnswer(now);
  }

  return (
    <div className="form">
      <TermsText changedBefore={changedBefore} council={council} version={version} />
      <FormMessage message={failure} />
      <Button
        variant="primary"
        isPending={running === 'accept'}
        isDisabled={running === 'signOut'}
        onPress={() => run(accept, 'accept')}
      >
        {running === 'accept' ? 'Accepting…' : 'Accept the terms of use'}
      </Button>
    </div>
  );
}

function TermsText({
  changedBefore,
  council,
  version,
}: {
  changedBefore: boolean;
  council: string;
  /**
   * Must be a plain day such as 2025-03-01, as a time is appended to it below. Noon UTC is the
   * same calendar day in London in summer and in winter.
   */
  version: string;
}): ReactElement {
  return (
    <>
      <p>
        {changedBefore
          ? 'The terms of use have changed since you accepted them. Read them, and accept them to carry on.'
          : 'Before you use Ondraval, read its terms of use and accept them.'}
      </p>
      <p>
        They say what must never be put into Ondraval, including anything unlawful, abusive,
        harassing, discriminatory or misleading, and they apply to your account at {council}.
      </p>
      <p className="small">
        The terms of use of {longDateInWords(`${version}T12:00:00Z`)}. Ondraval records that you
        accepted them, and when.
      </p>
      <OutboundLinks links={[{ ...TERMS_OF_USE_LINK, name: 'Read the terms of use' }]} />
    </>
  );
}
