import { type ReactElement, useState } from 'react';
import { AskFirstButton, FormMessage, isolated, useAction } from '../../kit/index.ts';
import { SESSION_REQUESTS } from '../../vorbels/account/sessionRequests.ts';
import { currentSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import {
  NOT_ACCEPTED_MESSAGE,
  VorbelsError,
  messageOf,
} from '../../vorbels/client/vorbelsError.ts';

export type DeleteMyAccountProps = {
  council: string;
  councilName: string;
  /** True while a broadcast runs, on this device or from another system. */
  sending: boolean;
  onDeleted: () => void;
  /** Called when the session is over. The sign-in screen shows the note. */
  onSessionGone: (note: string) => void;
  onTokenChanged: () => void;
};

const MESSAGE_ACCOUNT_ALREADY_DELETED = 'If you have just deleted your account, that is done.';

export function DeleteMyAccount(props: DeleteMyAccountProps): ReactElement {
  const { council, councilName } = props;
  const [failure, setFailure] = useState<string | null>(null);
  const { running, run } = useAction();

  async function deleteIt(): Promise<void> {
    setFailure(null);
    try {
      const token = await currentSessionToken();
      if (token === null) {
        setFailure(NOT_ACCEPTED_MESSAGE);
        props.onTokenChanged();
        return;
      }
      await SESSION_REQUESTS.deleteMyAccount(token, council);
      props.onDeleted();
    } catch (error) {
      const isGone =
        error instanceof VorbelsError && (error.status === 401 || error.status === 404);
      if (isGone) props.onSessionGone(MESSAGE_ACCOUNT_ALREADY_DELETED);
      else setFailure(messageOf(error));
    }
  }

  return (
    <section aria-labelledby="delete">
      <h2 id="delete">Delete my account</h2>
      <p>
        This deletes your Ondraval account at {isolated(councilName)} at once: your email address,
        your password and your link to a Microsoft account. An account at another council is
        separate. Your name stays on the changes you made, as part of the council's record. It does
        not delete the council's meetings or recordings, and recordings on this device stay until
        the app removes them.
      </p>
      {props.sending ? (
        <p>Stop the broadcast before deleting your account.</p>
      ) : (
        <div>
          <AskFirstButton
            ask="Delete my account"
            question={`Delete your account at ${isolated(councilName)}? You are signed out at once, and this cannot be undone.`}
            yes="Delete it now"
            no="Keep my account"
            isPending={running !== null}
            onYes={() => run(deleteIt)}
            onNo={() => setFailure(null)}
          />
        </div>
      )}
      <FormMessage message={failure} />
    </section>
  );
}
