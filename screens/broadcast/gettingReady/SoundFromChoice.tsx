import { type ReactElement, useId } from 'react';
import { Button } from '../../kit/index.ts';
import type { SoundFrom } from '../anotherSystem/anotherSystemBroadcast.ts';
import {
  LABEL_ANOTHER_SYSTEM,
  LABEL_SOUND_FROM,
  LABEL_THIS_DEVICE,
  SOUND_FROM_EXPLAINED,
} from '../words/anotherSystem.ts';

const CHOICES: readonly (readonly [SoundFrom, string])[] = [
  ['thisDevice', LABEL_THIS_DEVICE],
  ['anotherSystem', LABEL_ANOTHER_SYSTEM],
];

export type SoundFromChoiceProps = {
  chosen: SoundFrom;
  isDisabled: boolean;
  onChoose: (soundFrom: SoundFrom) => void;
};

export function SoundFromChoice(props: SoundFromChoiceProps): ReactElement {
  const { chosen, isDisabled, onChoose } = props;
  const heading = useId();
  const line = useId();
  return (
    <div className="field" role="group" aria-labelledby={heading} aria-describedby={line}>
      <h4 id={heading}>{LABEL_SOUND_FROM}</h4>
      <p id={line} className="field__line">
        {SOUND_FROM_EXPLAINED}
      </p>
      <div className="pair">
        {CHOICES.map(([from, label]) => (
          <Button
            key={from}
            {...(from === chosen && { variant: 'primary' })}
            aria-pressed={from === chosen}
            isDisabled={isDisabled}
            onPress={() => {
              if (from !== chosen) onChoose(from);
            }}
          >
            {label}
          </Button>
        ))}
      </div>
    </div>
  );
}
