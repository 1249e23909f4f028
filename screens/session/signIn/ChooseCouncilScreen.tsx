/*
 * Shows a button for each council and hands the uid of the pressed one to the caller. While that
 * runs, the uid also tells which button is pending, and the other buttons wait. A reason that
 * comes back is shown below the buttons.
 */
import { type ReactElement, useState } from 'react';
import { Button, FormMessage, Screen, useAction } from '../../kit/index.ts';
import type { CouncilToChoose } from '../../vorbels/account/sessionRequests.ts';

export type ChooseCouncilScreenProps = {
  /**
   * The uid is the React key and the name of the running action, so two councils must not share
   * one. It is also the button's text when the title is empty.
   */
  councils: readonly CouncilToChoose[];
  /** Gives the reason if it failed, or null. */
  choose: (uid: string) => Promise<string | null>;
  onBack: () => void;
};

export function ChooseCouncilScreen(props: ChooseCouncilScreenProps): ReactElement {
  const [failure, setFailure] = useState<string | null>(null);
  const { running, run } = useAction();

  function choose(uid: string): void {
    // Clears the last reason first, so that it does not stand there during a new attempt. A null
    // result leaves the message empty.
    setFailure(null);
    run(async () => setFailure(await props.choose(uid)), uid);
  }

  return (
    <Screen
      alone
      title="Choose a council"
      footer={
        <Button variant="quiet" isDisabled={running !== null} onPress={props.onBack}>
          Sign in another way
        </Button>
      }
    >
      <div className="form">
        <p>
          Your Microsoft account can sign in to more than one council. Which one do you want now?
        </p>
        <div className="form form--near">
          {props.councils.map(({ uid, title }) => (
            <Button
              key={uid}
              isPending={running === uid}
              isDisabled={running !== null && running !== uid}
              onPress={() => choose(uid)}
            >
              {title || uid}
            </Button>
          ))}
        </div>
        <FormMessage message={failure} />
      </div>
    </Screen>
  );
}
