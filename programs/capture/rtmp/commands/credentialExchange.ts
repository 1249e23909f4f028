/**
 * Wowza's credential exchange, in the "adobe" way. It takes up to three connections:
 *
 * 1. The connect names nobody, and is refused: Wowza asks who is asking.
 * 2. The connect names the user, and is refused: Wowza gives a salt and a challenge, whether or not
 *    it knows the user.
 * 3. The connect carries the response, made from the password, and is accepted or refused for good.
 *
 * Nothing here keeps the credential or a response.
 */
import { createHash } from 'node:crypto';
import type { PublishCredential } from '../../../../protocol/captureProtocol.ts';
import type { RefusalKind } from '../publishing.ts';

/** Each value as it stands in Wowza's words. */
export type ServerChallenge = {
  salt: string | null;
  challenge: string | null;
  opaque: string | null;
};

export type RefusalMeaning =
  | { kind: 'credentialWrong' }
  | { kind: 'challengeGiven'; inTheAdobeWay: boolean; serverChallenge: ServerChallenge }
  | { kind: 'credentialAskedFor'; inTheAdobeWay: boolean }
  | { kind: 'somethingElse' };

/** How far the exchange has gone on an attempt. */
export type CredentialGiven = 'nothing' | 'user' | 'response';

export type ExchangeStep =
  | { step: 'refuse'; refusal: RefusalKind }
  | {
      step: 'connectAgain';
      given: 'user' | 'response';
      /** What the next connect puts after the application. */
      query: string;
      response: string | null;
    };

const ASKS_FOR_A_CREDENTIAL = 'code=403 need auth';
const IN_THE_ADOBE_WAY = 'authmod=adobe';
const REASON_THAT_GIVES_A_CHALLENGE = 'needauth';
const REASONS_THE_CREDENTIAL_IS_WRONG = ['authfailed', 'authfail', 'nosuchuser'];
export const CLIENT_CHALLENGE_BYTES = 4;

const NAMES_STRUCK_OUT = ['user', 'salt', 'challenge', 'opaque', 'response'];
const VALUES_STRUCK_OUT = new RegExp(`\\b(${NAMES_STRUCK_OUT.join('|')})=([^&\\s]*)`, 'g');

export function meaningOfRefusal(words: string): RefusalMeaning {
  if (saysTheCredentialIsWrong(words)) return { kind: 'credentialWrong' };
  const inTheAdobeWay = words.includes(IN_THE_ADOBE_WAY);
  if (valueOf('reason', words) === REASON_THAT_GIVES_A_CHALLENGE) {
    const serverChallenge = {
      salt: valueOf('salt', words),
      challenge: valueOf('challenge', words),
      opaque: valueOf('opaque', words),
    };
    return { kind: 'challengeGiven', inTheAdobeWay, serverChallenge };
  }
  return words.includes(ASKS_FOR_A_CREDENTIAL)
    ? { kind: 'credentialAskedFor', inTheAdobeWay }
    : { kind: 'somethingElse' };
}

/** The reason alone counts: Wowza also says the user's name back, which may be any word. */
export function saysTheCredentialIsWrong(words: string): boolean {
  const reason = valueOf('reason', words);
  return reason !== null && REASONS_THE_CREDENTIAL_IS_WRONG.includes(reason);
}

function valueOf(name: string, words: string): string | null {
  return new RegExp(`(?:^|[?&\\s])${name}=([^&\\s]*)`).exec(words)?.[1] ?? null;
}

export function nextStepOfTheExchange(
  meaning: RefusalMeaning,
  credential: PublishCredential | null,
  given: CredentialGiven,
  clientChallenge: () => string,
): ExchangeStep {
  if (meaning.kind === 'credentialWrong') return { step: 'refuse', refusal: 'credentialWrong' };
  if (meaning.kind === 'somethingElse') return { step: 'refuse', refusal: 'other' };
  if (credential === null) return { step: 'refuse', refusal: 'credentialNeeded' };
  // Wowza asks again after the response, so it turned that down. The exchange never begins again.
  if (given === 'response') return { step: 'refuse', refusal: 'credentialWrong' };

  if (meaning.kind === 'challengeGiven') {
    // A server that answers the named user with a challenge need not say the way again.
    if (!meaning.inTheAdobeWay && given !== 'user') return { step: 'refuse', refusal: 'other' };
    const ours = clientChallenge();
    return {
      step: 'connectAgain',
      given: 'response',
      query: queryWithTheResponse(credential, meaning.serverChallenge, ours),
      response: responseToChallenge(credential, meaning.serverChallenge, ours),
    };
  }
  if (!meaning.inTheAdobeWay || given === 'user') return { step: 'refuse', refusal: 'other' };
  return {
    step: 'connectAgain',
    given: 'user',
    query: queryNamingTheUser(credential.user),
    response: null,
  };
}

/** The user's name is not encoded, as Wowza does not decode it. */
function queryNamingTheUser(user: string): string {
  return `?${IN_THE_ADOBE_WAY}&user=${user}`;
}

function queryWithTheResponse(
  credential: PublishCredential,
  serverChallenge: ServerChallenge,
  clientChallenge: string,
): string {
  const response = responseToChallenge(credential, serverChallenge, clientChallenge);
  const { opaque } = serverChallenge;
  return [
    queryNamingTheUser(credential.user),
    `challenge=${clientChallenge}`,
    `response=${response}`,
    ...(opaque === null ? [] : [`opaque=${opaque}`]),
  ].join('&');
}

export function responseToChallenge(
  { user, password }: PublishCredential,
  { salt, challenge, opaque }: ServerChallenge,
  clientChallenge: string,
): string {
  const firstHash = md5InBase64(user + (salt ?? '') + password);
  return md5InBase64(firstHash + (opaque ?? challenge ?? '') + clientChallenge);
}

function md5InBase64(text: string): string {
  return createHash('md5').update(text).digest('base64');
}

export function clientChallengeFrom(randomBytes: Uint8Array): string {
  if (randomBytes.length !== CLIENT_CHALLENGE_BYTES) {
    throw new Error(`the client's challenge needs ${CLIENT_CHALLENGE_BYTES} random bytes`);
  }
  return Buffer.from(randomBytes).toString('hex');
}

/** Replaces each value of the exchange in a text by its length. */
export function strikeOutExchangeValues(text: string): string {
  return text.replace(VALUES_STRUCK_OUT, (_, name: string, value: string) => {
    return `${name}=<${value.length}>`;
  });
}
