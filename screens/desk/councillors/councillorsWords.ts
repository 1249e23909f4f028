import { countWord } from '../../words/times.ts';
import { isolated, quotedLast } from '../../words/names.ts';
import type { RefreshOutcome } from './roster.ts';

export const MESSAGE_CHECK_COUNCILLORS_SAVED =
  'If you had just saved councillors or key terms, open Councillors to see whether they were saved.';
export const MESSAGE_CHANGE_NOT_SAVED =
  'Ondraval did not accept the change, so it is not saved. Try again.';
export const KEY_TERMS_EXPLAINED =
  "Words transcription listens out for, such as place names and councillors' surnames. They apply from the next meeting transcribed. Up to 100, each up to 80 characters.";

export function refreshOutcomeText(outcome: RefreshOutcome): string {
  const { councillors, added, changed, relisted, unlisted, photosFailed } = outcome;
  const counts = [
    [added, 'added'],
    [changed, 'changed'],
    [relisted, 'listed again'],
    [unlisted, 'no longer listed'],
  ] as const;
  const changes = counts
    .filter(([count]) => count !== 0)
    .map(([count, what]) => `${count} ${what}`);
  const what = changes.join(', ') || 'nothing changed';
  const refreshed = `The councillors are refreshed from ModernGov: ${councillors} listed, ${what}.`;
  if (photosFailed <= 0) return refreshed;
  return `${refreshed} ${countWord(photosFailed, 'photo')} could not be copied; each keeps the photo it had. Try again later.`;
}

export function removedText(name: string): string {
  return `${isolated(name.trim()) || 'The row'} is removed. Save to keep the change.`;
}

/** For a key term that a colleague changed at the same time. */
export function termNowText(term: string, now: string | null): string {
  return now === null ? `${isolated(term)} was removed.` : `${isolated(now)} is in the list now.`;
}

/** For a person whom a colleague changed or removed at the same time. */
export function personNowText(name: string, now: { name: string; role: string } | null): string {
  if (now === null) return `${isolated(name)} was removed.`;
  return `${isolated(name)} is now ${quotedLast([now.name, now.role].filter(Boolean).join(', '))}`;
}
