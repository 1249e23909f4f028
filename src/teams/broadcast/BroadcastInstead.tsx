/*
 * Draws the question about a meeting that is ready already, from the tab's state, and hands the
 * answer to the tab's actions.
 */
import type { ReactElement } from 'react';
import { TODAYS_MEETINGS_WORDS } from '../../broadcast/words/todaysMeetings.ts';
import { AskFirstButton } from '../../kit/index.ts';
import { broadcastInsteadQuestion, TEAMS_READY_WORDS } from '../teamsWords.ts';
import { stepButton, type TeamsPageProps } from './teamsPage.ts';

/** vorbels has a meeting ready already. */
export function BroadcastInstead({
  state: { askingAbout, busy },
  actions,
}: Pick<TeamsPageProps, 'state' | 'actions'>): ReactElement | null {
  // With alreadyAsked set, no answer closes the question by itself: it goes when askingAbout is
  // null again.
  if (askingAbout === null) return null;
  return (
    <AskFirstButton
      alreadyAsked
      ask={TEAMS_READY_WORDS.broadcastIt}
      question={broadcastInsteadQuestion(askingAbout.title)}
      yes={TEAMS_READY_WORDS.broadcastIt}
      no={TODAYS_MEETINGS_WORDS.leaveIt}
      {...stepButton(busy, 'preparing')}
      onYes={actions.carryOn}
      onNo={actions.leaveIt}
    />
  );
}
