/**
 * Words for carrying a broadcast on after a loss, and for recording while Ondraval doesn't answer.
 */
import { clockDuration, durationWords, whenSaid } from '../../words/times.ts';
import { meetingName } from '../../words/names.ts';

/** The officer's answer when the meeting is still going on. */
export const LABEL_CARRY_ON_BROADCASTING = 'Carry on broadcasting';
/** The officer's answer when the meeting had ended. */
export const LABEL_THE_MEETING_IS_OVER = 'The meeting is over';
/** Shown when the device records the room while the question waits. */
export const MESSAGE_RECORDING_NOT_SENDING = 'Recording the room. Not yet sending it.';
/** Shown when the device can't record either, for example because its disk is full. */
export const MESSAGE_NOT_RECORDING_NOT_SENDING = 'Not recording the room, and not sending it.';
/** Shown when the device neither records nor sends until the question is answered. */
export const MESSAGE_NOT_RECORDING_UNTIL_ANSWERED =
  'Not recording the room, and not sending it, until the question below is answered.';
/** Shown when vorbels did not answer after the officer chose to carry on. */
export const MESSAGE_NOT_CARRIED_ON_SENDING_NOTHING =
  'Ondraval is not answering, so the broadcast has not been carried on, and this device is sending nothing. Press Carry on broadcasting again once Ondraval answers.';
/** Shown when vorbels did not answer, and the device records the room meanwhile. */
export const MESSAGE_NOT_CARRIED_ON_NOT_ANSWERING =
  'Ondraval is not answering, so the broadcast has not been carried on yet. This device is recording the room, and will try again.';
/**
 * Shown when vorbels did not answer, and the meeting was paused: silence is recorded, not the room.
 */
export const MESSAGE_NOT_CARRIED_ON_PAUSED =
  'Ondraval is not answering, so the broadcast has not been carried on yet. The meeting stays paused, and this device will try again.';
/** Shown when vorbels refused the sign-in a second time. */
export const MESSAGE_SIGN_IN_CANNOT_CARRY_ON =
  'Ondraval will not let this sign-in carry the broadcast on. This device is recording the room. Stop the broadcast, or call support.';
/** The button that starts the capture again. */
export const LABEL_START_AGAIN = 'Start the broadcast again';
/** Asked when the capture has said nothing for 30 seconds. */
export const START_AGAIN_QUESTION =
  "Start this device's broadcast again? It has not answered for 30 seconds. It is ended and started afresh, and a few seconds of the room may not be recorded.";
/** Shown after the capture was started again during a broadcast. */
export const MESSAGE_STARTED_AGAIN =
  "This device's broadcast was started again. It takes the meeting up again in a moment.";
/** Shown after the capture was started again while a meeting was prepared. */
export const MESSAGE_STARTED_AGAIN_PREPARE =
  "This device's broadcast was started again, so the meeting must be prepared again. Nothing from the room was sent. Press Broadcast this meeting again.";
export const START_AGAIN_YES = 'Start it again';
export const START_AGAIN_NO = 'Leave it';

export function notCarriedOnText(title: string | null, meetingId: number): string {
  return `Ondraval no longer shows ${meetingName(title, meetingId)} as being broadcast, so this device has not carried it on. What it recorded of the meeting is kept on the device.`;
}

/** Asks about a part of the recording that may have been made after the meeting. */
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
