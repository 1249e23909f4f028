/*
 * Reads the meeting's YouTube record every five seconds until it is settled, and turns it into one
 * summary line.
 */
import type { ReactElement } from 'react';
import type { StoppedSummaryFacts } from '../controller/controllerState.ts';
import { useYouTubeLive } from '../youTube/useYouTubeLive.ts';
import {
  youTubeAfterTheStopLine,
  youTubeLiveEndedHere,
  youTubeLiveIsSettled,
} from '../youTube/liveRecord.ts';
import { WitnessLine } from './WitnessLine.tsx';

const READ_EVERY_MILLISECONDS = 5000;

export type YouTubeAfterTheStopProps = {
  stopped: StoppedSummaryFacts;
  onCheckSession: () => void;
};

/**
 * Says what has become of the meeting on YouTube. This is read again until it no longer changes.
 */
export function YouTubeAfterTheStop(props: YouTubeAfterTheStopProps): ReactElement | null {
  const { stopped, onCheckSession } = props;
  const { meetingId, startedAtVorbelsMs } = stopped;
  // The hook stands before the early return, so reading goes on while there is nothing to say yet.
  const { live } = useYouTubeLive(meetingId, onCheckSession, {
    readEveryMs: READ_EVERY_MILLISECONDS,
    isFinal: youTubeLiveIsSettled,
  });
  const says = youTubeAfterTheStopLine(live, startedAtVorbelsMs);
  if (says === null) return null;
  // Only an end that counts for this broadcast is ticked. Any other state has no mark, so it does
  // not look like a warning.
  const hasEnded = youTubeLiveEndedHere(live, startedAtVorbelsMs);
  return <WitnessLine says={says} witness={hasEnded ? 'confirmed' : null} />;
}
