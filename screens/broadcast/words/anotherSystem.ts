/** Words for a meeting whose sound comes from another system: Teams, Zoom or a room system. */
import { type HeardOnAir, JUDGEMENT_IN_WORDS } from './capture.ts';

export const LABEL_SOUND_FROM = 'Sound from';
export const LABEL_THIS_DEVICE = 'This device';
export const LABEL_ANOTHER_SYSTEM = 'Another system';
export const SOUND_FROM_EXPLAINED =
  'Another system: Teams, Zoom or a room system. This device remembers the choice.';
export const MESSAGE_READY_TO_GO_LIVE =
  'Ready to go live. Nothing is broadcast until you press Go live.';
export const MESSAGE_STARTING_THE_MEETING = 'Starting the meeting…';
export const MESSAGE_SOUND_ARRIVING = 'Ondraval is receiving sound from the other system.';
export const MESSAGE_NOTHING_ARRIVING_YET =
  'Nothing is arriving yet. Start streaming in the other system, using the details below.';
export const MESSAGE_NO_LONGER_PREPARED =
  'Ondraval no longer has this meeting prepared, so it cannot say whether sound is arriving. Prepare it again to check. You can still go live.';
export const LABEL_PREPARE_AGAIN = 'Prepare again';
export const LABEL_WHAT_TO_TYPE = 'What to type into the other system';
export const LABEL_WHAT_TO_PASTE = 'What to paste into Customised streaming';
export const LABEL_USER = 'User';
export const LABEL_PASSWORD = 'Password';
export const MESSAGE_NONE_NEEDED = 'None needed';
export const MESSAGE_HIDDEN = 'Hidden';
export const MESSAGE_STOP_THE_OTHER_SYSTEM_TOO =
  'The sound comes from the other system. Stop here does not stop it sending: stop streaming in the other system too.';
export const LABEL_PICTURE = 'Picture';
export const PICTURE_DESCRIBED = 'The latest picture Ondraval has of the meeting';
export const MESSAGE_PICTURE_ARRIVING =
  'A picture is arriving. It shows here once Ondraval has one.';

export const ANOTHER_SYSTEM_CHECK_NAMES = {
  network: 'Network',
  arriving: 'Sound arriving from the other system',
} as const;

export const ANOTHER_SYSTEM_NETWORK_LINES = {
  checking: 'Checking that this device reaches Ondraval',
  reached: 'Reaches Ondraval',
  notReached: 'Cannot reach Ondraval. This device is trying again.',
} as const;

export const ANOTHER_SYSTEM_JUDGEMENT_IN_WORDS: Readonly<Record<HeardOnAir, string>> = {
  ...JUDGEMENT_IN_WORDS,
  notConfirmed: 'Ondraval cannot say yet whether sound is arriving from the other system.',
  notReaching: 'Nothing is arriving from the other system. Check that it is streaming.',
};

export function pictureAgeLine(seconds: number): string {
  const n = Math.max(0, Math.trunc(seconds));
  return n === 1 ? `Picture from ${n} second ago` : `Picture from ${n} seconds ago`;
}

export const MESSAGE_NOT_GOT_READY = 'Ondraval did not get the meeting ready. Try again.';
export const MESSAGE_READINESS_NOT_KNOWN =
  'Ondraval stopped answering, so this device cannot tell whether the meeting is ready. Try again.';
export const MESSAGE_STOP_NOT_CONFIRMED =
  'Ondraval has not confirmed the stop, so the meeting may still be live. Press Stop the broadcast again.';

/** Shown for a meeting that Teams itself streams. */
export const TEAMS_STREAMING_EXPLAINED =
  'Start streaming from Teams with the address and key above, then press Go live. Ondraval takes the sound from Teams once the meeting is live.';
export const MESSAGE_PAUSED_IN_TEAMS =
  'Paused. Listeners hear silence. There is no need to pause in Teams. Press Resume to carry on.';
export const MESSAGE_NOTHING_TO_PAUSE =
  'Ondraval is not broadcasting this meeting now, so there is nothing to pause.';
export const MESSAGE_TEAMS_SOUND_NOT_SILENCED =
  'Ondraval shows the meeting paused, but could not silence the sound from Teams, so listeners may still hear it. Press Pause again.';
export const MESSAGE_SOUND_NOT_FROM_TEAMS =
  'Ondraval shows the meeting paused, but its sound does not come from Teams, so listeners may still hear it. Pause it on the device that broadcasts it.';
export const MESSAGE_STARTED_AGAIN_AS_NEW_BROADCAST =
  'Ondraval started the meeting again as a new broadcast, rather than resuming it.';
export const MESSAGE_TEAMS_SOUND_NOT_BACK =
  'Ondraval shows the meeting resumed, but could not turn the sound from Teams back on, so listeners hear silence. Press Pause, then Resume.';

/** Shown on the sign-in screen to whoever signs out meanwhile. */
export const MESSAGE_STILL_ON_AIR =
  'The meeting from the other system is still on air. To end it, sign in, press Broadcast a meeting and stop it there.';
