import { expect, test } from 'vitest';
import { platformInWords, roleInWords } from './words.ts';

test('a word that is new to this version is shown as it came', () => {
  expect([roleInWords('admin'), roleInWords('clerk'), platformInWords('ios')]).toEqual([
    'Admin',
    'clerk',
    'iPad or iPhone',
  ]);
});
