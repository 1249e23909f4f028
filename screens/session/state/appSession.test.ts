import { expect, test, vi } from 'vitest';
import type { MicrosoftResult } from '../../microsoft/microsoftSignIn.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { type AppSessionParts, createAppSession } from './appSession.ts';
import type { SessionDetails } from '../../vorbels/account/sessionDetails.ts';
import type { NewSession, SessionRequests } from '../../vorbels/account/sessionRequests.ts';
import { signInNotKept } from './sessionWords.ts';

const PRIYA: SessionDetails = {
  person: { id: 1, name: 'Priya Nair', email: 'priya@ferncombe.gov.uk', role: 'admin' },
  account: { uid: 'ferncombe', title: 'Ferncombe Borough Council' },
  signedInWith: 'password',
  update: { state: 'current', deadline: null, meetingDay: false },
  terms: null,
};
const HANNAH = { ...PRIYA, person: { ...PRIYA.person, id: 3, name: 'Hannah Doyle' } };
const SIGNED_OUT = new VorbelsError(401, 'Signed out');
const OUT_OF_REACH = new VorbelsError(null, 'Ondraval cannot be reached.');

const settle = () => new Promise((resolve) => setImmediate(resolve));

function allow(isAllowed: boolean): void {
  if (!isAllowed) throw new Error('The storage is blocked');
}

/** vorbels answers a check with what `answers` has for the token. */
function newSession(token: string | null, place: AppSessionParts['place'] = 'browser') {
  const kept = { token, reads: true, keeps: true, forgets: true };
  const page = { isSomethingHeld: false };
  const answers: Record<string, SessionDetails | Error> = { priya: PRIYA, hannah: HANNAH };
  let [now, inFront] = [0, () => {}];
  const ended = vi.fn(async () => {});
  const check = vi.fn(async (asked: string) => {
    const answer = answers[asked] ?? SIGNED_OUT;
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const requests = { check, end: ended } as unknown as SessionRequests;
  const microsoftResult: { value: MicrosoftResult | Promise<MicrosoftResult> } = {
    value: { kind: 'cancelled' },
  };
  const session = createAppSession({
    place,
    requests,
    microsoft: {
      leavesThePage: false,
      run: async (_purpose, onAnswered) => (onAnswered(), microsoftResult.value),
      cancel: () => {},
      takeTheReturn: () => null,
    },
    tokens: {
      read: async () => (allow(kept.reads), kept.token),
      keep: async (next) => (allow(kept.keeps), void (kept.token = next)),
      forget: async () => (allow(kept.forgets), void (kept.token = null)),
    },
    pinToken: () => {},
    councils: { readLast: async () => 'ferncombe', keepLast: async () => {} },
    now: () => now,
    isSomethingHeld: () => page.isSomethingHeld,
    onActive: (listener) => ((inFront = listener), () => {}),
  });
  return {
    ...session,
    kept,
    page,
    answers,
    requests,
    check,
    ended,
    microsoftResult,
    pass: (milliseconds: number) => void (now += milliseconds),
    comeToTheFront: () => (inFront(), settle()),
  };
}

test('a check whose token changes under it goes on with the new one, three times at most', async () => {
  const { kept, check, actions, state } = newSession('priya');
  check.mockImplementationOnce(async () => ((kept.token = 'hannah'), PRIYA));
  await actions.checkAgain();
  expect(state()).toMatchObject({ status: 'signedIn', details: HANNAH, notice: null });

  check.mockImplementation(async () => ((kept.token += '+'), PRIYA));
  check.mockClear();
  await actions.checkAgain();
  expect(check).toHaveBeenCalledTimes(3);
  expect(state()).toMatchObject({ status: 'unreachable' });
});

test('quiet checks share a request and its answer for half a minute, and change nothing when vorbels is away', async () => {
  const { actions, check, answers, pass, state } = newSession('priya');
  await actions.checkAgain();
  check.mockClear();
  await Promise.all([actions.checkKeepingThePage(), actions.checkKeepingThePage()]);
  pass(29_999);
  await actions.checkKeepingThePage();
  expect(check).toHaveBeenCalledTimes(1);
  pass(1);
  answers['priya'] = OUT_OF_REACH;
  await actions.checkKeepingThePage();
  expect(check).toHaveBeenCalledTimes(2);
  expect(state()).toMatchObject({ status: 'signedIn' });
});

test('a sign-out in another tab closes the pages here, unless something would be lost', async () => {
  const { actions, kept, page, begin, comeToTheFront, state } = newSession('priya');
  begin();
  await settle();
  kept.token = null;
  page.isSomethingHeld = true;
  await comeToTheFront();
  await actions.checkKeepingThePage();
  expect(state()).toMatchObject({
    status: 'signedIn',
    notice: expect.stringMatching(/^You have been signed out in another tab/),
  });
  page.isSomethingHeld = false;
  await actions.checkAgain();
  expect(state()).toMatchObject({
    status: 'signedOut',
    notice: 'You have been signed out. Sign in again to carry on.',
  });
});

test('a session that is over signs out and is forgotten, whoever notices', async () => {
  const { actions, answers, kept, begin, comeToTheFront, state } = newSession('priya');
  begin();
  await settle();
  answers['priya'] = SIGNED_OUT;
  await comeToTheFront();
  expect(state()).toMatchObject({ status: 'signedOut', lastCouncil: 'ferncombe' });
  expect(kept.token).toBeNull();
  kept.token = 'priya';
  await actions.checkKeepingThePage('If you have just deleted your account, that is done.');
  expect(state()).toMatchObject({
    notice:
      'You have been signed out. Sign in again to carry on. If you have just deleted your account, that is done.',
  });
});

test('a closed page that only now hears of the sign-out does not disturb the sign-in screen', async () => {
  const { actions, answers, check, state } = newSession('priya');
  await actions.checkAgain();
  answers['priya'] = SIGNED_OUT;
  await actions.signOut();
  actions.showJoin();
  check.mockClear();
  await Promise.all([actions.checkAgain(), actions.checkKeepingThePage()]);
  expect([state().status, check.mock.calls]).toEqual(['joining', []]);
});

test.each([SIGNED_OUT, OUT_OF_REACH, { ...PRIYA, terms: { version: '2026-01-01' } as never }])(
  'an answer that a newer one overtook changes nothing: %o',
  async (late) => {
    const { actions, check, begin, comeToTheFront, state } = newSession('priya');
    begin();
    await settle();
    const overtaken = Promise.withResolvers<SessionDetails>();
    check.mockReturnValueOnce(overtaken.promise);
    const slow = actions.checkAgain();
    await comeToTheFront();
    const shown = state();
    expect(shown).toMatchObject({ status: 'signedIn', details: PRIYA });
    if (late instanceof Error) overtaken.reject(late);
    else overtaken.resolve(late);
    await slow;
    expect(state()).toBe(shown);
  },
);

test('a check without an answer leaves the person signed in whom an earlier check has let in', async () => {
  const { actions, check, begin, comeToTheFront, state } = newSession('priya');
  begin();
  await settle();
  const [earlier, later] = [
    Promise.withResolvers<SessionDetails>(),
    Promise.withResolvers<SessionDetails>(),
  ];
  check.mockReturnValueOnce(earlier.promise).mockReturnValueOnce(later.promise);
  await comeToTheFront();
  const checking = actions.checkAgain();
  await settle();
  earlier.resolve(PRIYA);
  await settle();
  later.reject(OUT_OF_REACH);
  await checking;
  expect(state()).toMatchObject({ status: 'signedIn', details: PRIYA });
});

test('the late answer to a sign-out leaves the screen for joining open', async () => {
  const { actions, ended, state } = newSession('priya');
  await actions.checkAgain();
  const told = Promise.withResolvers<void>();
  ended.mockReturnValueOnce(told.promise);
  const signingOut = actions.signOut();
  await settle();
  await actions.checkKeepingThePage();
  actions.showJoin();
  told.reject(OUT_OF_REACH);
  await signingOut;
  expect(state()).toMatchObject({ status: 'joining' });
});

test('whoever signs in while vorbels is still being told of a sign-out stays signed in', async () => {
  const { actions, ended, kept, requests, state } = newSession('priya');
  await actions.checkAgain();
  const told = Promise.withResolvers<void>();
  ended.mockReturnValueOnce(told.promise);
  const signingOut = actions.signOut();
  await settle();
  requests.signInWithPassword = async () => ({ token: 'hannah', details: HANNAH });
  await actions.signIn('ferncombe', 'hannah@ferncombe.gov.uk', 'x');
  told.reject(OUT_OF_REACH);
  await signingOut;
  expect(state()).toMatchObject({ status: 'signedIn', details: HANNAH });
  expect(kept.token).toBe('hannah');
});

test('the page says so when somebody else has signed in on another tab', async () => {
  const { actions, kept, state } = newSession('priya');
  await actions.checkAgain();
  kept.token = 'hannah';
  await actions.checkKeepingThePage();
  expect(state()).toMatchObject({
    notice: expect.stringMatching(/^This browser is now signed in as Hannah Doyle,/),
  });
});

test('the new session is ended again when its token cannot be stored', async () => {
  const { actions, kept, ended, requests, state } = newSession(null);
  await actions.checkAgain();
  requests.signInWithPassword = async () => ({ token: 'priya', details: PRIYA });
  kept.keeps = false;
  expect(await actions.signIn('ferncombe', 'priya@ferncombe.gov.uk', 'x')).toMatch(
    /^This browser is blocking the storage/,
  );
  expect(ended).toHaveBeenCalledWith('priya');
  expect(state()).toMatchObject({ status: 'signedOut' });
  kept.reads = false;
  await actions.checkAgain();
  expect(state()).toEqual({ status: 'storageBlocked' });
});

test('a sign-in that a full disk keeps out is told so, as no restart would help', () => {
  const failure = new Error('ENOSPC: no space left on device, write');
  expect(signInNotKept('computer', failure)).toMatch(/^This device has no storage left/);
});

const MAY_STILL_BE = /may still be signed in .* or contact Ondraval support\.$/;
const MAY_STILL_BE_IT_TEAM = /may still be signed in .* or contact your IT team\.$/;
const ENDS_BY_ITSELF = /^Signed out on this device\. .* after 30 days unused\.$/;

test.each([
  ['browser', {}, null, null],
  ['browser', {}, SIGNED_OUT, null],
  ['browser', {}, OUT_OF_REACH, ENDS_BY_ITSELF],
  ['browser', { reads: false }, null, ENDS_BY_ITSELF],
  // The token stays stored, so the person may still be signed in.
  ['browser', { reads: false, forgets: false }, null, MAY_STILL_BE],
  ['tablet', { forgets: false }, OUT_OF_REACH, MAY_STILL_BE],
  ['computer', { forgets: false }, OUT_OF_REACH, MAY_STILL_BE_IT_TEAM],
  ['computer', { forgets: false }, null, null],
] as const)(
  'signing out on a %s whose store is %o, answered with %s',
  async (place, store, failure, notice) => {
    const { actions, kept, ended, state } = newSession('priya', place);
    Object.assign(kept, store);
    if (failure) ended.mockRejectedValue(failure);
    await actions.signOut();
    const expected = notice === null ? null : expect.stringMatching(notice);
    expect(state()).toMatchObject({ status: 'signedOut', notice: expected });
  },
);

test('a sign-in with Microsoft that is given up does not undo one that came after all', async () => {
  const { actions, microsoftResult, requests, state } = newSession(null);
  await actions.checkAgain();
  const [answer, givenUp] = [
    Promise.withResolvers<NewSession>(),
    Promise.withResolvers<MicrosoftResult>(),
  ];
  requests.signInWithPassword = () => answer.promise;
  microsoftResult.value = givenUp.promise;
  const signingIn = actions.signIn('ferncombe', 'priya@ferncombe.gov.uk', 'x');
  actions.signInWithMicrosoft();
  answer.resolve({ token: 'priya', details: PRIYA });
  await signingIn;
  givenUp.resolve({ kind: 'cancelled' });
  await settle();
  expect(state()).toMatchObject({ status: 'signedIn' });
});

test('Microsoft: cancelled, refused, and a council that must be chosen', async () => {
  const { actions, microsoftResult, requests, state } = newSession(null);
  await actions.checkAgain();
  actions.joinWithMicrosoft('an-invitation-for-tom');
  await settle();
  expect(state()).toEqual({
    status: 'joining',
    invitation: 'an-invitation-for-tom',
    problem: null,
  });

  microsoftResult.value = { kind: 'token', microsoftToken: 'of Microsoft' };
  const councils = [{ uid: 'ferncombe', title: null }];
  const signIn = vi.fn<SessionRequests['signInWithMicrosoft']>(async () => ({
    councils,
    master: false,
  }));
  requests.signInWithMicrosoft = signIn;
  actions.signInWithMicrosoft();
  await settle();
  expect(state()).toEqual({ status: 'choosingCouncil', councils });
  signIn.mockRejectedValueOnce(new VorbelsError(403, 'Not that one.'));
  expect(await actions.chooseCouncil('ferncombe')).toBe('Not that one.');
  signIn.mockRejectedValueOnce(new VorbelsError(401, 'Too late.'));
  expect(await actions.chooseCouncil('ferncombe')).toBeNull();
  expect(state()).toMatchObject({ status: 'signedOut', problem: 'Too late.' });
});
