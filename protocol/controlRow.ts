/** vorbels's control row: what a council is broadcasting, as vorbels counts it. */
import { isARecord, numberWritten, textIn } from '../tools/records.ts';

export type ControlRow = {
  /** "streaming", "paused" and "offline" are the words that count. */
  action: string;
  meetingId: number | null;
  lastMeetingId: number | null;
  /** True when anyone can listen on the council's player. */
  public: boolean;
  /** When vorbels started the broadcast, by its own clock; null when it does not say. */
  startedAtMs: number | null;
};

/**
 * Null for an answer without a row, and for a row whose meeting cannot be read: it would otherwise
 * pass for a row about no meeting, or about another one.
 */
export function controlRowIn(answer: Readonly<Record<string, unknown>>): ControlRow | null {
  const { ctrl } = answer;
  const action = isARecord(ctrl) ? textIn(ctrl, 'action') : null;
  if (!isARecord(ctrl) || action === null) return null;
  const { eventid, lastbroadcasteventid, startedatms } = ctrl;
  const isReadable = [eventid, lastbroadcasteventid].every(
    (id) => (id ?? null) === null || Number.isSafeInteger(numberWritten(id)),
  );
  if (!isReadable) return null;
  return {
    action,
    meetingId: countOrNull(eventid),
    lastMeetingId: countOrNull(lastbroadcasteventid),
    public: numberWritten(ctrl['public']) !== 0 && ctrl['public'] !== false,
    startedAtMs: countOrNull(startedatms),
  };
}

/** A pause does not take a meeting off the air. */
export function isStreamingOrPaused({ action }: ControlRow): boolean {
  return action === 'streaming' || action === 'paused';
}

/** While vorbels registers a recording, its own id for the meeting can be briefly empty. */
export function meetingNamed({ meetingId, lastMeetingId }: ControlRow): number | null {
  return meetingId ?? lastMeetingId;
}

export function liveMeetingId(row: ControlRow): number | null {
  return isStreamingOrPaused(row) ? meetingNamed(row) : null;
}

export function isLiveFor(row: ControlRow, meetingId: number): boolean {
  return liveMeetingId(row) === meetingId;
}

/** False while the meeting is paused: listeners hear nothing of it then. */
export function isStreamingMeeting(row: ControlRow, meetingId: number): boolean {
  return row.action === 'streaming' && isLiveFor(row, meetingId);
}

export function preparedMeetingId({ action, meetingId }: ControlRow): number | null {
  return action === 'offline' ? meetingId : null;
}

function countOrNull(value: unknown): number | null {
  const count = numberWritten(value);
  return count !== null && Number.isSafeInteger(count) && count > 0 ? count : null;
}
