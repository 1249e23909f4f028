import type { ReactElement } from 'react';
import { captureForThisDevice } from '../../capture/nativeCapture.ts';
import { reloadThePage } from '../../device/view.ts';
import { Button, FormMessage, Notice } from '../../kit/index.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { aReloadHelps } from './lamps.ts';
import { StreamNotStopped } from './StreamNotStopped.tsx';

export type ToldMeanwhileProps = {
  state: BroadcastControllerState;
  /** Why presses failed, if the broadcast's own state doesn't say so. */
  failures: readonly [sound: string | null, agenda: string | null];
};

/** Messages that come up during a meeting. They are below the panels, or at a phone's foot. */
export function ToldMeanwhile({ state, failures }: ToldMeanwhileProps): ReactElement {
  const [sound, agenda] = failures;
  return (
    <>
      {aReloadHelps(state) && (
        <Button variant="primary" size="live" onPress={reloadToCarryOn}>
          {ON_AIR_WORDS.reload}
        </Button>
      )}
      <StreamNotStopped of={state.publicBroadcast} />
      {state.listenersCannotHear && (
        <Notice gravity="warning" role="alert">
          {ON_AIR_WORDS.listenersCannotHear}
        </Notice>
      )}
      {state.pauseLine && (
        <Notice gravity="warning" role="status">
          {state.pauseLine}
        </Notice>
      )}
      <FormMessage message={state.problem} />
      <FormMessage message={sound} />
      <FormMessage message={agenda} />
    </>
  );
}

/** After a reload, the new page takes up the browser's broadcast again. */
function reloadToCarryOn(): void {
  captureForThisDevice()?.letAReloadThrough?.();
  reloadThePage();
}
