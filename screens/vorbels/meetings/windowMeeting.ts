/** A meeting of the days around today, as a broadcast is begun from it. */
export type WindowMeeting = {
  id: number;
  title: string;
  venue: string | null;
  /** yyyy-mm-dd, and hh:mm. */
  day: string;
  time: string;
  /** Null while vorbels does not say. */
  transcribed: boolean | null;
};

/** For one that is under way, and of which no more need be known. */
export function meetingKnownBy(id: number, title: string | null): WindowMeeting {
  return { id, title: title ?? '', venue: null, day: '', time: '', transcribed: null };
}
