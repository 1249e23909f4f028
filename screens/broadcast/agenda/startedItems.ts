/** Which agenda items were started in the broadcast under way: a meeting can be broadcast twice. */
import type { AgendaItem } from '../../vorbels/meetings/agenda.ts';
import type { LiveAgendaState } from './liveAgenda.ts';

/** vorbels notes an item and the broadcast's start by two clocks. */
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

/** Of two started at once, the later in the agenda. */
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
 * The item under way. One that was just started from here is it before vorbels lists it so, until a
 * later read has one that was started after it.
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

/** For the chart of the listeners. */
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
