import { expect, test } from 'vitest';
import {
  getLong,
  getString,
  isNull,
  NotAnAnswer,
  objectOf,
  optInt,
  optLong,
  optObject,
  optString,
} from './vorbelsJson.ts';

test('only a JSON object is an answer', () => {
  expect(objectOf('{}')).toEqual({});
  for (const body of ['', '[]', 'null', '5', '"text"', '{"a":1', '{"a":1,}', '{"a":1} x']) {
    expect(objectOf(body)).toBeNull();
  }
});

test.each([
  // value, optInt, optLong (fallback -7), getLong (null: not an answer)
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
])('reads %j as a number', (value, int, long, strict) => {
  const object = { value };
  expect(optInt(object, 'value')).toBe(int);
  expect(optLong(object, 'value', -7)).toBe(long);
  if (strict === null) expect(() => getLong(object, 'value')).toThrow(NotAnAnswer);
  else expect(getLong(object, 'value')).toBe(strict);
});

test('reads texts, objects and what is missing', () => {
  const object = { text: '', number: 5, no: false, none: null, inner: { a: [1, true] }, list: [] };
  expect(getString(object, 'text')).toBe('');
  expect(() => getString(object, 'number')).toThrow('number is not a string');
  expect(optString(object, 'number')).toBe('5');
  expect(optString(object, 'inner')).toBe('{"a":[1,true]}');
  expect(optString(object, 'none')).toBe('');
  expect(optObject(object, 'inner')).toEqual({ a: [1, true] });
  expect(optObject(object, 'list')).toBeNull();
  expect(isNull(object, 'no')).toBe(false);
  // Every object inherits a member of this name.
  expect(isNull(object, 'toString')).toBe(true);
  expect(optString(object, 'toString')).toBe('');
});
