import type { ReactElement } from 'react';
import { Button } from '../../kit/index.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { LABEL_PAUSE, LABEL_RESUME } from '../words/pausing.ts';

export type PauseButtonProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
};

export function PauseButton({ state, actions }: PauseButtonProps): ReactElement {
  const { capture, captureNotAnswering, busy, resumeOffered } = state;
  if (capture.paused) {
    const isAnotherStepRunning = busy !== null && busy !== 'pausing' && busy !== 'endingThePause';
    return (
      <Button
        // The key makes this a new button, so that a press which began on Pause can't end on
        // Resume.
        key="resume"
        variant="primary"
        size="live"
        isPending={busy === 'endingThePause'}
        isDisabled={!resumeOffered || captureNotAnswering || isAnotherStepRunning}
        onPress={actions.endThePause}
      >
        {LABEL_RESUME}
      </Button>
    );
  }
  return (
    <Button
      key="pause"
      size="live"
      isPending={busy === 'pausing'}
      isDisabled={captureNotAnswering || (busy !== null && busy !== 'pausing')}
      onPress={actions.pause}
    >
      {LABEL_PAUSE}
    </Button>
  );
}
