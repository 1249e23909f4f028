import { expect, test } from 'vitest';
import { formsOfASecret, strikeOutSecrets } from './secrets.ts';

test('a secret has a second form only where an address spells it otherwise', () => {
  expect(formsOfASecret('')).toEqual([]);
  expect(formsOfASecret('plain1')).toEqual(['plain1']);
  expect(formsOfASecret('a b&c')).toEqual(['a b&c', 'a%20b%26c']);
  expect(formsOfASecret('half \ud800')).toEqual(['half \ud800']);
});

test.each([
  ['as it is', 'pä@ss/+1', 'no pä@ss/+1!'],
  ['as a part of an address', 'pä@ss/+1', 'no p%C3%A4%40ss%2F%2B1!'],
  ['with small digits', 'pä@ss/+1', 'no p%c3%a4%40ss%2f%2b1!'],
  ['with only some characters encoded', 'pä@ss/+1', 'no p%C3%A4@ss/+1!'],
  ['from a form', 'two words', 'no two+words!'],
  ['with characters that a pattern would read', '(.*)$\\', 'no (.*)$\\!'],
  ['with half of a surrogate pair', 'x\ud800y', 'no x\ud800y!'],
])('a secret is struck out %s', (_, secret, text) => {
  expect(strikeOutSecrets(text, formsOfASecret(secret))).toBe('no <struck-out>!');
});

test('one secret neither uncovers the rest of another nor is found in the marks', () => {
  expect(strikeOutSecrets('out: abc, ab', ['ab', 'abc', 'out'])).toBe(
    '<struck-out>: <struck-out>, <struck-out>',
  );
  expect(strikeOutSecrets('100%25', formsOfASecret('%'))).toBe('100<struck-out>');
  expect(strikeOutSecrets('as it was', [])).toBe('as it was');
});
