/** What vorbels's routes share: how it says yes and no, and whom it answers. */
import { isARecord } from '../../tools/records.ts';
import type { Answer, Answerer, Asked, Route } from '../http/scriptedServer.ts';
import {
  type Council,
  type Person,
  type SignedIn,
  type Store,
  councilIn,
  newPerson,
} from '../council/store.ts';

export type Routes = Partial<Record<Route, Answerer>>;

export type Asker = { session: SignedIn; person: Person; council: Council };

/** vorbels's older routes say no with the status of a yes. */
const SAYS_NO_WITH_200 = /^\/(event|chapter|editing|data|ctrl)\//;

export function success(answer: Record<string, unknown> = {}): Answer {
  return { body: { success: 1, ...answer } };
}

export function refusal(status: number, message: string): Answer {
  return { status, body: { success: 0, message } };
}

/** Answers only someone signed in, and only about their own council where the request names one. */
export function forAPerson(
  store: Store,
  answerer: (
    asker: Asker,
    asked: Asked,
    named: Readonly<Record<string, string>>,
  ) => Answer | Promise<Answer>,
): Answerer {
  return (asked, named) => {
    const session = store.signedIn.get(asked.token ?? '');
    if (!session) {
      return SAYS_NO_WITH_200.test(asked.path)
        ? refusal(200, 'Account Not Found')
        : refusal(401, 'Not Signed In');
    }
    const { account, uid } = bodyOf(asked);
    const about = named['council'] ?? account ?? uid ?? session.council;
    if (about !== session.council) return refusal(403, 'Not Authorised');
    const council = councilIn(store, session.council);
    return answerer({ session, person: personOf(council, session), council }, asked, named);
  };
}

export function forAnAdmin(
  store: Store,
  whatOnlyAnAdminMay: string,
  answerer: Parameters<typeof forAPerson>[1],
): Answerer {
  return forAPerson(store, (asker, asked, named) =>
    asker.person.role === 'admin'
      ? answerer(asker, asked, named)
      : refusal(403, `Only an Admin can ${whatOnlyAnAdminMay}`),
  );
}

/** Gives a body's fields, unchecked: the program that asks has to get them right. */
export function bodyOf({ body }: Asked): Record<string, unknown> {
  return isARecord(body) ? body : {};
}

export function personOf(council: Council, { id }: SignedIn): Person {
  const known = council.people.find((person) => person.id === id);
  return known ?? newPerson({ id, name: `Person ${id}`, email: `person.${id}@council.example` });
}
