/*
 * Tests the sign-in through Teams, the account name read from its token, and the connection to
 * Teams, without a network or real waiting. startSignIn serves the token function and both
 * requests from one queue of answers, notes each request in asked, and has begun the sign-in by
 * the time it returns. The tests then call actions, let the promises finish with settle, and move
 * the time with pass.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { SessionDetails } from '../../vorbels/account/sessionDetails.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { createTeamsConnection, type TeamsHost } from '../host/teamsHost.ts';
import { teamsAccountName } from './teamsAccountName.ts';
import { createTeamsSignIn } from './teamsSignIn.ts';

const DETAILS = { account: { uid: 'ferncombe', title: '' }, terms: null } as SessionDetails;
const SESSION = { token: 'session', details: DETAILS };
const LINKED_NOWHERE = new VorbelsError(403, 'Not linked.');

function tokenSaying(payload: string): string {
  return `head.${Buffer.from(payload).toString('base64url')}.signature`;
}

// A name of only spaces is trimmed to nothing and gives null. The star is not a base64 character,
// so decoding throws and gives null, and a text without a dot has an empty payload.
test.each([
  // This text uses both characters that base64url writes differently, and its last group isn't
  // full.
  [tokenSaying('{"preferred_username":" zoë?>@ferncombe.gov.uk "}'), 'zoë?>@ferncombe.gov.uk'],
  [tokenSaying('{"preferred_username":" "}'), null],
  [tokenSaying('{"name":"Zoë"}'), null],
  [tokenSaying('not JSON'), null],
  ['a.*.c', null],
  ['one piece', null],
])('the account of the token %s is %s', (token, account) => {
  expect(teamsAccountName(token)).toBe(account);
});

/** Gives the answers one after another. One that is an error is thrown. */
async function startSignIn(...answers: unknown[]) {
  const asked: unknown[][] = [];
  const timers = createHandTimers();
  let now = 0;
  // An answer is taken when the request is made, so the queue must follow the order of the calls.
  const next =
    (name: string) =>
    async (...given: unknown[]) => {
      asked.push([name, ...given]);
      const answer = answers.shift();
      if (answer instanceof Error) throw answer;
      return answer as typeof SESSION;
    };
  const signIn = createTeamsSignIn({
    getToken: async () => {
      // Only looks at the front of the queue, as an answer meant for the next request must stay
      // there. A promise is taken off and awaited before a token is given, and 'no token' is taken
      // off and becomes a refusal.
      const answer = answers[0];
      if (answer instanceof Promise) await answers.shift();
      if (answer !== 'no token') return tokenSaying('{"preferred_username":"tom@x.example"}');
      answers.shift();
      throw new Error('Refused');
    },
    requests: { signInWithMicrosoft: next('signIn'), joinWithMicrosoft: next('join') },
    timers,
    monotonicNow: () => now,
  });
  // setImmediate fires after the promise callbacks already queued, so a chain of prepared answers
  // has run to its end.
  const settle = async () => {
    await settled();
    return signIn.state();
  };
  // Begun twice on purpose: a second sign-in would use up the next answer and add to asked.
  signIn.begin();
  signIn.begin();
  await settle();
  // The clock moves before the timers fire, so a callback that reads it sees the new time.
  const pass = (milliseconds: number) => {
    now += milliseconds;
    timers.pass(milliseconds);
  };
  return { signIn, asked, settle, pass };
}

test('an account that is not linked yet is linked with a code, and may try one again', async () => {
  const used = new VorbelsError(409, 'Used.');
  const { signIn, asked, settle } = await startSignIn(LINKED_NOWHERE, used, SESSION);
  expect(signIn.state()).toEqual({
    status: 'linkNeeded',
    problem: null,
    busy: false,
    account: 'tom@x.example',
  });
  signIn.actions.link('code-1');
  expect(signIn.state()).toMatchObject({ busy: true });
  expect(await settle()).toMatchObject({ status: 'linkNeeded', problem: 'Used.', busy: false });
  signIn.actions.link('code-2');
  expect(await settle()).toMatchObject({ status: 'signedIn', token: 'session' });
  expect(asked.map(([name]) => name)).toEqual(['signIn', 'join', 'join']);
});

test('a council is chosen, from a list that stays when vorbels does not answer, and kept until signed out', async () => {
  const choice = { councils: [{ uid: 'wharfe', title: null }], master: true };
  const noAnswer = new VorbelsError(null, 'No.');
  const afterALoss = [noAnswer, SESSION, LINKED_NOWHERE, choice];
  const answers = [choice, noAnswer, SESSION, ...afterALoss, SESSION, choice];
  const { signIn, asked, settle, pass } = await startSignIn(...answers);
  signIn.actions.chooseCouncil('wharfe');
  expect(await settle()).toEqual({ status: 'choosingCouncil', busy: false, ...choice });
  signIn.actions.chooseCouncil('wharfe');
  expect(await settle()).toMatchObject({ status: 'signedIn' });

  pass(60_000);
  signIn.actions.sessionLost('session');
  expect(await settle()).toMatchObject({ status: 'problem' });
  signIn.actions.tryAgain();
  expect(await settle()).toMatchObject({ status: 'signedIn' });
  pass(60_000);
  signIn.actions.sessionLost('session');
  // The kept council is refused with LINKED_NOWHERE, and a second request without a council brings
  // the list, all within one settle.
  expect(await settle()).toMatchObject({ status: 'choosingCouncil' });
  signIn.actions.chooseCouncil('wharfe');
  await settle();
  // Trying again while signed in forgets the council, whereas after the problem above it was kept.
  signIn.actions.tryAgain();
  expect(await settle()).toMatchObject({ status: 'choosingCouncil' });
  const councils = asked.map(([, , council]) => council);
  // Nine requests: the first has no council, the next five name wharfe (two choices, the lost
  // session, the new try and the refusal), then come the list, the choice and the last try.
  expect(councils).toEqual([null, ...Array(5).fill('wharfe'), null, 'wharfe', null]);
});

test('a lost session is replaced without a message, unless it is lost at once', async () => {
  const answers = ['no token', SESSION, SESSION];
  const { signIn, asked, settle, pass } = await startSignIn(...answers);
  expect(signIn.state()).toMatchObject({
    status: 'problem',
    message: expect.stringMatching(/^Microsoft Teams would not give/),
  });
  signIn.actions.tryAgain();
  await settle();
  pass(60_000);
  signIn.actions.sessionLost('session');
  // The same loss reported again, while its replacement is being fetched, must start nothing.
  signIn.actions.sessionLost('session');
  expect(await settle()).toMatchObject({ status: 'signedIn', hasLostAPress: false });
  // The refused token led to no request, so these are the sign-in after tryAgain and the one
  // replacement.
  expect(asked).toHaveLength(2);
  // No time has passed since the replacement, so this loss shows the problem at once instead of
  // signing in again.
  signIn.actions.sessionLost('session');
  expect(signIn.state()).toMatchObject({ status: 'problem' });
});

test('the officer is told of a press that was lost with its session once there is a new one', async () => {
  const newer = { ...SESSION, token: 'newer' };
  const { signIn, settle, pass } = await startSignIn(SESSION, newer, SESSION);
  pass(60_000);
  // The press is answered after another request has already lost the session.
  signIn.actions.sessionLost('session');
  // Starts no further sign-in, but its true is still kept for the session on its way.
  signIn.actions.sessionLost('session', true);
  expect(await settle()).toMatchObject({ token: 'newer', hasLostAPress: true });
  pass(60_000);
  // Names the older session while 'newer' is in use, so it is ignored.
  signIn.actions.sessionLost('session', true);
  expect(signIn.state()).toMatchObject({ token: 'newer' });
  // Lost without a press, so the flag from the previous loss must not carry over.
  signIn.actions.sessionLost('newer');
  expect(await settle()).toMatchObject({ token: 'session', hasLostAPress: false });
});

test('Teams that does not answer is given up after a while, and heard should it still do so', async () => {
  const late = Promise.withResolvers<void>();
  const { signIn, settle, pass } = await startSignIn(late.promise, SESSION);
  // One millisecond short of the limit, which the next pass reaches exactly.
  pass(29_999);
  expect(signIn.state().status).toBe('signingIn');
  pass(1);
  expect(signIn.state().status).toBe('problem');
  // The token arrives after the problem is shown, and the sign-in still goes on to take SESSION.
  late.resolve();
  expect((await settle()).status).toBe('signedIn');

  const timers = createHandTimers();
  const host = Promise.withResolvers<Pick<TeamsHost, 'theme' | 'onThemeChange'>>();
  // The cast is enough because the connection reads only the theme and onThemeChange of its host.
  const connection = createTeamsConnection(() => host.promise as Promise<TeamsHost>, timers);
  connection.begin();
  timers.pass(30_000);
  expect(connection.state().hasFailed).toBe(true);
  // The late host replaces the whole state, which clears hasFailed.
  host.resolve({ theme: 'dark', onThemeChange() {} });
  await settle();
  expect(connection.state()).toMatchObject({ hasFailed: false, theme: 'dark' });
});
