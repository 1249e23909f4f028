/*
 * Draws one person as a line that unfolds to their email, their state and the buttons to change
 * them. The signed-in person's own row has a message in place of the buttons. Each button starts a
 * change through the given actions, and working, which all rows share, comes back to say which
 * button is pending and which must wait.
 */
import type { ReactElement } from 'react';
import { roleInWords } from '../../council/words.ts';
import { AskFirstButton, Button, Fold, isolated } from '../../kit/index.ts';
import type { Person, Role } from './people.ts';
import type { PeopleChange, PeopleController } from './peopleController.ts';
import { aRole, MESSAGE_NOT_YOURSELF, personStateInWords, sendAgainLabel } from './peopleWords.ts';

export type PersonRowProps = {
  person: Person;
  isYou: boolean;
  /**
   * Holds the kind of change and the person's id, such as "send 3", so a row can tell its own
   * change from another's.
   */
  working: PeopleChange | null;
  actions: Pick<PeopleController, 'sendAgain' | 'setRole' | 'remove'>;
};

export function PersonRow({ person, isYou, ...given }: PersonRowProps): ReactElement {
  const { email, role, joined } = person;
  const name = isolated(person.name);
  const shownName = isYou ? `${name} (you)` : name;
  // Somebody who hasn't joined has a role already, so both are shown.
  const shownRole = joined ? roleInWords(role) : `${roleInWords(role)} · Invited`;
  const line = (
    <>
      <span>{shownName}</span> <span>{shownRole}</span>
    </>
  );
  return (
    <li className="person">
      <Fold line={line} label={`${shownName}, ${shownRole}`}>
        <div className="person__open">
          <p>{email}</p>
          <p className="small">
            {roleInWords(role)} · {personStateInWords(person)}
          </p>
          {isYou ? <p>{MESSAGE_NOT_YOURSELF}</p> : <Actions person={person} {...given} />}
        </div>
      </Fold>
    </li>
  );
}

function Actions({ person, working, actions }: Omit<PersonRowProps, 'isYou'>): ReactElement {
  const { id } = person;
  const name = isolated(person.name);
  // There are two roles, so the button offers the one the person doesn't have.
  const otherRole: Role = person.role === 'admin' ? 'member' : 'admin';
  // While working is "role 3", that button of person 3 is pending, and the other buttons in this
  // row and in the other rows are disabled. The names must match those the controller sets, or a
  // button would be disabled by its own change.
  const buttonFor = (change: PeopleChange, text: string) => ({
    'aria-label': `${text}, ${name}`,
    isPending: working === change,
    isDisabled: working !== null && working !== change,
    children: text,
  });
  // Sending again and changing the role start at once; removing asks first.
  return (
    <div className="buttons">
      <Button
        {...buttonFor(`send ${id}`, sendAgainLabel(person))}
        onPress={() => actions.sendAgain(person)}
      />
      <Button
        {...buttonFor(`role ${id}`, `Make ${aRole(otherRole)}`)}
        onPress={() => actions.setRole(person, otherRole)}
      />
      <AskFirstButton
        ask="Remove"
        aria-label={`Remove ${name}`}
        variant="danger"
        question={`Remove ${name}? They are signed out everywhere at once, and their name stays on what they changed.`}
        yes={`Remove ${name}`}
        no="Keep them"
        isPending={working === `remove ${id}`}
        isDisabled={working !== null && working !== `remove ${id}`}
        onYes={() => actions.remove(person)}
      />
    </div>
  );
}
