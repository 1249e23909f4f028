/** Words for the screens while a meeting is on air. */
import { durationWords } from '../../words/times.ts';

export const ON_AIR_WORDS = {
  muted: 'Muted',
  reload: 'Reload this page',
  listenersCannotHear:
    'Ondraval started the meeting but could not open it to listeners. It is being recorded. Call support.',
  thisDevice: 'This device',
  recording: 'Recording',
  notRecording: 'Not recording',
  notKnown: 'Not known',
  controls: 'Controls',
  sound: 'Sound',
  /** Screen readers say this as the name of the row of tabs. */
  parts: "This meeting's parts",
  /** Screen readers say this after the tab's name. */
  needsALook: ' needs a look',
  holdToMute: 'Mute (hold)',
  adjournmentSound: 'Adjournment sound',
  adjournmentSoundExplained: 'Plays in place of the room.',
  soundNotChanged: 'This device did not change the sound. Try again.',
  publicBroadcastExplained: 'Off, nobody can listen, but the meeting is still recorded.',
  endsOnYouTube: 'Turning this off ends the meeting on YouTube. It does not go back there.',
  pausedInTeams: 'Marked as paused in Teams. Resume in Teams to carry on.',
} as const;

export const INCOMING_STREAM_WORDS = {
  heading: 'Incoming stream',
  sound: 'Sound',
  picture: 'Picture',
  since: 'Since',
  arriving: 'Arriving',
  noneYet: 'None yet',
  notArriving: 'Not arriving',
  notKnown: 'Not known',
  none: 'None',
  notReported: 'Not reported',
} as const;

export function startedAgoLine(seconds: number): string {
  return `Started ${durationWords(seconds)} ago.`;
}
