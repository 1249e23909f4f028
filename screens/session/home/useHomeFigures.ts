/*
 * Makes the five readings behind the home page and watches their failures for signs that the
 * sign-in is no longer good. Each reading keeps its own state, so the page can show some while
 * others load or fail. If a failure puts the session in doubt, the caller is asked to check it,
 * once for each mount.
 */
import { useEffect, useRef } from 'react';
import { readLiveViewersYear } from '../../vorbels/figures/liveViewers.ts';
import { listCouncilFiles, readTranscriptionUsage } from '../../vorbels/figures/usage.ts';
import { useReading } from '../../kit/index.ts';
import { readAllMeetings } from '../../vorbels/meetings/meetings.ts';
import { isNotAuthorised, isSessionLost } from '../../vorbels/client/vorbelsError.ts';
import { readBroadcastFigures } from './broadcastFigures.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

export type HomeFigures = ReturnType<typeof useHomeFigures>;

/**
 * The council's meetings and figures. They are read one by one, and one that fails leaves the
 * others.
 */
export function useHomeFigures(onCheckSession: () => void) {
  const session = useVorbelsSession();
  const year = new Date().getUTCFullYear();
  // All five readings share this key, though only the one for viewers asks by year.
  const readFor = String(year);
  const { reading: meetings } = useReading(() => readAllMeetings(session), readFor);
  const { reading: viewers } = useReading(
    () => readLiveViewersYear(session.council, year),
    readFor,
  );
  const { reading: transcription } = useReading(() => readTranscriptionUsage(session), readFor);
  const { reading: files } = useReading(() => listCouncilFiles(session), readFor);
  const { reading: broadcasts } = useReading(() => readBroadcastFigures(session), readFor);

  const isSessionInDoubt = [meetings, viewers, transcription, files, broadcasts].some(
    (reading) => reading.read === 'failed' && putsTheSessionInDoubt(reading.failure),
  );
  // Several readings can fail at different moments, and onCheckSession can be a new function on a
  // later render; either would run the effect again. The ref limits it to one check, and setting
  // it causes no render.
  const hasAsked = useRef(false);
  useEffect(() => {
    if (!isSessionInDoubt || hasAsked.current) return;
    hasAsked.current = true;
    onCheckSession();
  }, [isSessionInDoubt, onCheckSession]);
  return { year, meetings, viewers, transcription, files, broadcasts };
}

/**
 * Other failures, such as a lost connection, say nothing about the sign-in and only show on the
 * figure concerned.
 */
function putsTheSessionInDoubt(failure: unknown): boolean {
  return isSessionLost(failure) || isNotAuthorised(failure);
}
