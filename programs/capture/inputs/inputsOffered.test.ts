import { expect, test } from 'vitest';
import { createInputIds, inputsForTheStatus, inputsOffered } from './inputsOffered.ts';
import type { SoundInput } from './soundInputs.ts';

const listing = (...names: string[]): SoundInput[] =>
  names.map((name) => ({ name, whyItCannotBeChosen: name.includes(':') ? 'a reason' : null }));

const inWords = (inputs: { id: number; name: string }[]) =>
  inputs.map(({ id, name }) => `${id} ${name}`).join(', ');

test('an input keeps its id while others come and go', () => {
  const ids = createInputIds();
  expect(inWords(inputsOffered(listing('a', 'x:y', 'b'), ids))).toBe('1 a, 2 b');
  expect(inWords(inputsOffered(listing('c', 'b'), ids))).toBe('2 b, 3 c');
  expect(inWords(inputsOffered(listing('c', 'a'), ids))).toBe('1 a, 3 c');
  expect([0, 2, 4, 1.5].map((id) => ids.nameOf(id))).toEqual([null, 'b', null, null]);

  // An input that is being read, though it can no longer be chosen, stays in its place.
  expect(inWords(inputsForTheStatus(listing('c', 'a'), ids, 'b'))).toBe('1 a, 2 b, 3 c');
  expect(inWords(inputsForTheStatus(listing('c', 'a'), ids, 'a'))).toBe('1 a, 3 c');
});
