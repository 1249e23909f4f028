/** How a council's stream looks from vorbels's side. Null stands for what vorbels does not say. */

/** What became of a pause or a resume where the meeting's sound comes from Teams. */
export type TeamsRelay = 'done' | 'none' | 'notReached';

export type StreamHealth = {
  /** The screens only know "live" and "starting"; vorbels has other words too. */
  state: string;
  since: string | null;
  checkedAt: string | null;
  bytesInRate: number | null;
  pushConnected: boolean | null;
  pictureArriving: boolean | null;
  roomConnected: boolean | null;
  pausedInTeams: { from: string | null; to: string | null } | null;
};

export function streamIsLive(stream: StreamHealth | null): boolean {
  if (stream === null) return false;
  return stream.state === 'live' || (stream.state === 'starting' && (stream.bytesInRate ?? 0) > 0);
}

export function pausedInTeamsAndSilent(stream: StreamHealth | null): boolean {
  const isPaused = stream?.pausedInTeams?.to === null;
  return isPaused && (stream?.bytesInRate ?? 0) <= 0;
}
