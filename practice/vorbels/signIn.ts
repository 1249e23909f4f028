/** Sessions: signing in each way, the terms of use, and the codes that are sent by email. */
import { randomBytes } from 'node:crypto';
import { textIn } from '../../tools/records.ts';
import type { Answer, Asked } from '../http/scriptedServer.ts';
import {
  type Council,
  type Person,
  type SignedIn,
  type Store,
  councilIn,
} from '../council/store.ts';
import { type Routes, bodyOf, forAPerson, personOf, refusal, success } from './answers.ts';

const HOUR = 3_600_000;
/**
 * The same words serve an unknown council, an unknown email and a wrong password, so the answer
 * does not tell which of them was wrong.
 */
const WRONG = refusal(401, 'That council, email and password do not go together. Try again.');
const NO_SUCH_CODE = refusal(
  401,
  'That code has been used, or has stopped working. Ask for another.',
);
const MICROSOFT_NOT_BELIEVED = refusal(401, 'Microsoft did not vouch for that. Sign in again.');

/**
 * Password, code and Microsoft all end in signIn, which stores a session in store.signedIn under a
 * new token. Codes come from sendACode and sit on the person until used; the invitation route
 * takes those for a reset as well.
 */
export function signInRoutes(store: Store): Routes {
  return {
    'GET /auth/session': forAPerson(store, ({ session }) => success(sessionFacts(store, session))),

    'POST /auth/session': (asked) => {
      const { account, email, password } = texts(asked);
      const council = store.councils.get(account);
      const person = council && personWithEmail(council, email);
      // A person who only signs in with Microsoft has a null password and is refused here.
      if (!person || person.password === null || person.password !== password) return WRONG;
      return signIn(store, account, person, 'password');
    },

    'POST /auth/session/invitation': (asked) => {
      const { invitation, password, microsoftToken } = texts(asked);
      // The request does not name the council, so the code is looked for in each one, and the
      // council that has it is the one signed in to.
      for (const [name, { people }] of store.councils) {
        const person = people.find(({ code }) => code?.text === invitation);
        // A code that has run out is passed over, and the search ends in the same refusal as for
        // an unknown code.
        if (!person?.code || Date.parse(person.code.until) < Date.now()) continue;
        const account = store.microsoftTokens.get(microsoftToken);
        // This has to come before the code is cleared: a Microsoft token that is not recognised
        // then leaves the code working for another try.
        if (microsoftToken !== '' && account === undefined) return MICROSOFT_NOT_BELIEVED;
        // Clearing the code makes it work only once.
        person.code = null;
        // Without a Microsoft token the password that was sent is set; with one the account is
        // linked. The other way of signing in stays as it was, so a reset does not unlink
        // Microsoft.
        if (account === undefined) person.password = password;
        else person.microsoft = account;
        return signIn(store, name, person, account === undefined ? 'invitation' : 'microsoft');
      }
      return NO_SUCH_CODE;
    },

    'POST /auth/session/microsoft': (asked) => {
      const { microsoftToken, account: chosen } = texts(asked);
      const account = store.microsoftTokens.get(microsoftToken);
      if (account === undefined) return MICROSOFT_NOT_BELIEVED;
      // One Microsoft account can be linked at several councils. With one match the person is
      // signed in straight away. With two and no choice made, the answer is 409 with both
      // councils, and the caller asks again with account set to one of them.
      const linked = [...store.councils].flatMap(([name, { people, title }]) => {
        const person = people.find(({ microsoft }) => microsoft === account);
        return person && (chosen === '' || chosen === name) ? [{ name, title, person }] : [];
      });
      const [only] = linked;
      if (!only) return refusal(403, 'That Microsoft account is not linked to Ondraval yet.');
      if (linked.length === 1) return signIn(store, only.name, only.person, 'microsoft');
      const councils = linked.map(({ name, title }) => ({ uid: name, title }));
      const body = { success: 0, message: 'Choose a council', councils, master: 0 };
      return { status: 409, body };
    },

    'POST /auth/session/end': forAPerson(store, (_asker, { token }) => {
      // Ends this session only. Others that the same person has open go on.
      store.signedIn.delete(token ?? '');
      return success();
    }),

    'POST /auth/session/terms': forAPerson(store, ({ person }, asked) => {
      const { version } = texts(asked);
      // Only the version in force can be accepted. A page that still shows an older one gets the
      // present terms with the refusal, so that it can show them.
      if (version !== store.terms) {
        const message = 'The terms of use have changed. Read them again.';
        return { status: 409, body: { success: 0, message, terms: termsFor(store, person) } };
      }
      person.termsAccepted = version;
      return success({ terms: termsFor(store, person) });
    }),

    'POST /auth/session/reset': (asked) => {
      const { account, email } = texts(asked);
      const council = store.councils.get(account);
      const person = council && personWithEmail(council, email);
      if (person) sendACode(store, person, 'reset');
      // The answer is the same whoever asks, so that nobody can find out who has an account.
      const message = `If ${email} can sign in to ${account}, a code is on its way to it.`;
      return success({ message });
    },

    'POST /account/people/:council/delete-my-account': forAPerson(store, (asker) => {
      // The session that made this request ends too, since removePerson deletes the person's
      // tokens at this council.
      removePerson(store, asker.session.council, asker.person);
      return success();
    }),
  };
}

/** An invitation's code works for a week, a reset's for an hour. */
export function sendACode(store: Store, person: Person, subject: 'invitation' | 'reset'): void {
  const worksFor = subject === 'reset' ? HOUR : 7 * 24 * HOUR;
  const code = randomBytes(18).toString('base64url');
  // A person holds one code at a time, so sending another makes the earlier one useless.
  person.code = { text: code, until: new Date(Date.now() + worksFor).toISOString() };
  store.emails.push({ to: person.email, subject, code });
}

/**
 * Removes the person and then ends their sessions at this council, so that no token is left
 * pointing at somebody who is gone. Sessions at other councils stay.
 */
export function removePerson(store: Store, name: string, { id }: Person): void {
  const { people } = councilIn(store, name);
  const at = people.findIndex((person) => person.id === id);
  // Without this test an index of -1 would make splice remove the last person in the list.
  if (at !== -1) people.splice(at, 1);
  for (const [token, session] of store.signedIn) {
    if (session.council === name && session.id === id) store.signedIn.delete(token);
  }
}

/**
 * Capitals make no difference. The first match is taken, and inviting refuses a duplicate address.
 */
export function personWithEmail({ people }: Council, email: string): Person | undefined {
  return people.find((person) => person.email.toLowerCase() === email.toLowerCase());
}

function signIn(
  store: Store,
  council: string,
  person: Person,
  signedInWith: NonNullable<SignedIn['signedInWith']>,
): Answer {
  const token = randomBytes(24).toString('base64url');
  const session = { id: person.id, council, signedInWith };
  person.lastSignInAt = new Date().toISOString();
  // The token is the key, so each sign-in opens a session of its own and leaves earlier ones open.
  store.signedIn.set(token, session);
  return success({ token, ...sessionFacts(store, session) });
}

/**
 * Used both on signing in and when a page asks about its session, so the two answers have the same
 * shape. A session that does not say how it began counts as a password one, and terms is left out
 * when the store has none.
 */
function sessionFacts(store: Store, session: SignedIn): Record<string, unknown> {
  const { council: uid, signedInWith = 'password' } = session;
  const council = councilIn(store, uid);
  const person = personOf(council, session);
  const { id, name, email, role } = person;
  return {
    person: { id, name, email, role },
    account: { uid, title: council.title },
    session: { signedInWith },
    update: store.update,
    ...(store.terms !== null && { terms: termsFor(store, person) }),
  };
}

/**
 * With version 2 in force, a person who accepted 1 gets accepted false and acceptedBefore true.
 * One who never accepted anything gets false for both.
 */
function termsFor({ terms }: Store, { termsAccepted }: Person): Record<string, unknown> {
  const accepted = termsAccepted === terms;
  return { version: terms, accepted, acceptedBefore: !accepted && termsAccepted !== null };
}

type Named = 'account' | 'email' | 'password' | 'invitation' | 'microsoftToken' | 'version';

/**
 * A field that is absent comes back as an empty string, which is what the routes test for when a
 * token or a choice of council is optional.
 */
function texts(asked: Asked): Record<Named, string> {
  const read = (name: Named) => textIn(bodyOf(asked), name) ?? '';
  return {
    account: read('account'),
    email: read('email'),
    password: read('password'),
    invitation: read('invitation'),
    microsoftToken: read('microsoftToken'),
    version: read('version'),
  };
}
