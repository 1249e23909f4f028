import { type ReactElement, type ReactNode, useState } from 'react';
import { useNarrowScreen, useStore } from '../../kit/index.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { screenReaderProbe } from '../countdown/screenReaderProbe.ts';
import type { SignedInBroadcast } from '../signedInBroadcast.ts';
import { StopButton } from './StopButton.tsx';
import { StopControl } from './StopControl.tsx';
import { StopCountdown } from './StopCountdown.tsx';
import { useStopCountdown } from './useStopCountdown.ts';

export type Stopping = {
  /** The stop button or question, to be placed by the broadcast's screen. */
  control: ReactElement;
  /** The countdown, which covers the whole page. */
  countdown: ReactNode;
  /** True while the officer is asked whether to stop. */
  isQuestionOpen: boolean;
};

/** Stops what is on air, from this device or from another system. */
export function useStopping(broadcast: SignedInBroadcast, council: string): Stopping {
  const { thisDevice, anotherSystem } = broadcast;
  const state = useStore(thisDevice);
  const elsewhere = useStore(anotherSystem);
  const { phase, unconfirmedSince } = state.capture;
  const [isQuestionOpen, setQuestionOpen] = useState(false);
  const isAskedStill = useAskedStill(state, isQuestionOpen);

  const isOurs = phase !== 'idle' && state.capture.council === council;
  const isAsked = state.stopAsked || isAskedStill.is;
  const mayCountDownHere =
    isOurs && (phase === 'live' || phase === 'resuming') && !isAsked && unconfirmedSince === 0;
  const isElsewhere = phase === 'idle' && elsewhere.phase === 'live';
  const mayCountDown = mayCountDownHere || (isElsewhere && elsewhere.busy !== 'stopping');
  const { now, begin, close } = useStopCountdown(mayCountDown, screenReaderProbe);

  const isOpening = now.is === 'opening';
  return {
    control: isElsewhere ? (
      <StopButton isPending={elsewhere.busy === 'stopping' || isOpening} onPress={begin} />
    ) : (
      <StopControl
        state={state}
        actions={thisDevice.actions}
        isAsked={isAsked}
        isOpening={isOpening}
        onQuestionOpen={setQuestionOpen}
        onCountDown={begin}
        onNotWanted={() => {
          isAskedStill.forget();
          thisDevice.actions.stopNotWanted();
        }}
      />
    ),
    countdown: now.is === 'open' && (
      <StopCountdown
        counts={now.counts}
        onCarryOn={close}
        onStop={() => {
          close();
          if (isElsewhere) anotherSystem.actions.stop();
          else thisDevice.actions.stop();
        }}
      />
    ),
    isQuestionOpen: isQuestionOpen || now.is !== 'closed',
  };
}

/**
 * Keeps the question open on the next screen of the same meeting, for example when the connection
 * is back or the page was enlarged.
 */
function useAskedStill(
  state: BroadcastControllerState,
  isQuestionOpen: boolean,
): { is: boolean; forget(): void } {
  const { phase } = state.capture;
  const screen = [phase, useNarrowScreen()].join();
  const [is, setIs] = useState(false);
  const [lastScreen, setLastScreen] = useState(screen);
  if (screen !== lastScreen) {
    setLastScreen(screen);
    setIs(phase === 'live' && isQuestionOpen);
  }
  return { is, forget: () => setIs(false) };
}
