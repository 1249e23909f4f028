/** Today's meetings as vorbels last listed them. */
import type { MeetingsRead } from '../controllerState.ts';

type Written = {
  list: MeetingsRead;
  reads: number;
  /** The day of these meetings, in London. */
  day: string;
};

export type MeetingsListed = Readonly<Written>;

export function noMeetingsYet(): MeetingsListed {
  return { list: { read: 'loading' }, reads: 0, day: '' };
}

export function showThatTheyLoad(meetings: Written): void {
  meetings.list = { read: 'loading' };
}

/** Gives the new read's number. */
export function askForTheMeetings(meetings: Written): number {
  meetings.reads += 1;
  return meetings.reads;
}

export function keepTheMeetings(meetings: Written, list: MeetingsRead, day: string): void {
  meetings.list = list;
  meetings.day = day;
}
