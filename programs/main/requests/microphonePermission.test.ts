/*
 * Runs microphoneBeforePreparing over a table of platforms and words of the system, with a made-up
 * microphone that counts how often it is asked. Each row is checked for the sentence that the
 * officer gets, the number of questions to the system and the line for the log.
 */
import { expect, test } from 'vitest';
import {
  MESSAGE_MICROPHONE_REFUSED_IN_THE_STORE_PACKAGE,
  MESSAGE_MICROPHONE_REFUSED_ON_A_MAC,
  MESSAGE_MICROPHONE_REFUSED_ON_WINDOWS,
  microphoneBeforePreparing,
} from './microphonePermission.ts';

test.each([
  ['darwin', false, 'denied', MESSAGE_MICROPHONE_REFUSED_ON_A_MAC],
  ['darwin', false, 'granted', null],
  ['win32', false, 'denied', MESSAGE_MICROPHONE_REFUSED_ON_WINDOWS],
  ['win32', true, 'unknown', MESSAGE_MICROPHONE_REFUSED_IN_THE_STORE_PACKAGE],
  ['win32', true, 'granted', null],
  ['linux', false, 'denied', null],
])('on %s (Store package: %s), the system says %s', async (...tried) => {
  const [platform, isAWindowsStorePackage, word, refusal] = tried;
  let asked = 0;
  const notes: string[] = [];
  const microphone = {
    async ask() {
      asked += 1;
      return word === 'granted';
    },
    status: () => word,
  };
  const note = (line: string) => void notes.push(line);
  expect(
    await microphoneBeforePreparing({ platform, isAWindowsStorePackage, microphone, note }),
  ).toBe(refusal);
  // Only a Mac is asked; Windows is judged by its status alone, and Linux isn't looked at.
  expect(asked).toBe(platform === 'darwin' ? 1 : 0);
  const soRefused = refusal === null ? '' : ', so the broadcast was refused';
  expect(notes).toEqual(
    platform === 'linux' ? [] : [`the microphone at Broadcast this meeting: ${word}${soRefused}`],
  );
});
