/*
 * Shows a question with two answers while the state names a meeting to ask about, and nothing
 * otherwise. The answers only call carryOn or leaveIt; the question goes away when the state's
 * askingAbout becomes null again. While a meeting is being prepared, the second answer is
 * disabled, so it cannot cross the first.
 */
import type { ReactElement } from 'react';
import { TODAYS_MEETINGS_WORDS } from '../../broadcast/words/todaysMeetings.ts';
import { Button, Question } from '../../kit/index.ts';
import { broadcastInsteadQuestion, TEAMS_READY_WORDS } from '../teamsWords.ts';
import { stepButton, type TeamsPageProps } from './teamsPage.ts';

/** Asks what to do when another meeting is already prepared at vorbels. */
export function BroadcastInstead({
  state: { askingAbout, busy },
  actions,
}: Pick<TeamsPageProps, 'state' | 'actions'>): ReactElement | null {
  if (askingAbout === null) return null;
  return (
    <Question asks={broadcastInsteadQuestion(askingAbout.title)}>
      <Button variant="primary" {...stepButton(busy, 'preparing')} onPress={actions.carryOn}>
        {TEAMS_READY_WORDS.broadcastIt}
      </Button>
      <Button isDisabled={busy === 'preparing'} onPress={actions.leaveIt}>
        {TODAYS_MEETINGS_WORDS.leaveIt}
      </Button>
    </Question>
  );
}
