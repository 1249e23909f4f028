import { expect, test } from 'vitest';
import { isolated } from './names.ts';

test.each([
  ['Full Council', 'Full Council'],
  ['Siân Ó Brádaigh 张伟', 'Siân Ó Brádaigh 张伟'],
  ['ועדה', '\u2068ועדה\u2069'],
  ['Planning\u202e', '\u2068Planning\u202e\u2069'],
  ['Planning\u2069\u202e', '\u2068Planning\u202e\u2069'],
  ['\u2067Planning', '\u2068Planning\u2069'],
])('%j leaves the words around it in their order', (name, shown) => {
  expect(isolated(name)).toBe(shown);
});
