/*
 * Sends the refresh request and keeps its outcome for the screen.
 */
import { useState } from 'react';
import { useAction } from '../../kit/index.ts';
import { askCommitteeSystemRefresh } from '../../vorbels/meetings/agenda.ts';
import { isSessionLost, messageOf } from '../../vorbels/client/vorbelsError.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

export type RefreshAnswer =
  | { is: 'none' }
  | { is: 'asked' }
  | { is: 'noCommitteeSystem' }
  | { is: 'problem'; message: string };

/**
 * Asks vorbels to fetch the council's meetings and agendas again. They arrive some time after the
 * answer.
 */
export function useCommitteeSystemRefresh(onCheckSession: () => void) {
  const session = useVorbelsSession();
  const [answer, setAnswer] = useState<RefreshAnswer>({ is: 'none' });
  const { running, run } = useAction();

  async function refresh(): Promise<void> {
    // Takes away the former answer, so it is not mistaken for the new one.
    setAnswer({ is: 'none' });
    try {
      // The call gives 'asked' or 'noCommitteeSystem', which becomes the answer as it stands.
      setAnswer({ is: await askCommitteeSystemRefresh(session) });
    } catch (failure) {
      // A lost session shows no message here; the answer stays at 'none' and the caller takes
      // over.
      if (isSessionLost(failure)) onCheckSession();
      else setAnswer({ is: 'problem', message: messageOf(failure) });
    }
  }
  return { answer, isAsking: running !== null, refresh: () => run(refresh) };
}
