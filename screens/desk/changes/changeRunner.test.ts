import { setImmediate as settle } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { createChangeRunner } from './changeRunner.ts';

function newRunner(tokenOrNotAccepted = () => Promise.resolve('token')) {
  const checkSession = vi.fn();
  return { checkSession, runner: createChangeRunner({ tokenOrNotAccepted, checkSession }) };
}

test('one change at a time, and each that is made is counted before what follows it', async () => {
  const { runner } = newRunner();
  const seen: unknown[] = [];
  runner.run(
    'save',
    () => Promise.resolve(),
    () => seen.push(runner.state().done),
  );
  runner.run('delete', () => Promise.resolve(void seen.push('deleted')));
  expect(runner.state().working).toBe('save');
  await settle();
  expect([seen, runner.state()]).toEqual([[1], { working: null, refusal: null, done: 1 }]);
});

test.each([
  [new VorbelsError(409, 'Not now.'), 'Not now.', 0],
  [new Error('a fault'), 'Something unexpected happened. Try again.', 0],
  [
    new VorbelsError(426, 'Too old'),
    'Ondraval did not accept that, so it was not done. Try again.',
    1,
  ],
])('a change that fails with %o', async (failure, message, sessionChecks) => {
  const { checkSession, runner } = newRunner();
  runner.run('save', () => Promise.reject(failure));
  await settle();
  expect(runner.state()).toEqual({ working: null, refusal: { change: 'save', message }, done: 0 });
  expect(checkSession).toHaveBeenCalledTimes(sessionChecks);
});

test('nothing is sent without a token, and nobody is told once the screen is gone', async () => {
  const change = vi.fn(() => Promise.resolve());
  const signedOut = newRunner(() => Promise.reject(new VorbelsError(401, 'Signed out')));
  signedOut.runner.run('save', change);
  await settle();
  expect([change.mock.calls, signedOut.checkSession.mock.calls.length]).toEqual([[], 1]);

  const { runner } = newRunner();
  const then = vi.fn();
  runner.run('save', change, then);
  runner.end();
  await settle();
  expect([change.mock.calls, then.mock.calls]).toEqual([[['token']], []]);
});
