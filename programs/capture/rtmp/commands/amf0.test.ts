/*
 * Checks AMF0 against bytes written out by hand, so that a mistake made alike in writing and
 * reading cannot hide. Well-formed values go both ways; what a server may send wrongly is only
 * read, and must give the values read whole before the fault together with the reason for
 * stopping.
 */
import { expect, test } from 'vitest';
import { type Amf0Value, amf0EcmaArray, amf0Object, decodeAmf0, encodeAmf0 } from './amf0.ts';

/**
 * The spaces only group the bytes for the eye. They must go, as Node stops reading hex at the
 * first character that is no hex digit.
 */
const bytesOf = (text: string) => Buffer.from(text.replaceAll(' ', ''), 'hex');

test.each<[string, Amf0Value[], string]>([
  ['a command', ['connect', 1], '02 0007 636f6e6e656374 00 3ff0000000000000'],
  ['plain values', [true, false, null, undefined], '0101 0100 05 06'],
  ['lists', [[], [1, null]], '0a 00000000 0a 00000002 00 3ff0000000000000 05'],
  ['objects', [amf0Object({}), amf0Object({ a: 'ä' })], '03 000009 03 0001 61 02 0002 c3a4 000009'],
  [
    'ECMA arrays',
    [amf0EcmaArray({ b: true, a: null })],
    '08 00000002 0001 62 0101 0001 61 05 000009',
  ],
])('%s are written and read back', (_, values, bytes) => {
  expect(Buffer.from(encodeAmf0(values))).toEqual(bytesOf(bytes));
  expect(decodeAmf0(bytesOf(bytes))).toEqual({ values, refused: null });
});

test('a text of more than 65535 bytes is a long string', () => {
  const text = 'x'.repeat(65536);
  const bytes = encodeAmf0([text.slice(1), text]);
  expect(Buffer.from(bytes.subarray(0, 3))).toEqual(bytesOf('02ffff'));
  // The first text takes 1 + 2 + 65535 = 65538 bytes, so the second begins there, with its own
  // marker and a length of four bytes.
  expect(Buffer.from(bytes.subarray(65538, 65543))).toEqual(bytesOf('0c00010000'));
  expect(decodeAmf0(bytes).values).toEqual([text.slice(1), text]);
  expect(() => encodeAmf0([amf0Object({ '': 1 })])).toThrow(
    'a property name of 0 bytes cannot be written in AMF0',
  );
});

/**
 * Fifteen objects each hold the next as their property a, and the sixteenth is empty. One more
 * value inside it, even a null, would be at depth 17.
 */
const SIXTEEN_DEEP = '03 0001 61'.repeat(15) + '03';
const SIXTEEN_ENDS = '000009'.repeat(16);

test.each<[string, string, Amf0Value[], string | null]>([
  ['nothing', '', [], null],
  ['a text cut short', '02 0005 6161', [], 'AMF0 cut short at byte 5'],
  ['a type not read', '05 0b', [null], 'AMF0 type 0x0b is not read here'],
  ['an end out of place', '09', [], 'AMF0 type 0x09 is not read here'],
  [
    'a list that claims more than there is',
    '05 0a 000f4240 050505',
    [null],
    'AMF0 cut short at byte 9',
  ],
  [
    'an empty name that is not the end',
    '03 0000 05',
    [],
    'an AMF0 object has an empty property name that is not its end',
  ],
  ['any byte but 0 for true', '0102', [true], null],
  ['a wrong count', '08 00000005 0001 61 05 000009 05', [amf0EcmaArray({ a: null }), null], null],
  [
    'a name twice',
    '03 0001 61 05 0001 62 05 0001 61 0101 000009',
    [amf0Object({ a: true, b: null })],
    null,
  ],
  ['no UTF-8', '02 0001 ff', ['\ufffd'], null],
  ['too deep', `${SIXTEEN_DEEP} 0001 61 05 ${SIXTEEN_ENDS}`, [], 'AMF0 nested deeper than 16'],
])('a server may send %s', (_, bytes, values, refused) => {
  // A list or object cut off midway is dropped whole: of the list that claims 1,000,000 members
  // and has three, nothing is given, but the null before it stays.
  expect(decodeAmf0(bytesOf(bytes))).toEqual({ values, refused });
});

test('sixteen objects one inside another are read', () => {
  expect(decodeAmf0(bytesOf(SIXTEEN_DEEP + SIXTEEN_ENDS)).refused).toBeNull();
});
