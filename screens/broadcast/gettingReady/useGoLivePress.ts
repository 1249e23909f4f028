import { useEffect } from 'react';
import { isInFront, onLeavingTheFront } from '../../device/onActive.ts';
import { realTimers } from '../../../tools/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import { screenReaderProbe } from '../countdown/screenReaderProbe.ts';
import {
  createGoLivePress,
  type GoLivePressNow,
  type GoLivePressState,
  GO_LIVE_NOT_PRESSED,
} from './goLivePress.ts';

const NOT_PRESSED = createStore(GO_LIVE_NOT_PRESSED);

export function useGoLivePress(
  { readTheSwitchesAgain, readTheSwitchesQuietly }: BroadcastControllerActions,
  { isOffered, isConnected, isAnswering }: GoLivePressNow,
): GoLivePressState & { press: () => void; close: () => void } {
  const controller = useController(() =>
    createGoLivePress({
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
