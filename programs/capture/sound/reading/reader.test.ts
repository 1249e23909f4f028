/*
 * Checks the ffmpeg arguments built for an input on each system, and the refusals that come before
 * them, without starting any program.
 */
import { expect, test } from 'vitest';
import { readerArgumentsFor } from './reader.ts';

test('an input is opened by its name, which is one argument', () => {
  const onWindows = readerArgumentsFor('win32', 'USB Mic', null);
  const onAMac = readerArgumentsFor('darwin', 'USB Mic', null);
  expect(onWindows).toContain('audio=USB Mic');
  // Order matters to ffmpeg: what stands before `-i` applies to the input, and what follows it to
  // the output.
  expect(onWindows.join(' ')).toBe(
    '-hide_banner -loglevel warning -nostdin -f dshow -audio_buffer_size 50 -i audio=USB Mic ' +
      '-ac 1 -ar 48000 -f s16le -flush_packets 1 pipe:1',
  );
  expect(onAMac.join(' ')).toContain('-nostdin -f avfoundation -i :USB Mic -ac 1');
});

test('a name that could open another input is refused', () => {
  const listed = [
    { name: 'Mic', whyItCannotBeChosen: 'another input is called so' },
    { name: 'Mic 2', whyItCannotBeChosen: null },
  ];
  expect(readerArgumentsFor('darwin', 'Mic 2', listed)).toContain(':Mic 2');
  expect(() => readerArgumentsFor('darwin', 'Mic', listed)).toThrow(
    'the input "Mic" cannot be chosen by its name: another input is called so',
  );
  // Names are compared exactly, so another case is not listed. With null for a list, as below,
  // only the name itself is checked.
  expect(() => readerArgumentsFor('darwin', 'mic 2', listed)).toThrow('not in the list of inputs');
  expect(() => readerArgumentsFor('win32', 'a:b', null)).toThrow('colon');
});
