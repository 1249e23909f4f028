/**
 * The presses: what the screens ask of this device's capture in one word, answered only with whether
 * it was taken. Every program on the way makes its part of them from this list. For a new one the
 * compiler then asks what the capture host and a browser's own capture do with it.
 */
import { isOneOf } from './records.ts';

/** Each with its channel over the bridge. */
export const PRESS_CHANNELS = {
  /** The screens are asking vorbels to start the meeting. */
  startAsked: 'capture:start-asked',
  /** vorbels has started the meeting, the screens say. */
  goLive: 'capture:go-live',
  /** The meeting that is being carried on is over. */
  giveUp: 'capture:give-up',
  pause: 'capture:pause',
  /** Asked every half second for as long as the button is held. */
  holdMute: 'capture:hold-mute',
  letGoOfMute: 'capture:let-go-of-mute',
  adjournmentSoundOn: 'capture:adjournment-sound-on',
  adjournmentSoundOff: 'capture:adjournment-sound-off',
  endTheTest: 'capture:end-the-test',
} as const;

export type Press = keyof typeof PRESS_CHANNELS;

const PRESSES = Object.keys(PRESS_CHANNELS) as Press[];

export function isAPress(call: unknown): call is Press {
  return isOneOf(PRESSES, call);
}

/** An operation for each press, all made alike. */
export function everyPress<Answer>(passOn: (press: Press) => Answer): Record<Press, () => Answer> {
  const operations = PRESSES.map((press) => [press, () => passOn(press)]);
  return Object.fromEntries(operations) as Record<Press, () => Answer>;
}
