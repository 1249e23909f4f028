import { useEffect, useRef } from 'react';
import { readLiveViewersYear } from '../../vorbels/figures/liveViewers.ts';
import { listCouncilFiles, readTranscriptionUsage } from '../../vorbels/figures/usage.ts';
import { useReading } from '../../kit/index.ts';
import { currentSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import { readAllMeetings } from '../../vorbels/meetings/meetings.ts';
import { VorbelsError, isNotAuthorised, isSessionLost } from '../../vorbels/client/vorbelsError.ts';
import { readBroadcastFigures } from './broadcastFigures.ts';

export type HomeFigures = ReturnType<typeof useHomeFigures>;

/** The council's meetings and figures. Each is read, and can fail, by itself. */
export function useHomeFigures(council: string, onCheckSession: () => void) {
  const year = new Date().getUTCFullYear();
  const readFor = `${council} ${year}`;
  const { reading: meetings } = useReading(
    () => withTheToken((token) => readAllMeetings(token, council)),
    readFor,
  );
  const { reading: viewers } = useReading(() => readLiveViewersYear(council, year), readFor);
  const { reading: transcription } = useReading(
    () => withTheToken((token) => readTranscriptionUsage(token, council)),
    readFor,
  );
  const { reading: files } = useReading(
    () => withTheToken((token) => listCouncilFiles(token, council)),
    readFor,
  );
  const { reading: broadcasts } = useReading(
    () => withTheToken((token) => readBroadcastFigures(token, council)),
    readFor,
  );

  const isSessionInDoubt = [meetings, viewers, transcription, files, broadcasts].some(
    (reading) => reading.read === 'failed' && putsTheSessionInDoubt(reading.failure),
  );
  const hasAsked = useRef(false);
  useEffect(() => {
    if (!isSessionInDoubt || hasAsked.current) return;
    hasAsked.current = true;
    onCheckSession();
  }, [isSessionInDoubt, onCheckSession]);
  return { year, meetings, viewers, transcription, files, broadcasts };
}

async function withTheToken<Value>(read: (token: string) => Promise<Value>): Promise<Value> {
  const token = await currentSessionToken();
  if (token === null) throw new VorbelsError(401, 'Signed out');
  return read(token);
}

function putsTheSessionInDoubt(failure: unknown): boolean {
  return isSessionLost(failure) || isNotAuthorised(failure);
}
