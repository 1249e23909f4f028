/*
 * Shows the switch for the adjournment sound as the capture reports it, not as it was pressed. A
 * press is remembered until the capture agrees, the change is refused or the time runs out.
 */
import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { Switch } from '../../kit/index.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { MESSAGE_TELLING } from '../words/switches.ts';

const TAKEN_WITHIN_MILLISECONDS = 3000;

export type AdjournmentSoundSwitchProps = {
  /** Whether the capture says that the sound is on. */
  isOn: boolean;
  isDisabled: boolean;
  /** Gives the reason if the change was refused. */
  onChange: (on: boolean) => Promise<string | null>;
  onProblem: (problem: string | null) => void;
};

export function AdjournmentSoundSwitch(props: AdjournmentSoundSwitchProps): ReactElement {
  const { isOn, isDisabled, onChange, onProblem } = props;
  // Null when no change is awaited.
  const [wanted, setWanted] = useState<boolean | null>(null);
  // Clears the wish as soon as the capture agrees. If it stayed, a later change of the sound from
  // elsewhere would look like a press that is still waiting.
  if (wanted === isOn) setWanted(null);
  const isWaiting = wanted !== null && wanted !== isOn;

  // An effect event sees the newest `onProblem` without being a dependency, so a new callback does
  // not restart the timer.
  const giveUp = useEffectEvent((problem: string) => {
    setWanted(null);
    onProblem(problem);
  });
  useEffect(() => {
    if (!isWaiting) return undefined;
    const later = () => giveUp(ON_AIR_WORDS.soundNotChanged);
    const timer = setTimeout(later, TAKEN_WITHIN_MILLISECONDS);
    // Runs when the waiting ends or the switch goes, so a change that worked in time reports no
    // problem.
    return () => clearTimeout(timer);
  }, [isWaiting]);

  // The capture may be slow and change the sound after all. The problem is then out of date.
  const forgetTheProblem = useEffectEvent(() => onProblem(null));
  useEffect(() => forgetTheProblem(), [isOn]);

  async function change(on: boolean): Promise<void> {
    onProblem(null);
    setWanted(on);
    const problem = await onChange(on);
    // Null means that the change was taken on, not that it is done. The switch keeps waiting for
    // `isOn`.
    if (problem === null) return;
    setWanted(null);
    onProblem(problem);
  }

  return (
    <Switch
      label={ON_AIR_WORDS.adjournmentSound}
      description={ON_AIR_WORDS.adjournmentSoundExplained}
      isSelected={isOn}
      isDisabled={isDisabled}
      isReadOnly={isWaiting}
      status={isWaiting ? MESSAGE_TELLING : null}
      onChange={(on) => void change(on)}
    />
  );
}
