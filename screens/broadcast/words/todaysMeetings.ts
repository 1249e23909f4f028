/** Words for the list of meetings that can be broadcast. */
import { countWord } from '../../words/times.ts';

export const TODAYS_MEETINGS_WORDS = {
  heading: "Today's meetings",
  reading: "Getting today's meetings…",
  none: 'This council has no meetings today.',
  lookAgain: 'Look again',
  broadcast: 'Broadcast this meeting',
  broadcastAnyway: 'Broadcast it anyway',
  leaveIt: 'Leave it',
  nothingToRefresh:
    "Ondraval does not fetch this council's meetings from a committee system, so there is nothing to refresh.",

  otherDays: 'Meetings on other days',
  readingOtherDays: 'Getting the other meetings…',
  noOtherDays: 'No other meetings from two weeks back to two weeks ahead.',
  comingUp: 'Coming up',
  earlier: 'Earlier',

  readingAgenda: 'Getting the agenda…',
  agendaNotSent: 'Ondraval did not send the agenda.',
  noAgenda: 'No agenda yet',
} as const;

export function refreshFromLabel(committeeSystem: string): string {
  return `Refresh from ${committeeSystem}`;
}

export function refreshAskedLine(committeeSystem: string): string {
  return `Asked ${committeeSystem} for the latest meetings and agendas. It usually takes under a minute, and up to three for a large council. Then press Look again.`;
}

export function agendaItemsLine(count: number): string {
  return countWord(count, 'agenda item');
}
