/** The council's people: how their list is read, and what is changed of it. */
import { isolated } from '../../words/names.ts';
import { orWasItDone } from '../../kit/state/changedByMany.ts';
import { createLatestAnswer } from '../../kit/state/latestAnswer.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import {
  messageOf,
  NOT_ACCEPTED_MESSAGE,
  VorbelsError,
} from '../../vorbels/client/vorbelsError.ts';
import type { Outcome } from '../../kit/telling/OutcomeSaid.tsx';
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

/** Whose change it is stands in its name: each is shown beside its own person alone. */
export type PeopleChange = 'invite' | `${'send' | 'role' | 'remove'} ${number}`;

export type PeopleState = {
  people: ReadState<readonly Person[]>;
  inHand: PeopleChange | null;
  outcome: Outcome | null;
};

export type PeopleController = Readable<PeopleState> & {
  tryAgain(): void;
  /** Says whether it was done. */
  invite(invitation: Invitation): Promise<boolean>;
  sendAgain(person: Person): void;
  setRole(person: Person, role: Role): void;
  remove(person: Person): void;
  end(): void;
};

export type PeopleParts = {
  council: string;
  tokenOrNotAccepted(): Promise<string>;
  vorbels: Pick<
    typeof people,
    'readPeople' | 'invitePerson' | 'sendAgain' | 'setRole' | 'removePerson'
  >;
  checkSession(note: string | null): void;
};

/** Signed out, or no Admin any more. */
const NOT_ALLOWED: ReadonlySet<number | null> = new Set([401, 403]);
const ONLY_ADMINS_MANAGE_PEOPLE = 'Only an Admin can manage people';

export function createPeople(parts: PeopleParts): PeopleController {
  const { council, vorbels } = parts;
  const shown = createStore<PeopleState>({ people: LOADING, inHand: null, outcome: null });
  const latest = createLatestAnswer();
  let hasEnded = false;
  const set = (changed: Partial<PeopleState>) => shown.set({ ...shown.state(), ...changed });

  function read(): void {
    latest.to(
      parts.tokenOrNotAccepted().then((token) => vorbels.readPeople(token, council)),
      (value) => set({ people: { read: 'loaded', value } }),
      (failure) => set({ people: { read: 'failed', message: failureText(failure) } }),
    );
  }

  /** One at a time. The work gives the sentence that says what was done. */
  async function change(
    what: PeopleChange,
    work: (token: string) => Promise<string>,
  ): Promise<boolean> {
    if (shown.state().inHand !== null) return false;
    set({ inHand: what, outcome: null });
    let outcome: Outcome;
    let mayRead = true;
    try {
      outcome = { text: await work(await parts.tokenOrNotAccepted()), isRefusal: false };
    } catch (failure) {
      if (hasEnded) return false;
      mayRead = !(failure instanceof VorbelsError && NOT_ALLOWED.has(failure.status));
      outcome = { text: failureText(failure), isRefusal: true };
    }
    if (hasEnded) return false;
    set({ outcome, inHand: null });
    // After a refusal too: what it was about may have been done by somebody else.
    if (mayRead) read();
    return !outcome.isRefusal;
  }

  async function isNow(
    token: string,
    is: (people: readonly Person[]) => boolean,
  ): Promise<boolean> {
    return is(await vorbels.readPeople(token, council));
  }

  async function invite(token: string, invitation: Invitation): Promise<string> {
    const { people } = shown.state();
    const hasTheirEmail = ({ email }: Person) =>
      email.toLowerCase() === invitation.email.toLowerCase();
    const wasListed = people.read === 'loaded' && people.value.some(hasTheirEmail);
    const sent = await orWasItDone(vorbels.invitePerson(token, council, invitation), () =>
      isNow(token, (now) => !wasListed && now.some(hasTheirEmail)),
    );
    return sent === null ? invitedUnansweredText(invitation) : invitedText(sent);
  }

  /** The session is looked at again where it may be over, or the person no Admin any more. */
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

  read();
  return {
    state: shown.state,
    subscribe: shown.subscribe,
    tryAgain() {
      set({ people: LOADING });
      read();
    },
    invite: (invitation) => change('invite', (token) => invite(token, invitation)),
    sendAgain({ id, email }) {
      void change(`send ${id}`, async (token) =>
        sentAgainText(email, await vorbels.sendAgain(token, council, id)),
      );
    },
    setRole({ id, name }, role) {
      void change(`role ${id}`, async (token) => {
        await orWasItDone(vorbels.setRole(token, council, id, role), () =>
          isNow(token, (people) => people.some((now) => now.id === id && now.role === role)),
        );
        return roleSetText(name, role);
      });
    },
    remove({ id, name }) {
      void change(`remove ${id}`, async (token) => {
        await orWasItDone(vorbels.removePerson(token, council, id), () =>
          isNow(token, (people) => people.every((now) => now.id !== id)),
        );
        return `${isolated(name)} is removed, and signed out everywhere.`;
      });
    },
    end() {
      hasEnded = true;
      latest.forget();
    },
  };
}
