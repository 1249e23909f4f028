import { expect, test } from 'vitest';
import { bytesInWords } from './sizes.ts';

test.each([
  [null, '—'],
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [12_897_485, '12.3 MB'],
  [1024 ** 5, '1024.0 TB'],
])('says %j as %s', (bytes, words) => {
  expect(bytesInWords(bytes)).toBe(words);
});
