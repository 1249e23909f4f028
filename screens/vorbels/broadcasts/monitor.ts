/**
 * How many people listen to a meeting on air, and its picture. Neither read ever fails, as the
 * screens can do without.
 */
import { isARecord, textIn } from '../../../tools/records.ts';
import { isALivePictureAddress } from '../addresses.ts';
import { callVorbels } from '../client/callVorbels.ts';
import { recordsIn } from '../client/values.ts';
import type { VorbelsSession } from '../client/vorbelsSession.ts';

export type ListenerSample = {
  /** The time as vorbels writes it, which can be empty. */
  sampledAt: string;
  viewers: number;
};

export type ListenersNow = {
  /** Null when the number is not known. */
  count: number | null;
  /** One sample a minute, the oldest first. */
  trend: readonly ListenerSample[];
};

export type LivePictureNow =
  | { shows: 'frame'; address: string }
  /** A picture is on its way, but vorbels has none yet. */
  | { shows: 'signalArriving' }
  | { shows: 'nothing' };

export const LISTENERS_NOT_KNOWN: ListenersNow = { count: null, trend: [] };
const SAMPLES_AT_MOST = 30;

export async function readListeners(session: VorbelsSession): Promise<ListenersNow> {
  const path = `/monitor/cdn/live/${encodeURIComponent(session.council)}`;
  const answer = await callVorbels({ method: 'GET', path, session }).catch(() => null);
  const stats = answer?.['stats'];
  if (!isARecord(stats)) return LISTENERS_NOT_KNOWN;
  const count = stats['unique_viewers'];
  const isACount = typeof count === 'number' && Number.isSafeInteger(count) && count >= 0;
  return { count: isACount ? count : null, trend: viewerTrendIn(stats) };
}

export function viewerTrendIn(stats: Readonly<Record<string, unknown>>): ListenerSample[] {
  return recordsIn(stats['viewer_trend'])
    .map((sample) => ({
      sampledAt: textIn(sample, 'sampled_at') ?? '',
      viewers: Number(sample['unique_viewers']),
    }))
    .filter(({ viewers }) => Number.isFinite(viewers) && viewers >= 0)
    .map(({ sampledAt, viewers }) => ({ sampledAt, viewers: Math.round(viewers) }))
    .slice(-SAMPLES_AT_MOST);
}

export async function readLivePicture(session: VorbelsSession): Promise<LivePictureNow> {
  const body = { account: session.council };
  const request = callVorbels({ method: 'POST', path: '/monitor/live', session, body });
  const answer = await request.catch(() => null);
  const address = answer?.['frameurl'];
  switch (answer?.['snapshot']) {
    case 'frame':
      return typeof address === 'string' && isALivePictureAddress(address)
        ? { shows: 'frame', address }
        : { shows: 'nothing' };
    case 'signal arriving':
      return { shows: 'signalArriving' };
    default:
      return { shows: 'nothing' };
  }
}
