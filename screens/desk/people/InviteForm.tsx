/*
 * Takes a name, an email and a role, and hands them to its owner as an invitation. The form
 * doesn't send anything itself or learn of a failure: the owner calls afterDone when the
 * invitation is made, and that empties the fields. Until then the typed text stays, so a refused
 * invitation can be corrected and sent again.
 */
import { type ReactElement, useId, useState } from 'react';
import { Button, Choices, Form, TextField, useUnsavedWork } from '../../kit/index.ts';
import type { Invitation, Role } from './people.ts';

export type InviteFormProps = {
  /**
   * True while this form's invitation is under way: the fields are locked and the button shows as
   * pending. isDisabled is for another change under way, and stops the button but not the typing.
   */
  isBusy: boolean;
  isDisabled: boolean;
  onInvite: (invitation: Invitation, afterDone: () => void) => void;
};

/**
 * The form starts from this and returns to it, so the role goes back to Member after an
 * invitation.
 */
const NOBODY: Invitation = { name: '', email: '', role: 'member' };

const ROLES: readonly { id: Role; text: string }[] = [
  { id: 'member', text: 'A Member, who can broadcast meetings and correct transcripts' },
  { id: 'admin', text: "An Admin, who can also manage people and the council's settings" },
];

export function InviteForm({ isBusy, isDisabled, onInvite }: InviteFormProps): ReactElement {
  const heading = useId();
  const [typed, setTyped] = useState(NOBODY);
  const { name, email, role } = typed;
  // A chosen role alone doesn't count as unsaved work.
  useUnsavedWork(name !== '' || email !== '');

  // Typing removes spaces at the start of a name, and this those at its end: " Nadia " is held as
  // "Nadia " and sent as "Nadia".
  const invite = () =>
    onInvite({ name: name.trim(), email: email.trim(), role }, () => setTyped(NOBODY));

  return (
    <section className="form" aria-labelledby={heading}>
      <div>
        <h3 id={heading}>Invite someone</h3>
        <p className="small">
          They get an email with a code, which works for 7 days. With it they choose a password, or
          join with their council's Microsoft account if Ondraval has set that up.
        </p>
      </div>
      <Form onSend={invite}>
        <TextField
          label="Their name"
          isRequired
          autoComplete="off"
          value={name}
          // Spaces at the beginning are removed, as a name of spaces alone would pass as filled in.
          onChange={(name) => setTyped({ ...typed, name: name.trimStart() })}
          isReadOnly={isBusy}
        />
        <TextField
          label="Their email"
          type="email"
          isRequired
          autoComplete="off"
          plainText
          value={email}
          onChange={(email) => setTyped({ ...typed, email })}
          isReadOnly={isBusy}
        />
        <Choices
          label="They will be"
          choices={ROLES}
          selected={role}
          onChange={(role) => setTyped({ ...typed, role: role as Role })}
          isDisabled={isBusy}
        />
        <Button type="submit" variant="primary" isPending={isBusy} isDisabled={isDisabled}>
          {isBusy ? 'Inviting…' : 'Invite'}
        </Button>
      </Form>
    </section>
  );
}
