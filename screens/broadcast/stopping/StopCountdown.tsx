/*
 * Fills the countdown dialog with the words for a stop and hands its answers to the caller, which
 * must close it.
 */
import type { ReactElement } from 'react';
import { CountdownDialog } from '../countdown/CountdownDialog.tsx';
import { STOP_COUNTDOWN_WORDS as WORDS, STOP_WORDS, stoppingInWords } from '../words/stopping.ts';

export type StopCountdownProps = {
  /** False while a screen reader is on, as it could not read the dialog in time. */
  counts: boolean;
  onCarryOn: () => void;
  onStop: () => void;
};

export function StopCountdown({ counts, onCarryOn, onStop }: StopCountdownProps): ReactElement {
  // The line about the listeners has to agree with the dialog: without a count, there is no end of
  // the count to name.
  const whatTheyHear = counts ? WORDS.hearUntilTheCountEnds : WORDS.hearUntilYouStop;
  return (
    <CountdownDialog
      heading={STOP_WORDS.question}
      facts={[[WORDS.listeners, whatTheyHear]]}
      before={WORDS.stoppingIn}
      spoken={stoppingInWords}
      now={STOP_WORDS.yes}
      cancel={STOP_WORDS.no}
      counts={counts}
      onCancel={onCarryOn}
      onNow={onStop}
    />
  );
}
