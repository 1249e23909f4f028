/** The steps of a broadcast under way, and what can go wrong while one is got ready and started. */
import { isolated } from '../../words/names.ts';

/** A step without an entry is worded by the page that shows it. */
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

/** Preparing, while vorbels shows the council streaming or paused. */
export const MESSAGE_COUNCIL_ALREADY_BROADCASTING =
  'This council is already broadcasting a meeting, so nothing was changed. If that broadcast should have ended, stop it below.';
/** Starting, while vorbels shows another meeting live. */
export const MESSAGE_COUNCIL_NOW_BROADCASTING_ANOTHER =
  'This council is now broadcasting another meeting, so this one was not started. Cancel, and stop that broadcast first if it should have ended.';
/** Starting, when the start request got no answer. */
export const MESSAGE_NOT_REACHED_TO_START =
  'Ondraval could not be reached to start the meeting. Nothing from the room is being sent. Press Go live again.';
/** Preparing, when the capture gave no status in time. */
export const MESSAGE_TOO_LONG_TO_GET_READY =
  'The broadcast did not start on this device: it took too long to get ready. Nothing from the room is being sent. Try again.';
/** Preparing failed and the unprepare that followed found vorbels not answering. */
export const MESSAGE_PREPARE_STUCK =
  'Ondraval stopped answering after it was asked to get the meeting ready, so it may still show the meeting as getting ready. This device tells it again every 10 seconds.';
/** vorbels answered that it does not know the meeting. */
export const MESSAGE_MEETING_NOT_KNOWN =
  'Ondraval does not know this meeting. Cancel and choose it again.';
/** The device slept while prepared; the broadcast was cancelled. */
export const MESSAGE_SLEPT_BEFORE_START =
  'This device slept before the meeting was started, so the broadcast was cancelled. Nothing from the room was sent. Press Broadcast this meeting again.';

export function stoppedGettingReadyText(meetingTitle: string | null): string {
  const title = isolated(meetingTitle ?? 'the meeting');
  return `This device stopped getting ${title} ready, because Ondraval shows another meeting on air for this council. You can broadcast it again once that meeting is off air.`;
}
