/** Carrying a broadcast on after a loss, and recording the room while Ondraval doesn't answer. */
import { clockDuration, durationWords, whenSaid } from '../../words/times.ts';
import { meetingName } from '../../words/names.ts';

/** Answer: the meeting goes on. */
export const LABEL_CARRY_ON_BROADCASTING = 'Carry on broadcasting';
/** Answer: it had ended. */
export const LABEL_THE_MEETING_IS_OVER = 'The meeting is over';
/** The device records the room while the question waits. */
export const MESSAGE_RECORDING_NOT_SENDING = 'Recording the room. Not yet sending it.';
/** Its own recording fails, as on a full disk. */
export const MESSAGE_NOT_RECORDING_NOT_SENDING = 'Not recording the room, and not sending it.';
/** The device neither records nor sends until the question is answered. */
export const MESSAGE_NOT_RECORDING_UNTIL_ANSWERED =
  'Not recording the room, and not sending it, until the question below is answered.';
/** Carrying on after the question found vorbels not answering. */
export const MESSAGE_NOT_CARRIED_ON_SENDING_NOTHING =
  'Ondraval is not answering, so the broadcast has not been carried on, and this device is sending nothing. Press Carry on broadcasting again once Ondraval answers.';
/** Carrying on found vorbels not answering; the device records meanwhile. */
export const MESSAGE_NOT_CARRIED_ON_NOT_ANSWERING =
  'Ondraval is not answering, so the broadcast has not been carried on yet. This device is recording the room, and will try again.';
/** The same of a meeting that was paused: silence takes the room's place. */
export const MESSAGE_NOT_CARRIED_ON_PAUSED =
  'Ondraval is not answering, so the broadcast has not been carried on yet. The meeting stays paused, and this device will try again.';
/** Carrying on was refused for the sign-in a second time. */
export const MESSAGE_SIGN_IN_CANNOT_CARRY_ON =
  'Ondraval will not let this sign-in carry the broadcast on. This device is recording the room. Stop the broadcast, or call support.';
/** Button: start the capture afresh. */
export const LABEL_START_AGAIN = 'Start the broadcast again';
/** After 30 s without a status. */
export const START_AGAIN_QUESTION =
  "Start this device's broadcast again? It has not answered for 30 seconds. It is ended and started afresh, and a few seconds of the room may not be recorded.";
/** The capture was started again from any busy phase but prepared. */
export const MESSAGE_STARTED_AGAIN =
  "This device's broadcast was started again. It takes the meeting up again in a moment.";
/** The capture was started again while prepared. */
export const MESSAGE_STARTED_AGAIN_PREPARE =
  "This device's broadcast was started again, so the meeting must be prepared again. Nothing from the room was sent. Press Broadcast this meeting again.";
export const START_AGAIN_YES = 'Start it again';
export const START_AGAIN_NO = 'Leave it';

export function notCarriedOnText(title: string | null, meetingId: number): string {
  return `Ondraval no longer shows ${meetingName(title, meetingId)} as being broadcast, so this device has not carried it on. What it recorded of the meeting is kept on the device.`;
}

/** Part of the recording may not be the meeting's. */
export function unconfirmedQuestion(since: number, now: number): string {
  return `This device's broadcast stopped, and it began recording again${whenSaid(since, now)}. Was the meeting still going on when it began recording again? If it had ended by then, everything this device has recorded since is left out of the meeting's recording, and kept on the device.`;
}

export function unconfirmedQuestionBeforeSignIn(since: number, now: number): string {
  return (
    unconfirmedQuestion(since, now) +
    ' Ondraval is not told: someone signed in must then end the meeting on the Broadcast page.'
  );
}

export function forDuration(seconds: number): string {
  return `for ${durationWords(seconds)}`;
}

export const WHILE_RECORDING_ONLY_WORDS = {
  status: 'Recording the room only. Nobody is hearing it.',
  stop: 'Stop recording',
  question: 'Stop recording? This device keeps what it has recorded.',
  no: 'Carry on recording',
} as const;

export function recordingForLine(seconds: number): string {
  return `Recording for ${clockDuration(seconds)}`;
}
