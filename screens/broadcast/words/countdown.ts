/** Words for the five seconds before going live, in which the officer can still cancel. */

export const LABEL_GO_LIVE = 'Go live';
export const LABEL_CANCEL_GOING_LIVE = 'Cancel';
export const MESSAGE_COUNTDOWN_CONNECTION_LOST =
  'Countdown stopped: the connection was lost. Nothing from the room has been sent.';
export const MESSAGE_COUNTDOWN_IN_BACKGROUND =
  'Countdown stopped: Ondraval went into the background. Nothing from the room has been sent.';
export const MESSAGE_NOT_GONE_LIVE_CONNECTION_LOST =
  'Not gone live: the connection was lost. Nothing from the room has been sent.';
export const LABEL_LIVE_OUTPUTS = 'Live outputs';
export const LIVE_OUTPUT_NAME = 'Ondraval';
export const MESSAGE_PUBLIC_ON_SHORT = "On: anyone can listen on your council's player";
export const MESSAGE_PUBLIC_OFF_SHORT = 'Off: nobody can listen. The meeting is still recorded.';
export const MESSAGE_PUBLIC_NOT_KNOWN = 'Not known';
export const LABEL_STARTING_IN = 'Starting in';
export const LABEL_GO_LIVE_NOW = 'Go live now';

export function goLiveHeading(meeting: string): string {
  return `Go live with ${meeting}?`;
}

export function startingInWords(n: number): string {
  return n === 1 ? `Starting in ${n} second` : `Starting in ${n} seconds`;
}

export const CANCEL_WORDS = {
  question: 'Cancel the broadcast? Nothing from the room has been sent.',
  yes: 'Cancel the broadcast',
  no: 'Do not cancel',
} as const;
