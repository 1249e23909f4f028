/*
 * Builds the sentences and button labels shown for the people of a council from plain data,
 * keeping no state. peopleController.ts picks a sentence once a change is over: one text for an
 * answered invitation, another for one whose answer was lost. Times pass through one helper, and
 * names are put through `isolated` before they join a sentence.
 */
import { londonClock } from '../../words/times.ts';
import { roleInWords } from '../../council/words.ts';
import { longDateInWords } from '../../words/days.ts';
import { isolated } from '../../words/names.ts';
import type { CodeSent, Person, Role } from './people.ts';

/**
 * Handed to `checkSession` when vorbels answers 401. Reading the list can end that way too, with
 * no change asked for, hence the "If".
 */
export const MESSAGE_CHECK_PEOPLE_CHANGED =
  'If you had just asked for a change to someone at your council, check People to see whether it was made.';
export const MESSAGE_NOT_YOURSELF = 'You cannot change your own role or remove yourself.';

export function sendAgainLabel({ joined }: Person): string {
  return joined ? 'Send a password reset' : 'Send the invitation again';
}

/** Such as "2 November 2026 at 09:05". A text that is no time is shown as it is. */
function whenInWords(time: string): string {
  // Compared with NaN, not tested for being falsy, because 0 is a valid time too.
  const at = Date.parse(time);
  return Number.isNaN(at) ? time : `${longDateInWords(at)} at ${londonClock(at)}`;
}

export function personStateInWords(person: Person): string {
  const { joined, codeUntil, signsInWith, lastSignInAt } = person;
  if (!joined) {
    const code = codeUntil === null ? 'no code open' : `code open until ${whenInWords(codeUntil)}`;
    return `Invited, ${code}`;
  }
  // ['microsoft', 'password'] becomes "Microsoft or a password".
  const means = signsInWith.map((one) => (one === 'microsoft' ? 'Microsoft' : 'a password'));
  const last =
    lastSignInAt === null ? 'not signed in yet' : `last signed in ${whenInWords(lastSignInAt)}`;
  return `Signs in with ${means.join(' or ')}, ${last}`;
}

export function invitedText(sent: CodeSent & { name: string; email: string }): string {
  const { name, email, emailed, codeUntil } = sent;
  // The first sentence names a time, so it needs both a sent email and a `codeUntil`.
  return emailed && codeUntil !== null
    ? `Invited ${isolated(name)}. Their code is on its way to ${email}, and works until ${whenInWords(codeUntil)}.`
    : `${isolated(name)} is added, but the email could not be sent. Use “Send the invitation again” beside their name.`;
}

/** For an invitation whose answer was lost, when the person is now in the list. */
export function invitedUnansweredText({ name }: { name: string }): string {
  return `${isolated(name)} is added, but Ondraval did not say whether the email was sent. If it does not arrive, use “Send the invitation again” beside their name.`;
}

export function sentAgainText(email: string, sent: CodeSent & { isReset: boolean }): string {
  const { emailed, codeUntil, isReset } = sent;
  // Past this check `codeUntil` is a string, so both sentences below can name the time.
  if (!emailed || codeUntil === null) {
    return `The email to ${email} could not be sent just now. Try again later.`;
  }
  const until = whenInWords(codeUntil);
  return isReset
    ? `A code to choose a new password is on its way to ${email}. It works for an hour, until ${until}.`
    : `A new invitation code is on its way to ${email}, and works until ${until}.`;
}

export function roleSetText(name: string, role: Role): string {
  return `${isolated(name)} is ${aRole(role)} now.`;
}

/** "an Admin" or "a Member". */
export function aRole(role: Role): string {
  return `${role === 'admin' ? 'an' : 'a'} ${roleInWords(role)}`;
}
