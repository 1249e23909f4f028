/** Words for the screen before a meeting goes live. */

export const GETTING_READY_WORDS = {
  parts: 'Before going live',
  thisMeeting: 'This meeting',
  sound: 'Sound',
  checks: 'Checks',
  /** Screen readers say this after the tab's name. */
  needsALook: ' needs a look',
  video:
    'On if the other system sends a picture: listeners and YouTube see it. Off, they hear sound only.',
  nothingArrivingYet:
    'Nothing is arriving from the other system yet. You can still go live, and listeners hear the meeting once it arrives.',
  afterTheTest: 'Go live is offered again once the test is over.',
} as const;

export const PUBLISH_DETAILS_WORDS = {
  separateFields: 'Teams, Zoom and most room systems ask for these as separate fields.',
  server: 'Server',
  streamName: 'Stream name',
} as const;

export function beforeGoingLiveHeading(meeting: string): string {
  return `Before going live: ${meeting}`;
}
