/*
 * Checks the words for people's states and how the controller reports a change that fails. The
 * controller runs against plain functions in place of the service, so each test decides what is
 * answered and what was really done. A refusal must leave the invitation undone, while a lost
 * answer must be settled by what the list of people shows afterwards. Changes run on after the
 * call returns, so the tests wait until working is null or the callback has come.
 */
import { expect, test, vi } from 'vitest';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import type { Person } from './people.ts';
import { createPeople } from './peopleController.ts';
import { invitedText, personStateInWords, sentAgainText } from './peopleWords.ts';

const HANNAH: Person = {
  id: 3,
  name: 'Hannah Doyle',
  email: 'hannah@ferncombe.invalid',
  role: 'member',
  joined: true,
  codeUntil: null,
  signsInWith: ['microsoft', 'password'],
  lastSignInAt: null,
};
/**
 * In November London keeps UTC, so the words show the same 09:05.
 */
const UNTIL = '2026-11-02T09:05:00Z';

test('how somebody signs in, and what became of their code', () => {
  // London is an hour ahead of UTC in July, so 23:30 on 1 July must read as 00:30 on 2 July.
  expect(
    [
      HANNAH,
      { ...HANNAH, signsInWith: ['password'], lastSignInAt: '2026-07-01T23:30:00Z' },
      { ...HANNAH, joined: false },
      { ...HANNAH, joined: false, codeUntil: UNTIL },
    ].map(personStateInWords),
  ).toEqual([
    'Signs in with Microsoft or a password, not signed in yet',
    'Signs in with a password, last signed in 2 July 2026 at 00:30',
    'Invited, no code open',
    'Invited, code open until 2 November 2026 at 09:05',
  ]);
  const { name, email } = HANNAH;
  expect(invitedText({ name, email, emailed: false, codeUntil: UNTIL })).toBe(
    'Hannah Doyle is added, but the email could not be sent. Use “Send the invitation again” beside their name.',
  );
  expect(sentAgainText(email, { emailed: true, codeUntil: UNTIL, isReset: true })).toBe(
    'A code to choose a new password is on its way to hannah@ferncombe.invalid. It works for an hour, until 2 November 2026 at 09:05.',
  );
});

const NOTE =
  'If you had just asked for a change to someone at your council, check People to see whether it was made.';

// Each row has the status, the service's message, the text shown and the calls of checkSession. A
// 401 replaces the message and passes the note on, a 403 has the session checked without a note,
// and a 409 leaves the session alone.
test.each([
  [401, 'Signed out', 'Ondraval did not accept that, so it was not done. Try again.', [[NOTE]]],
  [403, 'Only an Admin can manage people', 'Only an Admin can manage people', [[null]]],
  [409, 'They can sign in already.', 'They can sign in already.', []],
])('an invitation refused with %i is no invitation', async (status, message, text, checks) => {
  const checkSession = vi.fn();
  const vorbels = {
    readPeople: vi.fn(async () => [HANNAH]),
    invitePerson: () => Promise.reject(new VorbelsError(status, message)),
    sendAgain: vi.fn(),
    setRole: vi.fn(),
    removePerson: vi.fn(),
  };
  const people = createPeople({
    vorbels,
    checkSession,
  });
  const invited = vi.fn();
  people.invite({ name: 'Nadia', email: 'n@ferncombe.invalid', role: 'member' }, invited);
  // Asked while the invitation is still under way, so it must be dropped and not queued;
  // removePerson is checked for that at the end.
  people.remove(HANNAH);
  await vi.waitFor(() => expect(people.state().working).toBeNull());
  expect(invited).not.toHaveBeenCalled();
  expect(people.state()).toMatchObject({ outcome: { text, isRefusal: true } });
  expect(checkSession.mock.calls).toEqual(checks);
  expect(vorbels.removePerson).not.toHaveBeenCalled();
});

test('whoever was invited though the answer was lost is added, and shown', async () => {
  // The email has a capital N here and a small one in the invitation, so finding her must not
  // depend on case.
  const nadia: Person = { ...HANNAH, id: 9, name: 'Nadia Rahman', email: 'N@ferncombe.invalid' };
  const listed = [HANNAH];
  const people = createPeople({
    vorbels: {
      // Hands out a copy, so that a later push or pop doesn't alter a list the controller already
      // holds.
      readPeople: async () => [...listed],
      async invitePerson() {
        // The person is added before the error is thrown: the invitation was made, but its answer
        // never came. The null status stands for no answer at all.
        listed.push(nadia);
        throw new VorbelsError(null, 'Ondraval cannot be reached.');
      },
      sendAgain: vi.fn(),
      // Fails without changing anything, so the list still has her as a member and the outcome
      // must be a refusal.
      setRole: () => Promise.reject(new VorbelsError(null, 'Ondraval cannot be reached.')),
      async removePerson() {
        // Takes off the last one, which is Nadia by then, before failing. As she is gone from the
        // list, the removal must count as done despite the 502.
        listed.pop();
        throw new VorbelsError(502, 'Ondraval is having trouble.');
      },
    },
    checkSession: vi.fn(),
  });
  const isOver = () => vi.waitFor(() => expect(people.state().working).toBeNull());
  const invitation = { name: nadia.name, email: 'n@ferncombe.invalid', role: 'member' } as const;
  // The first list must be in before the invitation starts, so that she is seen to be new in the
  // next one.
  await vi.waitFor(() => expect(people.state().people.read).toBe('loaded'));
  const invited = vi.fn();
  people.invite(invitation, invited);
  // The callback that empties the form must come once even though the call itself failed.
  await vi.waitFor(() => expect(invited).toHaveBeenCalledOnce());
  expect(people.state().outcome?.text).toMatch(/^Nadia Rahman is added, but Ondraval did not say/);
  await vi.waitFor(() => expect(people.state().people).toMatchObject({ value: { length: 2 } }));

  people.setRole(nadia, 'admin');
  await isOver();
  expect(people.state().outcome).toMatchObject({ isRefusal: true });
  people.remove(nadia);
  await isOver();
  expect(people.state().outcome).toMatchObject({ isRefusal: false });
});
