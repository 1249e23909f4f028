import type { ReactElement } from 'react';
import { Button, Question } from '../../kit/index.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { PREPARED_ELSEWHERE_WORDS, preparedElsewhereQuestion } from '../words/page.ts';

type PreparedElsewhereProps = { meeting: WindowMeeting; carryOn(): void; leaveIt(): void };

/**
 * Shown when vorbels has a meeting prepared, perhaps by another device that is about to broadcast
 * it.
 */
export function PreparedElsewhere({
  meeting,
  carryOn,
  leaveIt,
}: PreparedElsewhereProps): ReactElement {
  return (
    <Question asks={preparedElsewhereQuestion(meeting.title)}>
      <Button variant="primary" onPress={carryOn}>
        {PREPARED_ELSEWHERE_WORDS.carryOnHere}
      </Button>
      <Button onPress={leaveIt}>{PREPARED_ELSEWHERE_WORDS.leaveIt}</Button>
    </Question>
  );
}
