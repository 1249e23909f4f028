import { setImmediate as settle } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { AgendaItem } from '../../vorbels/meetings/agenda.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { AGENDA_WORDS } from '../words/agenda.ts';
import { createLiveAgenda, type LiveAgendaState } from './liveAgenda.ts';
import { agendaStartMarks, itemUnderWay } from './startedItems.ts';

const START = 1_000_000;
const LIVE: ControlRow = {
  action: 'streaming',
  meetingId: 7,
  lastMeetingId: 7,
  public: true,
  startedAtMs: START,
};

function item(id: number, started: Partial<AgendaItem> = {}): AgendaItem {
  return {
    id,
    key: `Item ${id} 0`,
    number: null,
    title: `Item ${id}`,
    storedTitle: `Item ${id}`,
    startedAtSeconds: null,
    storedStartSeconds: null,
    writtenAtMs: null,
    ...started,
  };
}

async function openTheAgenda() {
  const timers = createHandTimers();
  const checkSession = vi.fn();
  const vorbels = {
    readAgendaItems: vi.fn(async () => [item(1), item(2)]),
    readControlRow: vi.fn(async () => LIVE),
    tagAgendaItemNow: vi.fn(async (): Promise<'tagged' | 'itemUnknown'> => 'tagged'),
  };
  const parts = { meetingId: 7, vorbels, checkSession, timers };
  const agenda = createLiveAgenda(parts);
  await settle();
  return { agenda, vorbels, timers, checkSession };
}

test('an item is under way as soon as it is started, until a later one is', async () => {
  const { agenda, vorbels, timers } = await openTheAgenda();
  const now = () => itemUnderWay(agenda.state(), START)?.id;
  vorbels.readAgendaItems.mockResolvedValue([item(1, { startedAtSeconds: 60 }), item(2)]);
  agenda.tag(2);
  agenda.tag(1);
  expect(agenda.state().tagging).toBe(2);
  await settle();
  expect(vorbels.tagAgendaItemNow.mock.calls).toEqual([[7, 2]]);
  // vorbels lists the start, and then another device starts the first item again.
  const second = item(2, { startedAtSeconds: 90 });
  vorbels.readAgendaItems.mockResolvedValue([item(1, { startedAtSeconds: 60 }), second]);
  timers.pass(60_000);
  await settle();
  expect(now()).toBe(2);
  vorbels.readAgendaItems.mockResolvedValue([item(1, { startedAtSeconds: 120 }), second]);
  timers.pass(60_000);
  await settle();
  expect(now()).toBe(1);
});

type Calls = Awaited<ReturnType<typeof openTheAgenda>>['vorbels'];

test.each<[string | null, number, (calls: Calls) => void]>([
  [
    AGENDA_WORDS.noLongerLive,
    0,
    ({ readControlRow }) => readControlRow.mockResolvedValue({ ...LIVE, action: 'paused' }),
  ],
  [
    AGENDA_WORDS.itemNotKnown,
    0,
    ({ tagAgendaItemNow }) => tagAgendaItemNow.mockResolvedValue('itemUnknown'),
  ],
  [
    AGENDA_WORDS.notTold,
    0,
    ({ tagAgendaItemNow }) => tagAgendaItemNow.mockRejectedValue(new VorbelsError(null, '')),
  ],
  [
    null,
    1,
    ({ tagAgendaItemNow }) => tagAgendaItemNow.mockRejectedValue(new VorbelsError(401, '')),
  ],
])('an item that is not started says why: %s', async (message, sessionChecks, happens) => {
  const { agenda, vorbels, checkSession } = await openTheAgenda();
  happens(vorbels);
  agenda.tag(1);
  await settle();
  const { problem, tagging, taggedNow } = agenda.state();
  expect([tagging, taggedNow]).toEqual([null, null]);
  expect(problem).toEqual(message && { item: 1, message });
  expect(checkSession).toHaveBeenCalledTimes(sessionChecks);
});

test('an item that was started is not started again because the answer was lost', async () => {
  const { agenda, vorbels } = await openTheAgenda();
  const lost = new VorbelsError(null, '');
  vorbels.tagAgendaItemNow.mockRejectedValue(lost);
  const started = [item(1, { startedAtSeconds: 60 }), item(2)];
  vorbels.readAgendaItems.mockResolvedValueOnce(started);
  agenda.tag(1);
  await settle();
  expect(agenda.state()).toMatchObject({ problem: null, tagging: null });
  expect(itemUnderWay(agenda.state(), START)?.id).toBe(1);

  vorbels.readAgendaItems.mockRejectedValue(lost);
  agenda.tag(2);
  await settle();
  expect(agenda.state().problem).toEqual({ item: 2, message: AGENDA_WORDS.notTold });
  vorbels.readAgendaItems.mockResolvedValue([item(1), item(2, { startedAtSeconds: 90 })]);
  agenda.tag(2);
  await settle();
  expect(agenda.state()).toMatchObject({ problem: null, tagging: null });
  expect(vorbels.tagAgendaItemNow).toHaveBeenCalledTimes(2);
});

test('when a read fails, the list stays and is read again sooner', async () => {
  const { agenda, vorbels, timers } = await openTheAgenda();
  vorbels.readAgendaItems.mockRejectedValueOnce(new VorbelsError(null, ''));
  timers.pass(60_000);
  await settle();
  expect(agenda.state().read).toMatchObject({ is: 'read', number: 1 });
  timers.pass(5000);
  await settle();
  expect(agenda.state().read).toMatchObject({ is: 'read', number: 3 });
});

test('items that were started in an earlier broadcast do not count', () => {
  const items = [
    item(1, { startedAtSeconds: 900, writtenAtMs: START - 2000 }),
    item(2, { startedAtSeconds: 30, writtenAtMs: START - 500, number: '3a' }),
    item(3, { startedAtSeconds: 30 }),
  ];
  const state: LiveAgendaState = {
    read: { is: 'read', items, number: 1 },
    taggedNow: null,
    tagging: null,
    problem: null,
    asking: null,
  };
  expect(itemUnderWay(state, START)?.id).toBe(3);
  expect(agendaStartMarks(state, START)).toEqual([
    { label: '3a', at: START + 30_000 },
    { label: '3', at: START + 30_000 },
  ]);
});
