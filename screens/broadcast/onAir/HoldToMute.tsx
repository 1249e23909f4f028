import { type ReactElement, useEffect, useRef, useState } from 'react';
import { realTimers } from '../../../tools/timers.ts';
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

/**
 * The room is heard again as soon as the officer lets go, or could no longer see that it isn't. Until
 * then it stays muted, though a finger slides off the button or a notice moves it from under the hand.
 */
export function HoldToMute(props: HoldToMuteProps): ReactElement {
  const { onHold, onLetGo, isMuted, isDisabled } = props;
  const [{ press, letGo }] = useState(() => createHolding(realTimers, onHold, onLetGo));
  const heldBy = useRef<number | null>(null);
  useEffect(() => {
    if (isDisabled) letGo();
  }, [isDisabled, letGo]);
  useEffect(() => {
    const whenHidden = () => document.visibilityState === 'hidden' && letGo();
    const whenLifted = ({ pointerId }: PointerEvent) => pointerId === heldBy.current && letGo();
    document.addEventListener('visibilitychange', whenHidden);
    window.addEventListener('blur', letGo);
    window.addEventListener('pointerup', whenLifted, true);
    window.addEventListener('pointercancel', whenLifted, true);
    return () => {
      document.removeEventListener('visibilitychange', whenHidden);
      window.removeEventListener('blur', letGo);
      window.removeEventListener('pointerup', whenLifted, true);
      window.removeEventListener('pointercancel', whenLifted, true);
      letGo();
    };
  }, [letGo]);
  return (
    <Button
      size="live"
      data-hold=""
      aria-pressed={isMuted}
      isDisabled={isDisabled}
      onPointerDownCapture={({ pointerId }) => void (heldBy.current = pointerId)}
      onPressStart={press}
      onPressEnd={({ pointerType }) => {
        if (pointerType === 'keyboard' || pointerType === 'virtual') letGo();
      }}
      onBlur={letGo}
    >
      {ON_AIR_WORDS.holdToMute}
    </Button>
  );
}
