/** The sentences with which the browser's own capture refuses something. */
import { RELAY_NO_ANSWER } from '../relay/relayLink.ts';
import { MICROPHONE_NOT_TAKEN, SOUND_NOT_STARTED } from '../roomSound/roomSound.ts';

export const BROWSER_CAPTURE_MESSAGES = {
  alreadyBroadcasting: 'This browser is already broadcasting.',
  notInABrowser: 'This is not ready in a web browser yet. Use the Ondraval app.',
  notBroadcasting: 'This device is not broadcasting a meeting just now.',
  noAdjournmentSound: 'The adjournment sound is not on this device. Call support.',
  couldNotStart: 'The broadcast could not start. Call support.',
} as const;

const MICROPHONE_NOT_ALLOWED =
  'This browser has not been allowed to use the microphone. Allow it from the icon in the address bar, then try again.';
const MICROPHONE_NOT_OPENED =
  'The microphone could not be opened. Check it is plugged in, close other apps that may be using it, and try again.';

/** Sentences by the name of the error with which the microphone failed. */
const SOUND_FAILURES: Readonly<Record<string, string>> = {
  NotAllowedError: MICROPHONE_NOT_ALLOWED,
  SecurityError: MICROPHONE_NOT_ALLOWED,
  [SOUND_NOT_STARTED]:
    "This browser would not start the room's sound, so the broadcast could not start. Try again, or use the Ondraval app.",
  [MICROPHONE_NOT_TAKEN]:
    'This browser cannot take sound from this microphone. Choose another microphone, or use Chrome, Edge or the Ondraval app.',
};

/** Sentences by the word with which the relay refused. */
const RELAY_REFUSALS = new Map<string, string>([
  [
    'notThisCouncil',
    'Ondraval would not let this sign-in broadcast for this council. Sign in again, or call support.',
  ],
  ['vorbelsNotAnswering', 'Ondraval did not answer, so the broadcast could not start. Try again.'],
  [
    'anotherBroadcast',
    'Another browser is already broadcasting for this council, so this one cannot. Stop that one first.',
  ],
  ['noAddress', 'Ondraval has no broadcast address for this council. Call support.'],
  [
    RELAY_NO_ANSWER,
    'The Ondraval browser service did not answer, so the broadcast could not start. Try again, or use the Ondraval app.',
  ],
  [
    'councilFull',
    "Ondraval is holding as many recordings from this council's browsers as it can, so this one cannot start. Use the Ondraval app, and call support.",
  ],
  [
    'diskFull',
    'The Ondraval browser service is short of space, so the broadcast could not start. Use the Ondraval app, and call support.',
  ],
]);

export function soundFailureInWords(failure: unknown): string {
  const name = failure instanceof Error ? failure.name : '';
  return SOUND_FAILURES[name] ?? MICROPHONE_NOT_OPENED;
}

export function relayRefusalInWords(failure: unknown): string {
  const why = failure instanceof Error ? failure.message : '';
  return RELAY_REFUSALS.get(why) ?? BROWSER_CAPTURE_MESSAGES.couldNotStart;
}
