/**
 * The requests about the people who may sign in for the council. vorbels decides what is allowed.
 */
import { textIn } from '../../../tools/records.ts';
import { callVorbels, type VorbelsAnswer } from '../../vorbels/client/callVorbels.ts';
import { positiveWholeNumberOrNull, recordsIn, textOrNull } from '../../vorbels/client/values.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

export type Person = {
  id: number;
  name: string;
  email: string;
  role: string;
  /** True once the person has signed in with their code. */
  joined: boolean;
  /** When the code that was sent stops working. */
  codeUntil: string | null;
  signsInWith: readonly string[];
  lastSignInAt: string | null;
};

export type Role = 'admin' | 'member';
export type Invitation = { name: string; email: string; role: Role };

/** Whether the email with the code was sent, and until when the code works. */
export type CodeSent = { emailed: boolean; codeUntil: string | null };

export async function readPeople(session: VorbelsSession): Promise<Person[]> {
  const { people } = await callVorbels({
    method: 'GET',
    path: peoplePath(session.council),
    session,
  });
  return recordsIn(people).flatMap((person) => {
    const id = positiveWholeNumberOrNull(person['id']);
    if (id === null) return [];
    const means = person['signsInWith'];
    return {
      id,
      name: textIn(person, 'name') ?? '',
      email: textIn(person, 'email') ?? '',
      role: textIn(person, 'role') ?? '',
      joined: person['joined'] === true,
      codeUntil: textOrNull(person['codeUntil']),
      signsInWith: Array.isArray(means) ? means.filter((one) => typeof one === 'string') : [],
      lastSignInAt: textOrNull(person['lastSignInAt']),
    };
  });
}

/** Gives the name and the email as vorbels stores them. */
export async function invitePerson(
  session: VorbelsSession,
  invitation: Invitation,
): Promise<CodeSent & { name: string; email: string }> {
  const path = peoplePath(session.council, '/invite');
  const answer = await callVorbels({ method: 'POST', path, session, body: invitation });
  const [person = {}] = recordsIn([answer['person']]);
  return {
    ...readCodeSent(answer),
    name: textIn(person, 'name') ?? invitation.name,
    email: textIn(person, 'email') ?? invitation.email,
  };
}

/** Sends the invitation again. Somebody who has joined gets a code to choose a new password. */
export async function sendAgain(
  session: VorbelsSession,
  id: number,
): Promise<CodeSent & { isReset: boolean }> {
  const path = peoplePath(session.council, `/${id}/resend`);
  const answer = await callVorbels({ method: 'POST', path, session });
  return { ...readCodeSent(answer), isReset: answer['kind'] === 'reset' };
}

export async function setRole(session: VorbelsSession, id: number, role: Role): Promise<void> {
  const path = peoplePath(session.council, `/${id}/role`);
  await callVorbels({ method: 'POST', path, session, body: { role } });
}

export async function removePerson(session: VorbelsSession, id: number): Promise<void> {
  await callVorbels({
    method: 'POST',
    path: peoplePath(session.council, `/${id}/remove`),
    session,
  });
}

function peoplePath(council: string, suffix = ''): string {
  return `/account/people/${encodeURIComponent(council)}${suffix}`;
}

function readCodeSent({ emailed, codeUntil }: VorbelsAnswer): CodeSent {
  return { emailed: emailed === true, codeUntil: textOrNull(codeUntil) };
}
