/**
 * The words for why a recording is due to be sent or held, each with its sentence for the log. The
 * word is kept beside the recording.
 */
import type { HeldWord } from '../../../protocol/finishProtocol.ts';

/** The reasons, in the order in which they are found. */
export const COMPUTER_REASONS = {
  abandoned: 'nobody stopped the meeting',
  partsLeftOut: 'parts of the recording that nobody confirmed are left out of it',
  notOnePart: "the computer's recording is not in one part",
  notSeenWhole: 'no one run of the capture held the meeting from going live to Stop',
  connectionReplaced: 'the connection was replaced',
  framesNotSent: 'frames were recorded and not sent to Wowza',
  vorbelsDroppedTheMeeting:
    'vorbels stopped showing the meeting as being broadcast while the computer was live',
  neverOnAir: 'the computer never showed the meeting On air',
  notReachingAfterOnAir:
    'vorbels showed Wowza or its listeners not getting the meeting after it was On air',
  stopNotAnsweredByWowza:
    'Wowza did not answer the stop, so it is not known that the end of the meeting reached it',
  stopNotTimed: 'it is not known how soon vorbels had the stop',
  stopReachedVorbelsLate: 'vorbels did not have the stop within a minute of the press',
  startNotKnown: "vorbels' time for the start was never read",
  clockSetBack: "the computer's clock was set back after the stop",
  noRecordingAtVorbels: 'vorbels shows no recording for the meeting',
  recordingBeganElsewhere: "the recording vorbels shows does not begin at the meeting's start",
  recordedWithoutOndraval:
    'it was recorded with Ondraval not answering, so nothing at Ondraval is of it',
  sentByHand: 'it is a file sent by hand',
} as const;
export type DueReason = keyof typeof COMPUTER_REASONS;

export const COMPUTER_HELD_BECAUSE = {
  laterBroadcast:
    'a later broadcast of the same meeting is known, and this recording sent now would take its place in the archive',
  recordingAtVorbelsNotDated:
    'Ondraval already has a recording for this meeting that did not come from Wowza, so it cannot be told whether it is of this broadcast',
  copyShort:
    "this computer's own recording is shorter than the meeting, so it is a worse copy than Wowza's",
  partsLeftOutWowzaHasIt:
    "parts of this computer's recording that went to Wowza live are left out of its joined copy, and Wowza has a recording of this broadcast, which may be the longer",
  meetingHasARecording:
    'the meeting chosen for it already has a recording at Ondraval, and this one sent now would take its place',
} as const satisfies { readonly [Word in HeldWord]?: string };
export type ComputersHeldWord = keyof typeof COMPUTER_HELD_BECAUSE;
