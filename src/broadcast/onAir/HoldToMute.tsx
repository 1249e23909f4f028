import { type ReactElement, useEffect, useState } from 'react';
import { pageTimers } from '../../device/timers.ts';
import { Button } from '../../kit/index.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { createHolding } from './holding.ts';

export type HoldToMuteProps = {
  /** These two stay the same for as long as the button is there. */
  onHold: () => void;
  onLetGo: () => void;
  isMuted: boolean;
  isDisabled: boolean;
};

/** The room is heard again as soon as the officer could no longer see that it isn't. */
export function HoldToMute(props: HoldToMuteProps): ReactElement {
  const { onHold, onLetGo, isMuted, isDisabled } = props;
  const [{ press, letGo }] = useState(() => createHolding(pageTimers, onHold, onLetGo));
  useEffect(() => {
    if (isDisabled) letGo();
  }, [isDisabled, letGo]);
  useEffect(() => {
    const whenHidden = () => document.visibilityState === 'hidden' && letGo();
    document.addEventListener('visibilitychange', whenHidden);
    window.addEventListener('blur', letGo);
    return () => {
      document.removeEventListener('visibilitychange', whenHidden);
      window.removeEventListener('blur', letGo);
      letGo();
    };
  }, [letGo]);
  return (
    <Button
      size="live"
      data-hold=""
      aria-pressed={isMuted}
      isDisabled={isDisabled}
      onPressStart={press}
      onPressEnd={letGo}
      onBlur={letGo}
    >
      {ON_AIR_WORDS.holdToMute}
    </Button>
  );
}
