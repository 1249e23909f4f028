import { realTimers } from '../../../tools/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import { readAgendaItems, type AgendaItem } from '../../vorbels/meetings/agenda.ts';
import { readControlRow } from '../../vorbels/broadcasts/broadcastReads.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { tagAgendaItemNow } from '../../vorbels/meetings/meetingChanges.ts';
import { AGENDA_NOT_READ_YET, createLiveAgenda, type LiveAgendaState } from './liveAgenda.ts';
import { itemUnderWay } from './startedItems.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';

export type LiveAgenda = LiveAgendaState & {
  itemUnderWay: AgendaItem | null;
  /** When the broadcast began, by vorbels's clock. Null while it isn't known. */
  broadcastStart: number | null;
  ask(item: number | null): void;
  tag(item: number): void;
};

export type LiveAgendaOf = {
  meetingId: number;
  broadcastStart: number | null;
  onCheckSession: () => void;
};

const NOT_READ_YET = createStore(AGENDA_NOT_READ_YET);

export function useLiveAgenda(of: LiveAgendaOf): LiveAgenda {
  const { meetingId, broadcastStart } = of;
  const session = useVorbelsSession();
  const controller = useController(
    () =>
      createLiveAgenda({
        meetingId,
        vorbels: vorbelsFor(session, { readAgendaItems, readControlRow, tagAgendaItemNow }),
        checkSession: of.onCheckSession,
        timers: realTimers,
      }),
    String(meetingId),
  );
  const state = useStore(controller ?? NOT_READ_YET);
  return {
    ...state,
    itemUnderWay: itemUnderWay(state, broadcastStart),
    broadcastStart,
    ask: (item) => controller?.ask(item),
    tag: (item) => controller?.tag(item),
  };
}
