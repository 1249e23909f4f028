/*
 * Shows who can sign in for the council, beside a form to invite someone. A controller made here
 * holds the people, the change under way and the outcome of the last one; Panel draws from that
 * store, and the rows and the form call the controller's methods. As they share one working value,
 * a change in one place holds back the buttons in the others.
 */
import { type ReactElement, useId } from 'react';
import { OutcomeSaid, useController, useStore } from '../../kit/index.ts';
import { councilTitle, type SessionDetails } from '../../vorbels/account/sessionDetails.ts';
import { ReadArea } from '../reading/ReadArea.tsx';
import { InviteForm } from './InviteForm.tsx';
import * as people from './people.ts';
import { createPeople, type PeopleController } from './peopleController.ts';
import { PersonRow } from './PersonRow.tsx';
import './people.css';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

export type PeoplePanelProps = {
  details: SessionDetails;
  onCheckSession: (note: string | null) => void;
};

/** The people who may sign in for the council. */
export function PeoplePanel({ details, onCheckSession }: PeoplePanelProps): ReactElement | null {
  const session = useVorbelsSession();
  // The controller gets the calls already joined to the session, so a test can give it plain
  // functions instead.
  const controller = useController(() =>
    createPeople({
      vorbels: vorbelsFor(session, people),
      checkSession: onCheckSession,
    }),
  );
  // Nothing is drawn until there is a controller. Panel is a component of its own because useStore
  // needs one, and a hook may not be called conditionally.
  return controller && <Panel details={details} controller={controller} />;
}

function Panel({
  details,
  controller,
}: Pick<PeoplePanelProps, 'details'> & { controller: PeopleController }): ReactElement {
  const heading = useId();
  // Names the one change under way, or is null. While it is "role 3", the invite button is
  // disabled; while it is "invite", that button is pending instead.
  const { people, working, outcome } = useStore(controller);
  // May be NaN, which equals nothing, not even itself. Comparing ids alone would then find no row
  // to be the reader's own and offer them changes to themselves.
  const { id: ownId } = details.person;
  return (
    <section aria-labelledby={heading}>
      <h2 id={heading}>People</h2>
      <p className="parts__lead">
        Who can sign in to Ondraval for {councilTitle(details.account)}. Admins can invite people,
        send an invitation or password reset again, change who is an Admin and remove people.
      </p>
      {outcome && <OutcomeSaid outcome={outcome} />}
      <div className="beside">
        <ReadArea
          state={people}
          loading="Getting the council's people…"
          onTryAgain={controller.tryAgain}
        >
          {(listed) => (
            <ul className="rows people" aria-label="The council's people">
              {listed.map((person) => (
                <PersonRow
                  key={person.id}
                  person={person}
                  // People may not change themselves. If the signed-in person's id isn't known,
                  // everybody counts as them.
                  isYou={Number.isNaN(ownId) || person.id === ownId}
                  working={working}
                  actions={controller}
                />
              ))}
            </ul>
          )}
        </ReadArea>
        <InviteForm
          isBusy={working === 'invite'}
          isDisabled={working !== null && working !== 'invite'}
          onInvite={controller.invite}
        />
      </div>
    </section>
  );
}
