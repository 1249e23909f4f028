/**
 * The agenda of a meeting on air, on which the officer marks each item as it begins. It is read
 * every minute, as other people may change it.
 */
import { every, type Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import type { AgendaItem } from '../../vorbels/meetings/agenda.ts';
import { isLiveFor, type ControlRow } from '../../../protocol/controlRow.ts';
import { isAnswerLost, isSessionLost } from '../../vorbels/client/vorbelsError.ts';
import { AGENDA_WORDS } from '../words/agenda.ts';

export type LiveAgendaState = {
  /** The last list that was read. It stays when a later read fails. */
  read: { is: 'reading' } | { is: 'notRead' } | { is: 'read'; items: AgendaItem[]; number: number };
  /** The item that was last started on this device, and the number of reads begun by then. */
  taggedNow: { item: number; reads: number } | null;
  /** The id of the item that is being started. */
  tagging: number | null;
  problem: { item: number; message: string } | null;
  /**
   * The id of an item that was started before, while the officer is asked whether to start it
   * again.
   */
  asking: number | null;
};

export type LiveAgendaController = Readable<LiveAgendaState> & {
  ask(item: number | null): void;
  /** Marks the item as starting now. */
  tag(item: number): void;
  end(): void;
};

export type LiveAgendaParts = {
  meetingId: number;
  vorbels: {
    readAgendaItems(meetingId: number): Promise<AgendaItem[]>;
    readControlRow(): Promise<ControlRow>;
    tagAgendaItemNow(meetingId: number, item: number): Promise<'tagged' | 'itemUnknown'>;
  };
  checkSession(): void;
  timers: Timers;
};

const READ_EVERY_MILLISECONDS = 60_000;
const TRIED_AGAIN_AFTER_MILLISECONDS = 5000;

export const AGENDA_NOT_READ_YET: LiveAgendaState = {
  read: { is: 'reading' },
  taggedNow: null,
  tagging: null,
  problem: null,
  asking: null,
};

export function createLiveAgenda(parts: LiveAgendaParts): LiveAgendaController {
  const { meetingId, vorbels, timers } = parts;
  const agenda = createStore(AGENDA_NOT_READ_YET);
  let reads = 0;
  let cancelTheRetry: (() => void) | null = null;
  /**
   * The item for which vorbels's answer was lost. If its start has changed from `startedBefore`,
   * vorbels did start it.
   */
  let unanswered: { item: number; startedBefore: number | null } | null = null;
  let hasEnded = false;

  function change(changed: Partial<LiveAgendaState>): void {
    if (!hasEnded) agenda.set({ ...agenda.state(), ...changed });
  }

  async function read(): Promise<void> {
    const number = reads + 1;
    try {
      await readOnce();
    } catch {
      if (hasEnded || number !== reads) return;
      if (agenda.state().read.is !== 'read') change({ read: { is: 'notRead' } });
      cancelTheRetry = timers.after(TRIED_AGAIN_AFTER_MILLISECONDS, () => void read());
    }
  }

  async function readOnce(): Promise<void> {
    cancelTheRetry?.();
    reads += 1;
    const number = reads;
    const items = await vorbels.readAgendaItems(meetingId);
    if (number === reads) change({ read: { is: 'read', items, number } });
    if (unanswered === null) return;
    const { item, startedBefore } = unanswered;
    if (startOf(items, item) === startedBefore) return;
    unanswered = null;
    if (agenda.state().problem?.item === item) change({ problem: null });
  }

  /** Gives the reason when the item could not be started. */
  async function startNow(item: number): Promise<string | null> {
    if (unanswered?.item === item) {
      await readOnce();
      // The item was started after all, and starting it again would move its start.
      if (unanswered === null) return null;
    }
    const row = await vorbels.readControlRow();
    if (row.action !== 'streaming' || !isLiveFor(row, meetingId)) return AGENDA_WORDS.noLongerLive;
    const { read: listed } = agenda.state();
    const startedBefore = listed.is === 'read' ? startOf(listed.items, item) : null;
    unanswered = { item, startedBefore };
    const answer = await vorbels.tagAgendaItemNow(meetingId, item);
    unanswered = null;
    if (hasEnded) return null;
    if (answer === 'tagged') change({ taggedNow: { item, reads } });
    void read();
    return answer === 'tagged' ? null : AGENDA_WORDS.itemNotKnown;
  }

  async function tag(item: number): Promise<void> {
    if (agenda.state().tagging !== null || hasEnded) return;
    change({ tagging: item, problem: null });
    const message = await startNow(item).catch((failure) => whyNotStarted(item, failure));
    change({ tagging: null, problem: message === null ? null : { item, message } });
  }

  async function whyNotStarted(item: number, failure: unknown): Promise<string | null> {
    if (isSessionLost(failure)) {
      if (!hasEnded) parts.checkSession();
      return null;
    }
    if (unanswered?.item !== item || !isAnswerLost(failure)) return AGENDA_WORDS.notTold;
    await read();
    return unanswered === null ? null : AGENDA_WORDS.notTold;
  }

  void read();
  const stopReading = every(timers, READ_EVERY_MILLISECONDS, () => void read());
  return {
    state: agenda.state,
    subscribe: agenda.subscribe,
    ask: (item) => change({ asking: item }),
    tag: (item) => void tag(item),
    end() {
      hasEnded = true;
      stopReading();
      cancelTheRetry?.();
    },
  };
}

function startOf(items: readonly AgendaItem[], item: number): number | null {
  return items.find(({ id }) => id === item)?.startedAtSeconds ?? null;
}
