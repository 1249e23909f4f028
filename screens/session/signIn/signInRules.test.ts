/*
 * Fixes what the sign-in rules accept, mostly at the edges of each range, and how they tidy typed
 * or copied text.
 */
import { expect, test } from 'vitest';
import {
  councilFromText,
  invitationFromText,
  invitationProblem,
  passwordProblem,
} from './signInRules.ts';

// Outer spaces and capitals are forgiven in a council, but a space inside is not. A code loses its
// inner line break as well.
test('a council is taken as people type it, and a code as they copy it', () => {
  expect([' Ferncombe ', 'fern combe', ''].map(councilFromText)).toEqual(['ferncombe', null, null]);
  const copied = ' qX7w2Lr9-TfA0\n vHd_48nKe5Jm ';
  expect(invitationFromText(copied)).toBe('qX7w2Lr9-TfA0vHd_48nKe5Jm');
  expect(invitationProblem(copied)).toBeNull();
});

// From 16 to 128 characters pass. An empty code passes too, so callers that need one must test for
// it.
test.each([
  ['a'.repeat(16), false],
  ['a'.repeat(128), false],
  ['', false],
  ['a'.repeat(15), true],
  ['a'.repeat(129), true],
  [`${'a'.repeat(20)}.`, true],
])('the code %j is refused: %s', (code, isRefused) => {
  expect(invitationProblem(code) !== null).toBe(isRefused);
});

test('a password has from 10 to 256 characters', () => {
  const lengths = [9, 10, 256, 257].map((length) => passwordProblem('x'.repeat(length)) === null);
  expect(lengths).toEqual([false, true, true, false]);
});
