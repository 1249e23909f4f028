import { useReading } from '../../kit/index.ts';
import type { MeetingDetails } from '../../vorbels/meetings/meetingChanges.ts';
import { type Meeting, readAllMeetings } from '../../vorbels/meetings/meetings.ts';
import { messageOf } from '../../vorbels/client/vorbelsError.ts';
import { readInWords } from '../changes/readInWords.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

export type CouncilMeetings = {
  isReading: boolean;
  /** Null until the meetings have been read. */
  meetings: readonly Meeting[] | null;
  /** Why the meetings could not be read, at first or again. */
  problem: string | null;
  /** The meeting that was changed last, while the list has not been read since. */
  lastChanged: number | null;
  readAgain(): void;
  /** Shows a change at once, even if the read that follows it fails. */
  changed(meetingId: number, change?: (meetings: readonly Meeting[]) => readonly Meeting[]): void;
};

/** The council's meetings, for all screens of the desk that list them. */
export function useCouncilMeetings(onCheckSession: (note: string | null) => void): CouncilMeetings {
  const session = useVorbelsSession();
  const { reading, readAgain, change } = useReading(async () => {
    const meetings: readonly Meeting[] = await readInWords(
      () => readAllMeetings(session),
      onCheckSession,
    );
    return { meetings, lastChanged: null as number | null };
  });
  const { meetings, lastChanged } =
    reading.read === 'loaded' ? reading.value : { meetings: null, lastChanged: null };
  const failure = reading.read === 'loading' ? null : reading.failure;
  return {
    isReading: reading.isReading,
    meetings,
    problem: failure === null ? null : messageOf(failure),
    lastChanged,
    readAgain,
    changed(meetingId, changeIt = (same) => same) {
      change((before) => ({ meetings: changeIt(before.meetings), lastChanged: meetingId }));
      readAgain();
    },
  };
}

/** Puts a meeting's new details into the list. A new meeting isn't in it yet. */
export function withDetails(meetingId: number, details: MeetingDetails) {
  return (meetings: readonly Meeting[]): readonly Meeting[] => {
    const isListed = meetings.some(({ id }) => id === meetingId);
    if (isListed) return withChange(meetingId, details)(meetings);
    const made: Meeting = {
      ...details,
      id: meetingId,
      published: false,
      hasRecording: false,
      pointsAtRecording: false,
      transcribes: false,
      source: 'hand',
    };
    return [...meetings, made];
  };
}

export function withChange(meetingId: number, changed: Partial<Meeting>) {
  return (meetings: readonly Meeting[]): readonly Meeting[] =>
    meetings.map((meeting) => (meeting.id === meetingId ? { ...meeting, ...changed } : meeting));
}

export function without(meetingId: number) {
  return (meetings: readonly Meeting[]): readonly Meeting[] =>
    meetings.filter(({ id }) => id !== meetingId);
}
