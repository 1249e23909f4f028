/*
 * Ties the controller of the YouTube choice to a React component. The controller is built from the
 * session's council and vorbels's calls, with the meeting's number as its key, and its state is
 * given back together with two setters. While there is no controller, the state is the unread one
 * and the setters do nothing.
 */
import { councilHasNoYouTube, keepCouncilHasNoYouTube } from '../../device/storage/councils.ts';
import { realTimers } from '../../../tools/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import {
  readYouTubeLive,
  setYouTubeLive,
  type YouTubePrivacy,
} from '../../vorbels/meetings/youTube.ts';
import {
  createYouTubeLive,
  YOUTUBE_LIVE_NOT_READ,
  type YouTubeLiveOptions,
  type YouTubeLiveState,
} from './youTubeLive.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

export type YouTubeLiveChosen = YouTubeLiveState & {
  setOn(on: boolean): void;
  setPrivacy(privacy: YouTubePrivacy): void;
};

/**
 * Made once, outside the hook, so that `useStore` is given the same store on each render without a
 * controller.
 */
const NOT_READ_YET = createStore(YOUTUBE_LIVE_NOT_READ);

export function useYouTubeLive(
  meetingId: number,
  onCheckSession: () => void,
  options: YouTubeLiveOptions = {},
): YouTubeLiveChosen {
  const session = useVorbelsSession();
  const controller = useController(
    () =>
      createYouTubeLive({
        ...options,
        council: session.council,
        meetingId,
        vorbels: vorbelsFor(session, { readYouTubeLive, setYouTubeLive }),
        councilHasNoYouTube,
        keepCouncilHasNoYouTube,
        checkSession: onCheckSession,
        timers: realTimers,
      }),
    String(meetingId),
  );
  return {
    ...useStore(controller ?? NOT_READ_YET),
    setOn: (on) => controller?.setOn(on),
    setPrivacy: (privacy) => controller?.setPrivacy(privacy),
  };
}
