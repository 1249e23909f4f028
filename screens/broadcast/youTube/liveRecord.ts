/** Reads from vorbels's record of a live video what it means for the present broadcast. */
import type { YouTubeLiveRecord } from '../../vorbels/meetings/youTube.ts';
import { YOUTUBE_LIVE_WORDS } from '../words/youTubeLive.ts';

type LiveRecord = YouTubeLiveRecord | null;

/** Gives null if the video belongs to an earlier broadcast of the same meeting. */
export function liveOfThisBroadcast(live: LiveRecord, broadcastStart: number | null): LiveRecord {
  const isEarlier =
    live?.state && live.startedAt && broadcastStart !== null && live.startedAt < broadcastStart;
  return isEarlier ? null : live;
}

export function youTubeLiveSentence(live: LiveRecord): string | null {
  return live?.chosen && live.state ? live.sentence : null;
}

/** Says that the meeting has ended on YouTube. It doesn't return there when it goes live again. */
export function youTubeLiveEndedSentence(live: LiveRecord): string | null {
  if (!live?.chosen || !hasEnded(live)) return null;
  return live.videoId === null ? YOUTUBE_LIVE_WORDS.wasNotShown : YOUTUBE_LIVE_WORDS.hasEnded;
}

/** True once the record won't change any more. */
export function youTubeLiveIsSettled(live: LiveRecord): boolean {
  return !live?.chosen || hasEnded(live);
}

export function youTubeLiveEndedHere(live: LiveRecord, broadcastStart: number | null): boolean {
  const here = liveOfThisBroadcast(live, broadcastStart);
  return here?.chosen === true && here.state === 'ended';
}

export function youTubeAfterTheStopLine(
  live: LiveRecord,
  broadcastStart: number | null,
): string | null {
  const here = liveOfThisBroadcast(live, broadcastStart);
  if (!here?.chosen) return null;
  return youTubeLiveSentence(here) ?? YOUTUBE_LIVE_WORDS.sendItAfterwards;
}

function hasEnded({ state }: YouTubeLiveRecord): boolean {
  return state === 'ended' || state === 'failed';
}
