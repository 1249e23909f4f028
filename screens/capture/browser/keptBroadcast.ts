/** What is stored of a broadcast, so that the next page can take it up after a reload. */
import { recordFromJson, textIn } from '../../../tools/records.ts';
import type { QuietTexts } from '../../device/storage/quietTexts.ts';
import { numberOrNull } from '../../vorbels/client/values.ts';

export type KeptBroadcast = {
  /** The broadcast's id at the relay. */
  broadcast: string;
  council: string;
  meetingId: number;
  meetingTitle: string;
  /** Counts the pages that have recorded this broadcast, from 1. */
  recorder: number;
  live: boolean;
  /** All times here are calendar milliseconds. */
  liveSince?: number;
  pausedSince?: number;
  adjournmentSound?: true;
  /** True once the officer has stopped the meeting. The relay may not know of it yet. */
  isStopped?: true;
  /** How much of its sound the pages so far have not sent. */
  notSentSeconds?: number;
  /** When a page last had the meeting on air or ready. */
  seenAt?: number;
};

const KEPT_AS = 'ondraval-browser-broadcast';

export function readKeptBroadcast(tab: QuietTexts): KeptBroadcast | null {
  const kept = recordFromJson(tab.read(KEPT_AS) ?? '') ?? {};
  const broadcast = textIn(kept, 'broadcast');
  const council = textIn(kept, 'council');
  const meetingId = numberOrNull(kept['meetingId']);
  const recorder = numberOrNull(kept['recorder']);
  if (broadcast === null || council === null || meetingId === null || recorder === null) {
    return null;
  }
  const liveSince = numberOrNull(kept['liveSince']);
  const pausedSince = numberOrNull(kept['pausedSince']);
  const notSentSeconds = numberOrNull(kept['notSentSeconds']);
  const seenAt = numberOrNull(kept['seenAt']);
  return {
    broadcast,
    council,
    meetingId,
    meetingTitle: textIn(kept, 'meetingTitle') ?? '',
    recorder,
    live: kept['live'] === true,
    ...(liveSince !== null && { liveSince }),
    ...(pausedSince !== null && { pausedSince }),
    ...(kept['adjournmentSound'] === true && { adjournmentSound: true }),
    ...(kept['isStopped'] === true && { isStopped: true }),
    ...(notSentSeconds !== null && { notSentSeconds }),
    ...(seenAt !== null && { seenAt }),
  };
}

export function keepBroadcast(tab: QuietTexts, kept: KeptBroadcast): void {
  tab.keep(KEPT_AS, JSON.stringify(kept));
}

export function forgetKeptBroadcast(tab: QuietTexts): void {
  tab.forget(KEPT_AS);
}
