/**
 * What vorbels says of a session: who is signed in, at which council, and whether an update or new
 * terms come first.
 */
import { isARecord, isOneOf, numberWritten, textIn } from '../../../tools/records.ts';
import type { VorbelsAnswer } from '../client/callVorbels.ts';
import { SOMETHING_UNEXPECTED_TEXT, VorbelsError } from '../client/vorbelsError.ts';

export type SessionDetails = {
  /** The role is "admin" or "member", or a word newer than this version. */
  person: { id: number; name: string; email: string; role: string };
  account: Account;
  signedInWith: string;
  update: UpdateRecord;
  /** Null when vorbels says nothing about the terms of use. */
  terms: TermsRecord | null;
};

/** `uid` is the council's short name; its title can be empty. */
export type Account = { uid: string; title: string };

const UPDATE_STATES = ['current', 'warn', 'required'] as const;

export type UpdateRecord = {
  state: (typeof UPDATE_STATES)[number];
  /** The last day on which this version works. */
  deadline: string | null;
  /** True while the version may still be used for today's meeting. */
  meetingDay: boolean;
};

export type TermsRecord = {
  /** yyyy-mm-dd */
  version: string;
  accepted: boolean;
  /** The person accepted an older version, so the terms have changed since. */
  acceptedBefore: boolean;
};

const A_TERMS_VERSION = /^\d{4}-\d{2}-\d{2}$/;

/** Fails for an answer without these details. */
export function readSessionDetails(answer: VorbelsAnswer): SessionDetails {
  const [person, account, session] = [answer['person'], answer['account'], answer['session']];
  const update = readUpdate(answer['update']);
  if (isARecord(person) && isARecord(account) && isARecord(session) && update !== null) {
    const [name, email, uid] = [
      textIn(person, 'name'),
      textIn(person, 'email'),
      textIn(account, 'uid'),
    ];
    const signedInWith = textIn(session, 'signedInWith');
    if (name !== null && email !== null && uid !== null && signedInWith !== null) {
      const id = numberWritten(person['id']) ?? NaN;
      const role = textIn(person, 'role') ?? '';
      return {
        person: { id, name, email, role },
        account: { uid, title: textIn(account, 'title') ?? '' },
        signedInWith,
        update,
        terms: readTermsRecord(answer['terms']),
      };
    }
  }
  throw new VorbelsError(200, SOMETHING_UNEXPECTED_TEXT, answer);
}

export function readTermsRecord(given: unknown): TermsRecord | null {
  if (!isARecord(given)) return null;
  const { version, accepted, acceptedBefore } = given;
  if (typeof version !== 'string' || !A_TERMS_VERSION.test(version)) return null;
  if (typeof accepted !== 'boolean') return null;
  return { version, accepted, acceptedBefore: acceptedBefore === true };
}

function readUpdate(given: unknown): UpdateRecord | null {
  if (!isARecord(given) || !isOneOf(UPDATE_STATES, given['state'])) return null;
  const deadline = textIn(given, 'deadline') || null;
  return { state: given['state'], deadline, meetingDay: given['meetingDay'] === true };
}

export function termsPending({ terms }: SessionDetails): boolean {
  return terms !== null && !terms.accepted;
}

/** The same for two sessions of the same person at the same council. */
export function identityKey({ account, person }: SessionDetails): string {
  return `${account.uid} ${person.id}`;
}

export function councilTitle({ uid, title }: Account): string {
  return title || uid;
}
