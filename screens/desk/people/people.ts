/** Who may sign in for the council, as vorbels keeps them: it decides what is allowed. */
import { textIn } from '../../../tools/records.ts';
import { callVorbels, type VorbelsAnswer } from '../../vorbels/client/callVorbels.ts';
import { positiveWholeNumberOrNull, recordsIn, textOrNull } from '../../vorbels/client/values.ts';

export type Person = {
  id: number;
  name: string;
  email: string;
  role: string;
  /** They have signed in with their code. */
  joined: boolean;
  /** When the open code stops working. */
  codeUntil: string | null;
  signsInWith: readonly string[];
  lastSignInAt: string | null;
};

export type Role = 'admin' | 'member';
export type Invitation = { name: string; email: string; role: Role };

/** A code that was to be sent by email. */
export type CodeSent = { emailed: boolean; codeUntil: string | null };

export async function readPeople(token: string, council: string): Promise<Person[]> {
  const { people } = await callVorbels({ method: 'GET', path: peoplePath(council), token });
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

/** Gives the name and the email as vorbels keeps them. */
export async function invitePerson(
  token: string,
  council: string,
  invitation: Invitation,
): Promise<CodeSent & { name: string; email: string }> {
  const path = peoplePath(council, '/invite');
  const answer = await callVorbels({ method: 'POST', path, token, body: invitation });
  const [person = {}] = recordsIn([answer['person']]);
  return {
    ...readCodeSent(answer),
    name: textIn(person, 'name') ?? invitation.name,
    email: textIn(person, 'email') ?? invitation.email,
  };
}

/** An invitation, or a code to choose a new password for somebody who has joined. */
export async function sendAgain(
  token: string,
  council: string,
  id: number,
): Promise<CodeSent & { isReset: boolean }> {
  const path = peoplePath(council, `/${id}/resend`);
  const answer = await callVorbels({ method: 'POST', path, token });
  return { ...readCodeSent(answer), isReset: answer['kind'] === 'reset' };
}

export async function setRole(
  token: string,
  council: string,
  id: number,
  role: Role,
): Promise<void> {
  const path = peoplePath(council, `/${id}/role`);
  await callVorbels({ method: 'POST', path, token, body: { role } });
}

export async function removePerson(token: string, council: string, id: number): Promise<void> {
  await callVorbels({ method: 'POST', path: peoplePath(council, `/${id}/remove`), token });
}

function peoplePath(council: string, suffix = ''): string {
  return `/account/people/${encodeURIComponent(council)}${suffix}`;
}

function readCodeSent({ emailed, codeUntil }: VorbelsAnswer): CodeSent {
  return { emailed: emailed === true, codeUntil: textOrNull(codeUntil) };
}
