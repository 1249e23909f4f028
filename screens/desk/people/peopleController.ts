/** Reads the list of people who may sign in for the council, and makes changes to it. */
import { isolated } from '../../words/names.ts';
import { orWasItDone } from '../../kit/state/changedByMany.ts';
import { type ChangesRun, createChangeRunner } from '../../kit/state/changeRunner.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import {
  messageOf,
  NOT_ACCEPTED_MESSAGE,
  VorbelsError,
} from '../../vorbels/client/vorbelsError.ts';
import { LOADING, type ReadState } from '../reading/readState.ts';
import type * as people from './people.ts';
import type { Invitation, Person, Role } from './people.ts';
import {
  invitedText,
  invitedUnansweredText,
  MESSAGE_CHECK_PEOPLE_CHANGED,
  roleSetText,
  sentAgainText,
} from './peopleWords.ts';
import type { CallsOf } from '../../vorbels/client/vorbelsSession.ts';

/**
 * A change has the person's id in its name, so that its outcome is shown only beside that person.
 */
export type PeopleChange = 'invite' | `${'send' | 'role' | 'remove'} ${number}`;

export type PeopleState = ChangesRun<PeopleChange> & { people: ReadState<readonly Person[]> };

export type PeopleController = Readable<PeopleState> & {
  tryAgain(): void;
  invite(invitation: Invitation, afterDone: () => void): void;
  sendAgain(person: Person): void;
  setRole(person: Person, role: Role): void;
  remove(person: Person): void;
  end(): void;
};

export type PeopleParts = {
  vorbels: CallsOf<typeof people>;
  checkSession(note: string | null): void;
};

/** The person is signed out, or is no longer an Admin. */
const NOT_ALLOWED: ReadonlySet<number | null> = new Set([401, 403]);
const ONLY_ADMINS_MANAGE_PEOPLE = 'Only an Admin can manage people';

export function createPeople(parts: PeopleParts): PeopleController {
  const { vorbels } = parts;
  const { run, ...changes } = createChangeRunner<PeopleChange>({
    ...parts,
    inWords: failureText,
    // The list is read after a refusal too, as somebody else may have made the same change.
    afterEach(failure) {
      if (!(failure instanceof VorbelsError && NOT_ALLOWED.has(failure.status))) read();
    },
  });
  const shown = createStore<PeopleState>({ people: LOADING, ...changes.state() });
  const latest = createLatestAnswer();
  const set = (changed: Partial<PeopleState>) => shown.set({ ...shown.state(), ...changed });

  function read(): void {
    latest.to(
      vorbels.readPeople(),
      (value) => set({ people: { read: 'loaded', value } }),
      (failure) => set({ people: { read: 'failed', message: failureText(failure) } }),
    );
  }

  async function isNow(is: (people: readonly Person[]) => boolean): Promise<boolean> {
    return is(await vorbels.readPeople());
  }

  async function invite(invitation: Invitation): Promise<string> {
    const { people } = shown.state();
    const hasTheirEmail = ({ email }: Person) =>
      email.toLowerCase() === invitation.email.toLowerCase();
    const wasListed = people.read === 'loaded' && people.value.some(hasTheirEmail);
    const sent = await orWasItDone(vorbels.invitePerson(invitation), () =>
      isNow((now) => !wasListed && now.some(hasTheirEmail)),
    );
    return sent === null ? invitedUnansweredText(invitation) : invitedText(sent);
  }

  /**
   * Gives the sentence for a failure. The session is checked if it may be over, or if the person
   * may no longer be an Admin.
   */
  function failureText(failure: unknown): string {
    if (!(failure instanceof VorbelsError)) return messageOf(failure);
    const { status, message } = failure;
    if (status === 401) {
      parts.checkSession(MESSAGE_CHECK_PEOPLE_CHANGED);
      return NOT_ACCEPTED_MESSAGE;
    }
    if (status === 403 && message === ONLY_ADMINS_MANAGE_PEOPLE) parts.checkSession(null);
    return message;
  }

  changes.subscribe(() => set(changes.state()));
  read();
  return {
    state: shown.state,
    subscribe: shown.subscribe,
    tryAgain() {
      set({ people: LOADING });
      read();
    },
    invite: (invitation, afterDone) => run('invite', () => invite(invitation), afterDone),
    sendAgain({ id, email }) {
      run(`send ${id}`, async () => sentAgainText(email, await vorbels.sendAgain(id)));
    },
    setRole({ id, name }, role) {
      run(`role ${id}`, async () => {
        await orWasItDone(vorbels.setRole(id, role), () =>
          isNow((people) => people.some((now) => now.id === id && now.role === role)),
        );
        return roleSetText(name, role);
      });
    },
    remove({ id, name }) {
      run(`remove ${id}`, async () => {
        await orWasItDone(vorbels.removePerson(id), () =>
          isNow((people) => people.every((now) => now.id !== id)),
        );
        return `${isolated(name)} is removed, and signed out everywhere.`;
      });
    },
    end() {
      changes.end();
      latest.forget();
    },
  };
}
