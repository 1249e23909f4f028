/** Words for a meeting's switches: public broadcast, transcription and the picture from Teams. */

export const LABEL_PUBLIC_BROADCAST = 'Public broadcast';
export const PUBLIC_BROADCAST_EXPLAINED =
  "On, anyone can listen on your council's player. Off, nobody can listen. The meeting is still recorded.";
export const MESSAGE_PUBLIC_ON_STREAM_NOT_STARTED =
  'Public broadcast is on, but listeners may not hear the meeting: the stream did not start. Try again, or call support.';
export const MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED =
  'Public broadcast is off, but listeners may still hear the meeting: the stream did not stop. Try again, or call support.';
export const MESSAGE_YOUTUBE_NEEDS_PUBLIC = 'Live on YouTube needs this on.';
export const LABEL_TRANSCRIPTION = 'Transcription';
export const LABEL_VIDEO = 'Video';
export const VIDEO_EXPLAINED =
  'On, listeners and YouTube see the Teams picture. Off, they hear sound only.';
export const MESSAGE_NOT_CHANGED = 'Not changed: Ondraval could not be told. Try again.';
export const MESSAGE_PLAYER_NOT_SAID =
  'Ondraval did not say whether the player shows this meeting.';
export const MESSAGE_TRANSCRIBED_NOT_SAID =
  'Ondraval did not say whether this meeting is transcribed.';
export const MESSAGE_TELLING = 'Telling Ondraval…';
export const MESSAGE_ASKING = 'Asking Ondraval…';
