/** A meeting of the days around today, with what is needed to broadcast it. */
export type WindowMeeting = {
  id: number;
  title: string;
  venue: string | null;
  /** The day is yyyy-mm-dd, and the time hh:mm. */
  day: string;
  time: string;
  /** Null while vorbels does not say. */
  transcribed: boolean | null;
};

/** A meeting that is already under way, for which the number and the title are enough. */
export function meetingKnownBy(id: number, title: string | null): WindowMeeting {
  return { id, title: title ?? '', venue: null, day: '', time: '', transcribed: null };
}
