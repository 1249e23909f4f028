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
