/** Words for the agenda of the live meeting. */
import { isolated } from '../../words/names.ts';
import { durationWords, londonClock } from '../../words/times.ts';

export const AGENDA_WORDS = {
  heading: 'Agenda',
  now: 'Now',
  paused: 'Items cannot be started while paused.',
  notRead: 'The agenda could not be read. It is read again in a moment.',
  noItems: 'This meeting has no agenda items.',
  startAgain: 'Start it again',
  leaveIt: 'Leave it',
  notTold: 'Not started: Ondraval could not be told. Try again.',
  noLongerLive: 'Not started: Ondraval no longer shows this meeting as live.',
  itemNotKnown: 'Ondraval does not know this item. The agenda has been read again.',
} as const;

export function nowLine(number: string, title: string): string {
  return `Now: ${[number, isolated(title)].filter(Boolean).join(' ')}`;
}

export function startThisItemLabel(number: string, title: string): string {
  return `Start this item: ${[number, isolated(title)].filter(Boolean).join(' ')}`;
}

export function startedAtLine(startedAt: number): string {
  return `Started at ${londonClock(startedAt)}`;
}

export function startedInLine(seconds: number): string {
  return `Started ${durationWords(seconds)} in`;
}

/** When an item was started: the time of day, or if that isn't known, how far into the meeting. */
export type ItemStarted = { atClock: number } | { secondsIn: number };

export function startAgainQuestion(
  item: { number: string; title: string },
  started: ItemStarted,
): string {
  const name = item.number ? `Item ${item.number}` : isolated(item.title);
  const when =
    'atClock' in started
      ? `at ${londonClock(started.atClock)}`
      : `${durationWords(started.secondsIn)} in`;
  return `${name} was started ${when}. Start it again now?`;
}
