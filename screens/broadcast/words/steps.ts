/** Words for the steps of a broadcast, and for what can go wrong before it is on air. */
import { isolated } from '../../words/names.ts';

/** A step that is missing here gets its words from the page that shows it. */
export const BROADCAST_STEPS_IN_WORDS = {
  preparing: 'Getting ready to broadcast…',
  cancelling: 'Cancelling…',
  stopping: 'Stopping the broadcast…',
  carryingOn: 'Carrying the broadcast on…',
  endingLost: 'Ending the meeting…',
  startingAgain: 'Starting the broadcast again…',
  pausing: 'Pausing…',
  endingThePause: 'Resuming…',
} as const;

/** The browser's own question is easily missed, and nothing goes on until it is answered. */
export const MESSAGE_PREPARING_IN_A_BROWSER = `${BROADCAST_STEPS_IN_WORDS.preparing} If this browser asks for the microphone, allow it.`;

/** Shown when a meeting is to be prepared while the council is already on air. */
export const MESSAGE_COUNCIL_ALREADY_BROADCASTING =
  'This council is already broadcasting a meeting, so nothing was changed. If that broadcast should have ended, stop it below.';
/** Shown when a meeting is to start while vorbels has another one live. */
export const MESSAGE_COUNCIL_NOW_BROADCASTING_ANOTHER =
  'This council is now broadcasting another meeting, so this one was not started. Cancel, and stop that broadcast first if it should have ended.';
/** Shown when vorbels did not answer the request to start. */
export const MESSAGE_NOT_REACHED_TO_START =
  'Ondraval could not be reached to start the meeting. Nothing from the room is being sent. Press Go live again.';
/** Shown when the capture was not ready in time. */
export const MESSAGE_TOO_LONG_TO_GET_READY =
  'The broadcast did not start on this device: it took too long to get ready. Nothing from the room is being sent. Try again.';
/** Shown when preparing failed and vorbels could not be told to undo it. */
export const MESSAGE_PREPARE_STUCK =
  'Ondraval stopped answering after it was asked to get the meeting ready, so it may still show the meeting as getting ready. This device tells it again every 10 seconds.';
/** Shown when vorbels doesn't know the meeting. */
export const MESSAGE_MEETING_NOT_KNOWN =
  'Ondraval does not know this meeting. Cancel and choose it again.';
/** Shown when the device slept while a meeting was prepared, which cancelled the broadcast. */
export const MESSAGE_SLEPT_BEFORE_START =
  'This device slept before the meeting was started, so the broadcast was cancelled. Nothing from the room was sent. Press Broadcast this meeting again.';

export function stoppedGettingReadyText(meetingTitle: string | null): string {
  const title = isolated(meetingTitle ?? 'the meeting');
  return `This device stopped getting ${title} ready, because Ondraval shows another meeting on air for this council. You can broadcast it again once that meeting is off air.`;
}
