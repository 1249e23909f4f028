/** Words for stopping a broadcast, and for what the stop achieved. */
import { lengthInWords, shortLength } from '../../words/times.ts';
import { BROADCAST_STEPS_IN_WORDS } from './steps.ts';

export const STOP_WORDS = {
  button: 'Stop the broadcast',
  question: 'Stop the broadcast? Listeners will hear nothing more of this meeting.',
  yes: 'Stop now',
  no: 'Carry on broadcasting',
} as const;

/** Words for a stop from outside the Broadcast page: before the sign-in, or for another council. */
export const STOP_THIS_DEVICE_WORDS = {
  button: "Stop this device's broadcast",
  question:
    "Stop this device's broadcast? It will send and record nothing more. Ondraval is not told: if the meeting has started, someone signed in must end it on the Broadcast page.",
  stopAndKeepTheRecording: 'It was still going on: stop, and keep the recording',
  stopAndLeaveItOut: 'It had ended: stop, and leave that recording out',
  no: 'Do not stop',
} as const;

/** Shown when the capture refused to stop, or did not stop in time. */
export const MESSAGE_COULD_NOT_STOP =
  "This device's broadcast could not be stopped. Try again. If it will not stop, restart the device.";
/**
 * Shown when the device has stopped but vorbels could not be told. The reason follows after a
 * space.
 */
export const MESSAGE_STOP_NOT_TOLD =
  'This device has stopped sending. Ondraval could not be told the meeting is over.';
/** Shown on the sign-in screen when vorbels could not be told because the session was over. */
export const MESSAGE_STOP_NOT_TOLD_SIGN_IN =
  'This device has stopped sending, but Ondraval could not be told the meeting is over. Once signed in, press Broadcast a meeting and stop it there.';
/** Shown when vorbels has the council on air without a meeting. */
export const MESSAGE_BROADCAST_WITHOUT_MEETING =
  'Ondraval shows a broadcast with no meeting, which the app cannot stop. Call support.';

/** Shown when a browser was cut off and still has sound to send after the stop. */
export const MESSAGE_KEEP_THIS_PAGE_OPEN =
  'Keep this page open until it is sent: the sound is kept nowhere else.';

/** `seconds` is 0 when the sound is sent and only the stop itself remains to be told. */
export function toSendAfterTheStopLine(seconds: number): string {
  return seconds === 0
    ? BROADCAST_STEPS_IN_WORDS.stopping
    : `Stopped. Still to be sent to Ondraval: ${lengthInWords(seconds)} of sound.`;
}

export const STOP_COUNTDOWN_WORDS = {
  stoppingIn: 'Stopping in',
  listeners: 'Listeners',
  hearUntilTheCountEnds: 'They hear the meeting until the count ends.',
  hearUntilYouStop: 'They hear the meeting until you stop it.',
} as const;

export function stoppingInWords(n: number): string {
  return n === 1 ? `Stopping in ${n} second` : `Stopping in ${n} seconds`;
}

export const LABEL_BACK_TO_THE_MEETINGS = 'Back to the meetings';
export const MESSAGE_LOOKING_FOR_THE_RECORDING = 'Looking for the recording on this device…';
export const MESSAGE_RECORDING_NOT_LISTED =
  'This device did not list its recording of the meeting.';
export const MESSAGE_NO_RECORDING_HERE = 'This device has no recording of this meeting.';
export const MESSAGE_SENT_ONCE_CHOSEN =
  'It is sent once Ondraval answers and someone signed in chooses the meeting it is of.';
export const MESSAGE_STOP_NOT_TOLD_SIGN_IN_TO_END =
  'Ondraval was not told of the stop: someone signed in must end the meeting on the Broadcast page.';
export const APPROVE_AND_PUBLISH = 'Approve and publish';

/** Screen readers say one of these after each line. */
export const WITNESS_WORDS = {
  confirmed: 'Confirmed',
  waiting: 'Waiting',
  notConfirmed: 'Not confirmed',
} as const;

/** `meetingName` is null for a recording that belongs to no meeting. */
export function stoppedHeading(meetingName: string | null): string {
  const meeting = meetingName ?? 'No meeting chosen yet';
  return `Stopped: ${meeting}`;
}

/** Replaces the line about the last few seconds. */
export function soundLostLine(seconds: number): string {
  return `${shortLength(seconds)} of this browser's sound did not reach Ondraval. It is missing from the recording.`;
}

export function recordingSavedLine(seconds: number | null): string {
  const saved = 'The recording on this device is saved';
  return seconds === null ? saved : `${saved}, ${shortLength(seconds)}`;
}

/** The lines of the summary, with different words for each state. */
export const STOPPED_SUMMARY_WORDS = {
  stop: {
    confirmed: 'Ondraval has the stop',
    waiting: 'Telling Ondraval of the stop…',
    notConfirmed: 'Ondraval has not confirmed the stop.',
  },
  stream: {
    confirmed: 'Nothing is arriving at the streaming server',
    waiting: 'Asking the streaming server…',
    notConfirmed: 'The streaming server did not say that nothing is arriving.',
  },
  player: {
    confirmed: "Your council's player shows the meeting has finished",
    waiting: "Looking at what your council's player shows…",
    notConfirmed: "Ondraval did not say what your council's player shows.",
  },
  relayCopy: {
    confirmed: 'Ondraval has the sound this browser sent, up to the stop.',
    notConfirmed:
      'Ondraval did not confirm it has the last few seconds before the stop. They may be missing from the recording.',
  },
  relayCopyStopped:
    'Ondraval stopped keeping its own copy of the sound from this browser during the meeting. This does not affect the recording.',
} as const;
