import { type ReactElement, useEffect, useRef, useState } from 'react';
import { realTimers } from '../../../tools/timers.ts';
import { Button } from '../../kit/index.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { createHolding } from './holding.ts';

export type HoldToMuteProps = {
  /** `onHold` and `onLetGo` must not change while the button is shown. */
  onHold: () => void;
  onLetGo: () => void;
  isMuted: boolean;
  isDisabled: boolean;
};

/**
 * Mutes the room while the button is held. It stays muted if the finger slides off or the button
 * moves away from under it, and is heard again as soon as the officer lets go or leaves the page.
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
