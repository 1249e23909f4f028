import { expect, test } from 'vitest';
import { whatIsRead } from './whichInput.ts';

const taken = (read: string) => ({ read, takenAsTheChoice: true });
const read = (name: string) => ({ read: name, takenAsTheChoice: false });
const nothing = (because: string) => ({ read: null, because });

test.each([
  ['the only input is taken as the choice', null, ['a'], null, null, taken('a')],
  ['nobody picked one of two', null, ['a', 'b'], null, null, nothing('noInputChosen')],
  ['there is none', null, [], null, null, nothing('nothingOffered')],
  ['the one being read goes on when another comes', null, ['a', 'b'], 'b', null, read('b')],
  ['the one chosen is there', 'b', ['a', 'b'], null, null, read('b')],
  ['no other takes the place of the one chosen', 'b', ['a'], null, null, nothing('inputUnplugged')],
  ['another is chosen while one is read', 'b', ['a', 'b'], 'a', ['a', 'b'], read('b')],
  ['another is chosen and gone', 'b', ['a'], 'a', ['a'], nothing('inputUnplugged')],
  ['its reader runs while it is listed at all', 'a', ['a 2'], 'a', ['a', 'a 2'], read('a')],
  ['no reader starts on it after a failure', 'a', ['a 2'], 'a', null, nothing('inputUnplugged')],
  ['the one being read is gone', 'a', ['b'], 'a', ['b'], nothing('inputUnplugged')],
])('%s', (_, choice, offered, beingRead, listed, decision) => {
  expect(whatIsRead(choice, offered, beingRead, listed)).toMatchObject(decision);
});
