/** Tells which agenda items were started in this broadcast, as a meeting can be broadcast twice. */
import type { AgendaItem } from '../../vorbels/meetings/agenda.ts';
import type { LiveAgendaState } from './liveAgenda.ts';

/**
 * vorbels takes an item's start and the broadcast's start from two clocks, which can differ a
 * little.
 */
const WRITTEN_SLACK_MILLISECONDS = 1000;

type StartedItem = AgendaItem & { startedAtSeconds: number };

export function startedInThisBroadcast(
  item: AgendaItem,
  broadcastStart: number | null,
): item is StartedItem {
  if (item.startedAtSeconds === null) return false;
  if (broadcastStart === null || item.writtenAtMs === null) return true;
  return item.writtenAtMs >= broadcastStart - WRITTEN_SLACK_MILLISECONDS;
}

/** If two items were started at the same time, this gives the later one in the agenda. */
function latestStartedItem(
  items: readonly AgendaItem[],
  broadcastStart: number | null,
): StartedItem | null {
  let latest: StartedItem | null = null;
  for (const item of items) {
    if (!startedInThisBroadcast(item, broadcastStart)) continue;
    if (latest === null || item.startedAtSeconds >= latest.startedAtSeconds) latest = item;
  }
  return latest;
}

/**
 * Gives the item under way. An item that was just started here counts before vorbels lists it,
 * until a later read shows one that was started after it.
 */
export function itemUnderWay(
  { read, taggedNow }: LiveAgendaState,
  broadcastStart: number | null,
): AgendaItem | null {
  if (read.is !== 'read') return null;
  const latest = latestStartedItem(read.items, broadcastStart);
  const tagged = read.items.find(({ id }) => id === taggedNow?.item);
  if (taggedNow === null || tagged === undefined) return latest;
  const isOvertaken =
    read.number > taggedNow.reads &&
    latest !== null &&
    latest.startedAtSeconds > (tagged.startedAtSeconds ?? -1);
  return isOvertaken ? latest : tagged;
}

export type AgendaMark = { label: string; at: number };

/** Gives the marks for the chart of listeners. */
export function agendaStartMarks(
  { read }: LiveAgendaState,
  broadcastStart: number | null,
): AgendaMark[] {
  if (read.is !== 'read' || broadcastStart === null) return [];
  return read.items.flatMap((item, place) =>
    startedInThisBroadcast(item, broadcastStart)
      ? [
          {
            label: item.number ?? String(place + 1),
            at: broadcastStart + item.startedAtSeconds * 1000,
          },
        ]
      : [],
  );
}
