/** What the sign-in screens say when the device doesn't let them keep or forget the token. */
import { isolated } from '../../words/names.ts';

/** What the screens run in, as far as it changes these sentences. */
export type SignInPlace = 'mac' | 'computer' | 'tablet' | 'browser';

export const STORAGE_BLOCKED_WORDS: Readonly<Record<SignInPlace, string>> = {
  mac: 'This device would not let Ondraval keep your sign-in in its secure storage. If your Mac asks whether Ondraval may use it, choose Always Allow, then try again. If it does not ask, open Keychain Access (search for it with Spotlight), double-click “Ondraval Safe Storage”, and on its Access Control tab press + and add Ondraval from Applications. Press Save Changes, then quit Ondraval and open it again. If it still says this, contact your IT team.',
  computer:
    'This device would not let Ondraval keep your sign-in in its secure storage. Restart this device, then try again. If it happens again, contact your IT team.',
  tablet:
    'This device would not let Ondraval keep your sign-in in its secure storage. Restart the device, then try again. If it happens again, contact Ondraval support.',
  browser:
    'This browser is blocking the storage Ondraval needs to keep you signed in. Allow this site to keep data, then try again.',
};

const MESSAGE_NO_STORAGE_LEFT =
  'This device has no storage left, so it cannot keep your sign-in. Delete files the device does not need, such as downloads, photographs and videos, then try again.';
/** The system's code for a full disk, with which a computer's failure begins. */
const NO_STORAGE_LEFT = 'ENOSPC';

export const MESSAGE_SIGNED_OUT_SIGN_IN_AGAIN =
  'You have been signed out. Sign in again to carry on.';
/** Shown above a page that stays open, as something on it would be lost. */
export const MESSAGE_SIGNED_OUT_IN_ANOTHER_TAB =
  'You have been signed out in another tab or window. Sign in there again, then carry on here.';
export const MESSAGE_ACCOUNT_DELETED = 'Your account is deleted.';

const MESSAGE_MAY_STILL_BE_SIGNED_IN_IT_TEAM =
  'This device would not let Ondraval remove your sign-in, so it may still be signed in next time it opens. Sign out again then, or contact your IT team.';
const MESSAGE_MAY_STILL_BE_SIGNED_IN_SUPPORT =
  'This device would not let Ondraval remove your sign-in, so it may still be signed in next time it opens. Sign out again then, or contact Ondraval support.';
const MESSAGE_ENDS_BY_ITSELF =
  'Signed out on this device. Ondraval could not be told just now, so the sign-in will end by itself after 30 days unused.';

export function signInNotKept(place: SignInPlace, failure: unknown): string {
  const isFull = failure instanceof Error && failure.message.startsWith(NO_STORAGE_LEFT);
  return isFull ? MESSAGE_NO_STORAGE_LEFT : STORAGE_BLOCKED_WORDS[place];
}

export function nowSignedInAs(name: string): string {
  return `This browser is now signed in as ${isolated(name)}, from another tab or window. Any page you had open has closed, and nothing more was sent as you.`;
}

/** What to say after a sign-out, or null when all of it worked. */
export function signOutOutcome({
  place,
  hadToken,
  unreadable,
  forgotten,
  ended,
}: {
  place: SignInPlace;
  hadToken: boolean;
  /** True when the device could not say whether there was a token. */
  unreadable: boolean;
  forgotten: boolean;
  /** True when vorbels no longer takes the token. */
  ended: boolean;
}): string | null {
  if (!forgotten && !ended) {
    return place === 'mac' || place === 'computer'
      ? MESSAGE_MAY_STILL_BE_SIGNED_IN_IT_TEAM
      : MESSAGE_MAY_STILL_BE_SIGNED_IN_SUPPORT;
  }
  return (hadToken && !ended) || unreadable ? MESSAGE_ENDS_BY_ITSELF : null;
}

export function withNotice(sentence: string, notice: string | null): string {
  return notice ? `${sentence} ${notice}` : sentence;
}
