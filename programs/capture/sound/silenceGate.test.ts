/*
 * Drives a silence gate through chains of calls in which each step builds on the state left by the
 * one before, and compares the bytes, their origin and the logged lines.
 */
import { expect, test } from 'vitest';
import { createSilenceGate } from './silenceGate.ts';

const ROOM = Uint8Array.of(9, 9, 9, 9);
const ZEROS = new Uint8Array(4);

test('nothing passes a closed gate, and the room passes an open one as it is', () => {
  const lines: string[] = [];
  const gate = createSilenceGate(null, (line) => lines.push(line));
  gate.close();
  expect(gate.pass(ROOM)).toEqual({ samples: ZEROS, from: 'silence' });
  gate.open();
  gate.open();
  expect(gate.pass(ROOM)).toEqual({ samples: ROOM, from: 'room' });
  gate.replaceTheRoom('silence');
  expect(gate.pass(ROOM)).toEqual({ samples: ZEROS, from: 'room' });
  // This gate was made with null for its sound, so its loop is empty and gives zeros.
  gate.replaceTheRoom('adjournmentSound');
  expect(gate.pass(ROOM)).toEqual({ samples: ZEROS, from: 'room' });
  gate.close();
  expect(gate.pass(ROOM).from).toBe('silence');
  expect(ROOM).toEqual(Uint8Array.of(9, 9, 9, 9));
  expect(lines).toEqual([
    'the gate opened',
    'the room is replaced by silence from now, in place of given as it is,',
    'the room is replaced by the adjournment sound from now, in place of replaced by silence,',
    'the gate closed',
  ]);
});

test('the adjournment sound goes round without a break, and begins anew when chosen anew', () => {
  // The seventh byte is half a sample and is dropped, so the loop is 1 to 6.
  const gate = createSilenceGate(Uint8Array.of(1, 2, 3, 4, 5, 6, 7), () => {});
  gate.open();
  gate.replaceTheRoom('adjournmentSound');
  const heard = [4, 16, 2].flatMap((bytes) => [...gate.pass(new Uint8Array(bytes)).samples]);
  expect(heard).toEqual(Array.from({ length: 22 }, (_, at) => (at % 6) + 1));
  // Choosing what is already chosen changes nothing: 22 bytes have been heard, 22 % 6 is 4, and so
  // the sound goes on at 5.
  gate.replaceTheRoom('adjournmentSound');
  expect(gate.pass(ROOM).samples).toEqual(Uint8Array.of(5, 6, 1, 2));
  gate.replaceTheRoom('silence');
  gate.replaceTheRoom('adjournmentSound');
  expect(gate.pass(ROOM).samples).toEqual(Uint8Array.of(1, 2, 3, 4));
});
