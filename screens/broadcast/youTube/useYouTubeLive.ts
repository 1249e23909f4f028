import { councilHasNoYouTube, keepCouncilHasNoYouTube } from '../../device/storage/councils.ts';
import { realTimers } from '../../../tools/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import { tokenOrNotAccepted } from '../../vorbels/client/currentSessionToken.ts';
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

export type YouTubeLiveChosen = YouTubeLiveState & {
  setOn(on: boolean): void;
  setPrivacy(privacy: YouTubePrivacy): void;
};

const NOT_READ_YET = createStore(YOUTUBE_LIVE_NOT_READ);

export function useYouTubeLive(
  council: string,
  meetingId: number,
  onCheckSession: () => void,
  options: YouTubeLiveOptions & {
    /** In place of the session's. */
    token?: string;
  } = {},
): YouTubeLiveChosen {
  const { token } = options;
  const controller = useController(
    () =>
      createYouTubeLive({
        ...options,
        council,
        meetingId,
        vorbels: {
          token: token ? async () => token : tokenOrNotAccepted,
          readYouTubeLive,
          setYouTubeLive,
        },
        councilHasNoYouTube,
        keepCouncilHasNoYouTube,
        checkSession: onCheckSession,
        timers: realTimers,
      }),
    `${council} ${meetingId} ${token ?? ''}`,
  );
  return {
    ...useStore(controller ?? NOT_READ_YET),
    setOn: (on) => controller?.setOn(on),
    setPrivacy: (privacy) => controller?.setPrivacy(privacy),
  };
}
