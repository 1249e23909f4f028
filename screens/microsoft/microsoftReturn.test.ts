import { expect, test } from 'vitest';
import type { MicrosoftPending } from './authorizeRequest.ts';
import { checkMicrosoftReturn, readTokenAnswer } from './microsoftReturn.ts';
import { microsoftTenant } from './registration.ts';

const PENDING: MicrosoftPending = {
  state: 'ours',
  verifier: 'verifier',
  redirectAddress: 'http://localhost/',
  tenant: 'organizations',
  startedAt: 1000,
  purpose: { kind: 'signIn' },
};
const AN_HOUR = 3_600_000;
const NOT_STARTED_HERE = /did not start here/;

test.each([
  ['?state=ours&code=c', 0, { kind: 'code', code: 'c' }],
  ['#state=ours&code=c', AN_HOUR, { kind: 'code', code: 'c' }],
  ['?state=ours&code=c', AN_HOUR + 1, /took over an hour/],
  ['?state=theirs&code=c', 0, NOT_STARTED_HERE],
  ['?state=ours&state=ours&code=c', 0, NOT_STARTED_HERE],
  ['?state=ours&code=c&code=d', 0, NOT_STARTED_HERE],
  ['?code=c', 0, NOT_STARTED_HERE],
  ['?state=ours', 0, NOT_STARTED_HERE],
  ['?state=ours&error=access_denied&error_subcode=cancel', 0, { kind: 'cancelled' }],
  ['?state=ours&error=access_denied', 0, /need to allow Ondraval\.$/],
  [
    '?state=ours&error=server_error&error_description=AADSTS90099%3A+The+application',
    0,
    /need to allow Ondraval\. \(Microsoft's code: AADSTS90099\)$/,
  ],
])('a return with %s after %i ms', (returned, after, expected) => {
  const checked = checkMicrosoftReturn(returned, PENDING, PENDING.startedAt + after);
  expect(checked).toMatchObject(
    expected instanceof RegExp
      ? { kind: 'problem', message: expect.stringMatching(expected) }
      : expected,
  );
});

test('a return that nobody waits for is refused, whatever it holds', () => {
  expect(checkMicrosoftReturn('?state=ours&code=c', null, 0)).toMatchObject({ kind: 'problem' });
});

test('only a token is taken for one', () => {
  const answers = ['{"access_token":"t"}', '{"access_token":""}', '<html>'];
  const read = answers.map((body) => readTokenAnswer({ status: 200, body }).kind);
  expect(read).toEqual(['token', 'problem', 'problem']);
});

test('a build takes one organisation, and no personal accounts', () => {
  expect([' ', 'Ferncombe.gov.uk'].map(microsoftTenant)).toEqual([
    'organizations',
    'ferncombe.gov.uk',
  ]);
  expect(() => microsoftTenant('9188040d-6c67-4c5b-b112-36a304b66dad')).toThrow(/organisation/);
  expect(() => microsoftTenant('common')).toThrow(/organisation/);
});
