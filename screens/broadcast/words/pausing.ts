/** Words for pausing a live meeting and resuming it. */
export const LABEL_PAUSE = 'Pause';
export const LABEL_RESUME = 'Resume';

/** Stands before the length of the pause. */
export const LABEL_PAUSED_FOR = 'Paused for';

/** Stands below the Pause button. */
export const PAUSE_EXPLAINED =
  'Listeners hear silence, and the player tells them the meeting is paused. Nothing from the room is sent or kept.';
/** Names the level meter while the meeting is paused. */
export const LABEL_SOUND_WHILE_PAUSED = 'Sound in the room, not being sent';
/** Shown when people are talking in the room although the meeting is paused. */
export const MESSAGE_ROOM_BUSY_AGAIN =
  'If the room gets busy again, the meeting may have restarted. Resume to go back on air.';
export const MESSAGE_PAUSE_KEPT_AS_SILENCE = 'The recording keeps the pause as silence for now.';
/** Shown when the capture refused to pause, or did not pause in time. */
export const MESSAGE_DID_NOT_PAUSE =
  'This device did not pause. Nothing has been changed at Ondraval. Try again.';
/** Shown when this device has paused but vorbels could not be told. */
export const MESSAGE_PAUSE_NOT_TOLD =
  'Nothing from the room is being sent. Ondraval has not been told of the pause yet, so the player does not say it. Trying again.';
/** Shown when vorbels no longer has the meeting live. */
export const MESSAGE_PAUSE_NO_LONGER_LIVE =
  'Ondraval no longer shows this meeting as being broadcast, so it could not be paused or resumed there. Nothing from the room is being sent. Stop this broadcast.';
/** Shown when vorbels has another meeting live. */
export const MESSAGE_PAUSE_ANOTHER_MEETING =
  'Ondraval now shows another meeting as being broadcast, so this one could not be paused or resumed there. Nothing from the room is being sent. Stop this broadcast.';
/** Shown when vorbels has started the meeting again since the pause began on this device. */
export const MESSAGE_PAUSE_BEGUN_AGAIN =
  'Nothing from the room is being sent from here. Ondraval shows this meeting as started again since, perhaps from another device, so the player does not say that it is paused.';
/** Shown when vorbels did not accept the resume. */
export const MESSAGE_STILL_PAUSED =
  'Still paused: Ondraval could not be told to resume. Nothing from the room is being sent. Try again.';
/** Shown when vorbels answered the resume by starting the meeting anew. */
export const MESSAGE_STARTED_AGAIN_AS_NEW =
  'Ondraval started the meeting again as a new broadcast, rather than resuming it. The room is being sent.';
