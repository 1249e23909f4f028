/** What the capture host answers its calls with: finished sentences for the officer. */
import type { CaptureAnswer } from '../../../protocol/captureProtocol.ts';

/**
 * One object is shared by every call that answers with it, so it must not be changed in place.
 */
export const TAKEN: CaptureAnswer = { ok: true };

export const MESSAGE_ALREADY_BROADCASTING = 'This device is already broadcasting.';
export const MESSAGE_NOT_PREPARED =
  'The broadcast could not be prepared on this device. Try again, and call support if it happens again.';
export const MESSAGE_STOPPED_BEFORE_IT_BEGAN = 'The broadcast was stopped before it began.';
export const MESSAGE_NOT_YET_ACCEPTED =
  "Ondraval has not yet accepted this device's broadcast, so the meeting cannot start from here yet. Wait until it is connected, then press Go live again.";
export const MESSAGE_ANSWER_WANTED =
  'Nothing is sent from this device until someone answers whether the meeting is still going on. Answer the question on this page.';
export const MESSAGE_WRITER_STILL_RUNNING =
  'Ondraval started earlier is still recording this meeting on this device, so it cannot be carried on from here. Restart the device, then try again.';
export const MESSAGE_NOT_CARRIED_ON_NOW =
  'The broadcast could not be carried on from this device. Try again, and call support if it happens again.';
export const MESSAGE_NOT_LIVE_NOW = 'This device is not broadcasting a meeting just now.';
export const MESSAGE_NO_ADJOURNMENT_SOUND =
  'The adjournment sound is not on this device. Call support.';
/**
 * Wider than `MESSAGE_ALREADY_BROADCASTING`, as it also covers a device that is only recording.
 */
export const MESSAGE_ALREADY_AT_WORK =
  'This device is already broadcasting or recording a meeting.';
export const MESSAGE_NOT_A_COUNCIL = 'The app did not say which council.';
export const MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE =
  'A test can be sent only before the meeting goes live.';
/**
 * The core's test run turns down a second test with just a log line and false, which gives the
 * officer no words.
 */
export const MESSAGE_TEST_ALREADY_BEING_SENT = 'A test is already being sent.';
/**
 * Names no cause: the fault found in the address goes to the log of the test run.
 */
export const MESSAGE_NO_TEST_ADDRESS = "This device cannot send a test to this council's address.";

/** Logs why, and gives the answer for the officer. */
export function refuse(
  log: (line: string) => void,
  why: string,
  message: string,
): { ok: false; message: string } {
  // `why` goes only to the log and `message` only to the answer, so technical detail belongs in
  // `why`. If `log` throws, no answer is given.
  log(why);
  // `ok` is typed as false, not boolean, so a caller can read `message` without testing `ok`
  // first.
  return { ok: false, message };
}
