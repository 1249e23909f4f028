import { expect, test } from 'vitest';
import {
  anyTextIn,
  isNull,
  neededNumberIn,
  neededTextIn,
  NotAnAnswer,
  numberIn,
  objectIn,
  smallNumberIn,
} from './vorbelsJson.ts';

test.each([
  // value, smallNumberIn, numberIn (fallback -7), neededNumberIn (null: not an answer)
  [4_294_967_297, 1, 4_294_967_297, 4_294_967_297],
  [2_147_483_648, -2_147_483_648, 2_147_483_648, 2_147_483_648],
  [1.9, 1, 1, 1],
  [-1.9, -1, -1, -1],
  [-0.5, 0, 0, 0],
  ['7', 7, 7, 7],
  ['-7', -7, -7, -7],
  ['1.0', 1, 1, null],
  ['1e2', 100, 100, null],
  ['12.7', 12, 12, null],
  ['007', 0, -7, 7],
  ['+12', 0, -7, 12],
  [' 7', 0, -7, null],
  ['7\n', 0, -7, null],
  ['1.', 0, -7, null],
  ['0x10', 0, -7, null],
  ['1e999', 0, -7, null],
  ['', 0, -7, null],
  [true, 0, -7, null],
  [null, 0, -7, null],
  [undefined, 0, -7, null],
  [[7], 0, -7, null],
])('reads %j as a number', (value, small, number, needed) => {
  const object = { value };
  expect(smallNumberIn(object, 'value')).toBe(small);
  expect(numberIn(object, 'value', -7)).toBe(number);
  if (needed === null) expect(() => neededNumberIn(object, 'value')).toThrow(NotAnAnswer);
  else expect(neededNumberIn(object, 'value')).toBe(needed);
});

test('reads texts, objects and what is missing', () => {
  const object = { text: '', number: 5, no: false, none: null, inner: { a: [1, true] }, list: [] };
  expect(neededTextIn(object, 'text')).toBe('');
  expect(() => neededTextIn(object, 'number')).toThrow('number is not a string');
  expect(anyTextIn(object, 'number')).toBe('5');
  expect(anyTextIn(object, 'inner')).toBe('{"a":[1,true]}');
  expect(anyTextIn(object, 'none')).toBe('');
  expect(objectIn(object, 'inner')).toEqual({ a: [1, true] });
  expect(objectIn(object, 'list')).toBeNull();
  expect(isNull(object, 'no')).toBe(false);
  // Every object inherits a member of this name.
  expect(isNull(object, 'toString')).toBe(true);
  expect(anyTextIn(object, 'toString')).toBe('');
});
