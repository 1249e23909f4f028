import { useNarrowScreen } from '../../kit/index.ts';
import { type LiveAgenda, useLiveAgenda } from '../agenda/useLiveAgenda.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import type { ListenersState } from '../listeners/listeners.ts';
import { useListeners } from '../listeners/useListeners.ts';
import type { YouTubeLiveRecord } from '../../vorbels/meetings/youTube.ts';
import { useYouTubeLive } from '../youTube/useYouTubeLive.ts';

const YOUTUBE_READ_EVERY_MILLISECONDS = 15_000;

/** What the screen follows during a meeting, on air and paused. */
export type MeetingOnAir = {
  isNarrow: boolean;
  /** When the broadcast began, by vorbels's clock. */
  broadcastStart: number | null;
  listeners: ListenersState;
  agenda: LiveAgenda;
  youTube: YouTubeLiveRecord | null;
};

export function useMeetingOnAir(
  { capture, startedAtVorbelsMs: broadcastStart }: BroadcastControllerState,
  onCheckSession: () => void,
): MeetingOnAir {
  const { meetingId } = capture;
  const agenda = useLiveAgenda({ meetingId, broadcastStart, onCheckSession });
  return {
    isNarrow: useNarrowScreen(),
    broadcastStart,
    listeners: useListeners(broadcastStart),
    agenda,
    youTube: useYouTubeLive(meetingId, onCheckSession, {
      readEveryMs: YOUTUBE_READ_EVERY_MILLISECONDS,
    }).live,
  };
}
