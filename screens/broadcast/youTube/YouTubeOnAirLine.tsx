/*
 * Adds a YouTube row to a description list with what the live record says, or nothing if the
 * record is from an earlier broadcast, wasn't chosen or has no state yet.
 */
import type { ReactElement } from 'react';
import type { YouTubeLiveRecord } from '../../vorbels/meetings/youTube.ts';
import { YOUTUBE_LIVE_WORDS } from '../words/youTubeLive.ts';
import { liveOfThisBroadcast, youTubeLiveSentence } from './liveRecord.ts';

export function YouTubeOnAirLine({
  live,
  broadcastStart,
}: {
  live: YouTubeLiveRecord | null;
  broadcastStart: number | null;
}): ReactElement | null {
  const sentence = youTubeLiveSentence(liveOfThisBroadcast(live, broadcastStart));
  if (sentence === null) return null;
  return (
    <>
      <dt>{YOUTUBE_LIVE_WORDS.youTube}</dt>
      <dd>{sentence}</dd>
    </>
  );
}
