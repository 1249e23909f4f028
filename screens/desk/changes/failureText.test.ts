import { expect, test, vi } from 'vitest';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { failureText } from './failureText.ts';

test.each([
  [new VorbelsError(409, 'Not now.'), 'Not now.', 0],
  [new Error('a fault'), 'Something unexpected happened. Try again.', 0],
  [
    new VorbelsError(426, 'Too old'),
    'Ondraval did not accept that, so it was not done. Try again.',
    1,
  ],
])('a change that fails with %o', (failure, message, sessionChecks) => {
  const checkSession = vi.fn();
  expect(failureText(failure, checkSession)).toBe(message);
  expect(checkSession).toHaveBeenCalledTimes(sessionChecks);
});
