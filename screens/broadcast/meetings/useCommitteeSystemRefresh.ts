import { useState } from 'react';
import { useAction } from '../../kit/index.ts';
import { askCommitteeSystemRefresh } from '../../vorbels/meetings/agenda.ts';
import { currentSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import { isSessionLost, messageOf } from '../../vorbels/client/vorbelsError.ts';

export type RefreshAnswer =
  | { is: 'none' }
  | { is: 'asked' }
  | { is: 'noCommitteeSystem' }
  | { is: 'problem'; message: string };

/** Asks vorbels to fetch the council's meetings and agendas again. They come later. */
export function useCommitteeSystemRefresh(council: string, onCheckSession: () => void) {
  const [answer, setAnswer] = useState<RefreshAnswer>({ is: 'none' });
  const { running, run } = useAction();

  async function refresh(): Promise<void> {
    setAnswer({ is: 'none' });
    try {
      const token = await currentSessionToken();
      if (token === null) onCheckSession();
      else setAnswer({ is: await askCommitteeSystemRefresh(token, council) });
    } catch (failure) {
      if (isSessionLost(failure)) onCheckSession();
      else setAnswer({ is: 'problem', message: messageOf(failure) });
    }
  }
  return { answer, isAsking: running !== null, refresh: () => run(refresh) };
}
