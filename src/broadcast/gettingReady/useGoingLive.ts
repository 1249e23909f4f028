import { useEffect } from 'react';
import { isInFront, onLeavingTheFront } from '../../device/onActive.ts';
import { realTimers } from '../../../protocol/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import { screenReaderProbe } from '../countdown/screenReaderProbe.ts';
import {
  createGoingLive,
  type GoingLiveNow,
  type GoingLiveState,
  NOT_GOING_LIVE,
} from './goingLive.ts';

const NOT_PRESSED = createStore(NOT_GOING_LIVE);

export function useGoingLive(
  { readTheSwitchesAgain, readTheSwitchesQuietly }: BroadcastControllerActions,
  { isOffered, isConnected, isAnswering }: GoingLiveNow,
): GoingLiveState & { press: () => void; close: () => void } {
  const controller = useController(() =>
    createGoingLive({
      screenReaderProbe,
      isInFront,
      onLeavingTheFront,
      readTheSwitchesAgain,
      readTheSwitchesQuietly,
      timers: realTimers,
    }),
  );
  useEffect(() => {
    controller?.follow({ isOffered, isConnected, isAnswering });
  }, [controller, isOffered, isConnected, isAnswering]);
  return {
    ...useStore(controller ?? NOT_PRESSED),
    press: () => controller?.press(),
    close: () => controller?.close(),
  };
}
