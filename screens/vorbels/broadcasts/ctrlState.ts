/** What a council is doing, as vorbels last said, and what follows from it. */

export type CtrlState = {
  /** "streaming", "paused" and "offline" are the words that count. */
  action: string;
  meetingId: number | null;
  lastMeetingId: number | null;
  /** Anyone can listen on the council's player. */
  public: boolean;
  /** When the broadcast under way started, by vorbels's clock. */
  startedAtMs: number | null;
};

export function isStreamingOrPaused({ action }: CtrlState): boolean {
  return action === 'streaming' || action === 'paused';
}

/** While vorbels registers a recording, it can name no meeting for a moment. */
export function liveMeetingId(state: CtrlState): number | null {
  return isStreamingOrPaused(state) ? (state.meetingId ?? state.lastMeetingId) : null;
}

export function isLiveFor(state: CtrlState, meetingId: number): boolean {
  return liveMeetingId(state) === meetingId;
}

export function preparedMeetingId({ action, meetingId }: CtrlState): number | null {
  return action === 'offline' ? meetingId : null;
}
