/*
 * Runs the exchange on refusals written out as text, without a connection. Through stepAfter,
 * meaningOfRefusal reads a refusal and nextStepOfTheExchange decides on it, so a case covers both.
 * The hash, the reading of values and the striking out are also checked by themselves.
 */
import { expect, test } from 'vitest';
import {
  type CredentialGiven,
  meaningOfRefusal,
  nextStepOfTheExchange,
  responseToChallenge,
  strikeOutExchangeValues,
} from './credentialExchange.ts';

const CREDENTIAL = { user: 'clerk', password: 'pä@ss/+1' };
const ASKED = '[ AccessManager.Reject ] : [ code=403 need auth; authmod=adobe ] : ';
const CHALLENGED = '[ AccessManager.Reject ] : [ authmod=adobe ] : ?reason=needauth&user=clerk';
const VALUES = '&salt=s4lt==&challenge=ch4==&opaque=0p4==';

/**
 * The client's challenge is fixed, as a random one would change the response on each run.
 */
const stepAfter = (words: string, given: CredentialGiven = 'nothing', credential = CREDENTIAL) =>
  nextStepOfTheExchange(meaningOfRefusal(words), credential, given, () => '0a0b0c0d');

test('the user is named, and then the challenge is answered', () => {
  expect(stepAfter(ASKED)).toEqual({
    step: 'connectAgain',
    given: 'user',
    query: '?authmod=adobe&user=clerk',
    response: null,
  });
  const withOpaque = stepAfter(CHALLENGED + VALUES, 'user');
  // Worked out with openssl: md5(user salt password) in base64, then md5(that opaque ours).
  const response = 'C0cN1KeICJjOtSsJJmNEpQ==';
  expect(withOpaque).toEqual({
    step: 'connectAgain',
    given: 'response',
    query: `?authmod=adobe&user=clerk&challenge=0a0b0c0d&response=${response}&opaque=0p4==`,
    response,
  });
});

const answer = (salt: string | null, challenge: string | null, opaque: string | null) =>
  responseToChallenge(CREDENTIAL, { salt, challenge, opaque }, '0a0b0c0d');

test('what Wowza left out counts as nothing, and the challenge stands in for the opaque', () => {
  // With no opaque the challenge c is hashed; with an opaque of c the challenge is passed over.
  // Both hash the same text.
  expect(answer('s', 'c', null)).toBe(answer('s', 'other', 'c'));
  expect(answer(null, 'c', '')).toBe(answer('', null, null));
});

// The same words can end differently: what was given before decides whether another ask means a
// wrong credential or an exchange that cannot go on.
test.each<[string, string, CredentialGiven, string]>([
  [
    'a wrong response',
    '[ authmod=adobe ] : ?reason=authfailed&opaque=x',
    'response',
    'credentialWrong',
  ],
  ['an unknown user', '?reason=nosuchuser', 'user', 'credentialWrong'],
  ['another ask after the response', CHALLENGED + VALUES, 'response', 'credentialWrong'],
  ['another ask for the user', ASKED, 'user', 'other'],
  ['another way of asking', 'code=403 need auth; authmod=other', 'nothing', 'other'],
  ['a challenge out of the blue', '?reason=needauth', 'nothing', 'other'],
  ['anything else', 'application is full, user=authfailed', 'nothing', 'other'],
])('%s refuses the attempt', (_, words, given, refusal) => {
  expect(stepAfter(words, given)).toEqual({ step: 'refuse', refusal });
});

test('a value is read only behind its own name', () => {
  // A name counts only at the start or after ?, & or white space, so xsalt is passed over. The
  // value runs to the next & or white space, and the first match wins over salt=late.
  expect(meaningOfRefusal('xsalt=no ?reason=needauth&salt=a=b?c&d salt=late')).toMatchObject({
    serverChallenge: { salt: 'a=b?c', challenge: null, opaque: null },
  });
});

test('every value of the exchange is shown as its length', () => {
  // A value ends only at & or white space, so the bracket counts: ab) gives 3.
  expect(strikeOutExchangeValues('?authmod=adobe&user=clerk&response= (salt=ab) xsalt=ab')).toBe(
    '?authmod=adobe&user=<5>&response=<0> (salt=<3> xsalt=ab',
  );
});
