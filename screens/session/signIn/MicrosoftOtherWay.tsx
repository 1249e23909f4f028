/*
 * Shows the Microsoft button under a sign-in form, with its message and, when microsoftTenantNote
 * gives one, a warning. The message number is used as a React key: a new number replaces the
 * message element even when the words are the same.
 */
import type { ReactElement } from 'react';
import { Button, FormMessage, Notice } from '../../kit/index.ts';
import { microsoftTenantNote } from '../../microsoft/registration.ts';

export type MicrosoftOtherWayProps = {
  label: string;
  message: string | null;
  /** Goes up with each message, so that a screen reader also reads one that is repeated. */
  messageNumber: number;
  isDisabled: boolean;
  onPress: () => void;
};

export function MicrosoftOtherWay(props: MicrosoftOtherWayProps): ReactElement {
  const note = microsoftTenantNote();
  return (
    <div className="form form--near">
      <p>Or use your council's Microsoft account</p>
      <Button isDisabled={props.isDisabled} onPress={props.onPress}>
        {props.label}
      </Button>
      <FormMessage key={props.messageNumber} message={props.message} />
      {note && <Notice gravity="warning">{note}</Notice>}
    </div>
  );
}
