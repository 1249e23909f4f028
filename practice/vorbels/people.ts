/** Who may sign in for a council, and the lists that its transcripts are made with. */
import { isARecord, textIn } from '../../tools/records.ts';
import { type Councillor, type Person, type Store, newPerson, nextId } from '../council/store.ts';
import type { Answer, Answerer } from '../http/scriptedServer.ts';
import {
  type Asker,
  type Routes,
  bodyOf,
  forAPerson,
  forAnAdmin,
  refusal,
  success,
} from './answers.ts';
import { personWithEmail, removePerson, sendACode } from './signIn.ts';

/**
 * The routes that manage people go through forAnAdmin, and those that alter the roster or the key
 * terms through forAPerson. The lists are changed in place on the council's own record, so later
 * reads see the change at once.
 */
export function peopleRoutes(store: Store): Routes {
  const manages = (answerer: Parameters<typeof forAnAdmin>[2]) =>
    forAnAdmin(store, 'manage people', answerer);
  const ofAPerson = (
    carryOut: (person: Person, asker: Asker, body: Record<string, unknown>) => Answer,
  ): Answerer =>
    manages((asker, asked, named) => {
      // The search covers only the asker's own council, so the id of a person elsewhere is
      // answered as not found.
      const person = asker.council.people.find(({ id }) => id === Number(named['id']));
      return person
        ? carryOut(person, asker, bodyOf(asked))
        : refusal(404, 'That person is no longer at this council.');
    });

  return {
    'GET /account/people/:council': manages(({ council }) =>
      success({ people: council.people.map(asListed) }),
    ),
    'POST /account/people/:council/invite': manages(({ council }, asked) => {
      const body = bodyOf(asked);
      const email = textIn(body, 'email') ?? '';
      // The comparison ignores capitals, so the same address typed in another way is still a
      // duplicate. Only this council is searched: a person may be invited to several.
      if (personWithEmail(council, email)) {
        return refusal(409, `${email} can already sign in for this council.`);
      }
      const name = textIn(body, 'name') ?? '';
      // Any role other than admin, or none at all, becomes member.
      const role = body['role'] === 'admin' ? 'admin' : 'member';
      const person = newPerson({ id: nextId(store), name, email, role });
      // The person has to be among the council's people for the code to work, because signing in
      // with a code searches those lists.
      council.people.push(person);
      sendACode(store, person, 'invitation');
      return success({ emailed: true, codeUntil: person.code?.until, person: { name, email } });
    }),
    'POST /account/people/:council/:id/resend': ofAPerson((person) => {
      // A person who has a way to sign in gets a reset code, which works for an hour. One who has
      // not joined yet gets a new invitation, which works for a week. Either replaces the code
      // sent before.
      const kind = hasJoined(person) ? 'reset' : 'invitation';
      sendACode(store, person, kind);
      return success({ emailed: true, codeUntil: person.code?.until, kind });
    }),
    'POST /account/people/:council/:id/role': ofAPerson((person, _asker, { role }) => {
      person.role = role === 'admin' ? 'admin' : 'member';
      return success();
    }),
    'POST /account/people/:council/:id/remove': ofAPerson((person, { session }) => {
      // This also ends the sessions that the person has open at this council.
      removePerson(store, session.council, person);
      return success();
    }),

    'GET /info/roster/:council': (_asked, { council = '' }) => {
      const { roster = [] } = store.councils.get(council) ?? {};
      return success({ members: roster.map((member) => withItsPhoto(store, member)) });
    },
    'PUT /account/roster/:council': forAPerson(store, ({ council: { roster } }, asked) => {
      const { members } = bodyOf(asked);
      const sent = Array.isArray(members) ? members.filter(isARecord) : [];
      const own = sent.map((member): Councillor => {
        // The known entry is spread first, so the id, name and role below win over it. Party,
        // ward, photo and source are kept from the known entry and are not read from the request.
        // An unknown member starts blank, with a new id and the source added.
        const known = roster.find(({ id }) => id === member['id']);
        const blank = { party: null, ward: null, photo: null, source: 'added' } as const;
        return {
          ...(known ?? blank),
          id: known?.id ?? String(nextId(store)),
          name: textIn(member, 'name') ?? '',
          role: textIn(member, 'role'),
        };
      });
      // Councillors from the committee system stay whatever was sent, while those added by hand
      // stay only if the sent list has them. This list must be made before the splice, which
      // empties the roster.
      const fromTheSystem = roster.filter(({ source }) => source === 'moderngov');
      roster.splice(0, Infinity, ...fromTheSystem, ...own);
      return success();
    }),
    'POST /account/roster/:council/refresh': forAPerson(store, ({ council: { roster } }) => {
      // Counts the councillors already held and alters nothing, so the figures for changes are all
      // zero.
      const councillors = roster.filter(({ source }) => source === 'moderngov').length;
      const changes = { added: 0, changed: 0, unlisted: 0, relisted: 0 };
      return success({ councillors, ...changes, photosCopied: 0, photosFailed: 0 });
    }),
    'POST /account/roster/:council/:id/photo': forAPerson(store, (asker, asked, { id }) => {
      const councillor = asker.council.roster.find((member) => member.id === id);
      if (!councillor) return refusal(404, 'That councillor is no longer listed.');
      const body = Buffer.from(textIn(bodyOf(asked), 'photo') ?? '', 'base64');
      // The time and a fresh id give each upload a name of its own, so a new photo also gets a new
      // address. The id is written as 16 hexadecimal digits: 26 becomes fourteen zeros and 1a.
      const name = `added-${Date.now()}-${nextId(store).toString(16).padStart(16, '0')}.jpg`;
      // The same path is the key in store.files and the value on the councillor, so the two must
      // match. withItsPhoto puts the archive's address in front when the roster is read.
      councillor.photo = `/static-assets/roster/${asker.session.council}/${name}`;
      store.files.set(councillor.photo, { type: 'image/jpeg', body });
      return success();
    }),

    'GET /info/keyterms/:council': (_asked, { council = '' }) =>
      success({ keyterms: store.councils.get(council)?.keyTerms ?? [] }),
    'POST /account/keyterms/:council': forAPerson(store, ({ council }, asked) => {
      const { keyterms } = bodyOf(asked);
      // The whole list is replaced, so a term that was not sent is gone. A term is enabled unless
      // false was sent for it.
      const terms = (Array.isArray(keyterms) ? keyterms.filter(isARecord) : []).map((sent) => ({
        term: textIn(sent, 'term') ?? '',
        enabled: sent['enabled'] !== false,
      }));
      council.keyTerms.splice(0, Infinity, ...terms);
      return success();
    }),
  };
}

/** A councillor as vorbels and the transcription service list one. */
export function withItsPhoto(store: Store, member: Councillor): Record<string, unknown> {
  // Returns a copy, so the stored member keeps the bare path.
  const { photo } = member;
  return { ...member, photo: photo === null ? null : store.archiveAddress + photo };
}

function asListed(person: Person): Record<string, unknown> {
  const { id, name, email, role, code, lastSignInAt } = person;
  // A code that has run out is still on the person, but is listed like no code at all, with
  // codeUntil null.
  const codeWorks = code !== null && Date.parse(code.until) > Date.now();
  const signsInWith = [
    ...(person.microsoft === null ? [] : ['microsoft']),
    ...(person.password === null ? [] : ['password']),
  ];
  const codeUntil = codeWorks ? code.until : null;
  return { id, name, email, role, joined: hasJoined(person), codeUntil, signsInWith, lastSignInAt };
}

/**
 * One way to sign in is enough. An invitation that has not been used does not count.
 */
function hasJoined({ password, microsoft }: Person): boolean {
  return password !== null || microsoft !== null;
}
