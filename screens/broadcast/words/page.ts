/** Words for the Broadcast page while this device isn't broadcasting. */
import { isolated, meetingName } from '../../words/names.ts';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import { whenSaid } from '../../words/times.ts';

/** Says why a meeting can't be broadcast from here. */
export const CANNOT_BROADCAST_WORDS = {
  inTeams:
    'In Teams, broadcast from the meeting itself: in the meeting, choose Apps, then Ondraval, and use the panel that opens.',
  onAPhoneOrTablet:
    'On this device, broadcast with the Ondraval app, not the browser: a browser here cannot be relied on to keep sending when the screen locks or you switch apps.',
  inThisBrowser:
    'This browser cannot broadcast. Use Chrome, Edge, Safari 18.4 or later, Firefox 148 or later, or the Ondraval app.',
} as const;

export const PREPARED_ELSEWHERE_WORDS = {
  carryOnHere: 'Carry on here',
  leaveIt: 'Leave it',
} as const;

export function preparedElsewhereQuestion(title: string): string {
  return `A meeting is already prepared for this council. Another device may be about to broadcast it. Do you want to broadcast ${isolated(title)} from this device?`;
}

export const BROADCASTING_ELSEWHERE_WORDS = {
  status: 'Ondraval shows this council broadcasting a meeting. This device is not sending it.',
  /** Another tab of the same browser may be sending it. */
  statusInABrowser:
    'Ondraval shows this council broadcasting a meeting. This tab is not sending it. Look in your other tabs and windows before you stop it.',
  stop: 'Stop that broadcast',
  question: 'If another device is broadcasting that meeting, listeners will lose it. Stop it?',
  questionInABrowser:
    'If another tab or device is broadcasting that meeting, listeners will lose it. Stop it?',
  yes: 'Stop it now',
  no: 'Leave it running',
} as const;

export const MESSAGE_TESTING_THE_NETWORK = 'Testing the network. This can take a minute or two.';
export const LABEL_WHAT_THE_TEST_FOUND = 'What the network test found';

export function lostMeetingQuestion(lost: Recording, now: number): string {
  const meeting = meetingName(lost.meetingTitle, lost.meetingId);
  const when = whenSaid(lost.lastSoundAt, now);
  return `The broadcast of ${meeting} stopped on this device${when}. Ondraval still shows the meeting as being broadcast. Is the meeting still going on?`;
}
