import { useNarrowScreen, useSettling } from '../../kit/index.ts';
import { type LiveAgenda, liveAgendaKey, useLiveAgenda } from '../agenda/useLiveAgenda.ts';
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
  isAgendaSettling: boolean;
  youTube: YouTubeLiveRecord | null;
  /** Changes whenever the lamp says something else. */
  statusKey: string;
};

export function useMeetingOnAir(
  { capture, captureNotAnswering, startedAtVorbelsMs: broadcastStart }: BroadcastControllerState,
  onCheckSession: () => void,
): MeetingOnAir {
  const { meetingId, onAir, paused, muted, link } = capture;
  const agenda = useLiveAgenda({ meetingId, broadcastStart, onCheckSession });
  const statusKey = [onAir, captureNotAnswering, paused, muted, link === 'connected'].join();
  return {
    isNarrow: useNarrowScreen(),
    broadcastStart,
    listeners: useListeners(broadcastStart),
    agenda,
    isAgendaSettling: useSettling(`${statusKey} ${liveAgendaKey(agenda)}`),
    youTube: useYouTubeLive(meetingId, onCheckSession, {
      readEveryMs: YOUTUBE_READ_EVERY_MILLISECONDS,
    }).live,
    statusKey,
  };
}
