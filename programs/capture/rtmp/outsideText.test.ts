/*
 * Checks that control characters become visible escapes, and that too long a text or byte array is
 * cut with its whole size told.
 */
import { expect, test } from 'vitest';
import { inHexadecimal, shownSafely } from './outsideText.ts';

// The limit counts characters before escaping, so 300 line feeds are shown as 600 characters.
test.each([
  ['a\nb\t\u001b[2J\u2028', 'a\\nb\\t\\u001b[2J\\u2028'],
  ['x'.repeat(300), 'x'.repeat(300)],
  ['\n'.repeat(301), `${'\\n'.repeat(300)}... (301 characters in all)`],
])('text from outside keeps to one line of the log', (text, shown) => {
  expect(shownSafely(text)).toBe(shown);
});

test('only the first bytes are shown', () => {
  expect(inHexadecimal(Uint8Array.of(1, 2, 10, 255))).toBe('01020aff');
  expect(inHexadecimal(new Uint8Array(17))).toBe(`${'00'.repeat(16)}... (17 bytes in all)`);
});
