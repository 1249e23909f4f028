/** vorbels's control row: what a council is broadcasting, as vorbels counts it. */

export type ControlRow = {
  /** ACTION_STREAMING and ACTION_PAUSED are the words that count. */
  action: string;
  eventId: number | null;
  lastBroadcastEventId: number | null;
  /** When vorbels started the broadcast, by its own clock; 0 when it does not say. */
  startedAtMs: number;
};

export const ACTION_STREAMING = 'streaming';
const ACTION_PAUSED = 'paused';

/** A pause does not take a meeting off the air. */
export function isBroadcasting({ action }: ControlRow): boolean {
  return action === ACTION_STREAMING || action === ACTION_PAUSED;
}

/** While vorbels registers a recording, its event id can be briefly empty. */
export function meetingNamed({ eventId, lastBroadcastEventId }: ControlRow): number | null {
  return eventId ?? lastBroadcastEventId;
}
