/*
 * Warns that this device is at work for another council and offers to stop it. The controller's
 * state picks what is shown: nothing when idle, a question with two ways to stop when part of the
 * recording is unconfirmed, and otherwise one button. A press goes to the controller's actions,
 * and its busy state comes back to mark the button as pending.
 */
import type { ReactElement } from 'react';
import { Button, Notice } from '../../kit/index.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { otherCouncilSentence } from '../words/capture.ts';
import { unconfirmedQuestion, WHILE_RECORDING_ONLY_WORDS } from '../words/afterALoss.ts';
import { STOP_THIS_DEVICE_WORDS } from '../words/stopping.ts';
import { meetingName } from '../../words/names.ts';
import { UnconfirmedStop } from './UnconfirmedStop.tsx';

export type OtherCouncilCaptureProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
};

/** Shown when this device is busy with another council than the one signed in to. */
export function OtherCouncilCapture(props: OtherCouncilCaptureProps): ReactElement | null {
  const { state, actions } = props;
  const { phase, council, meetingTitle, meetingId, unconfirmedSince } = state.capture;
  // Only the idle phase is ruled out here. The councils are not compared, so whoever renders this
  // must have done that.
  if (phase === 'idle') return null;
  // This only changes the words on the plain button, as both kinds of stop call the same action.
  const isRecording = phase === 'resuming' || phase === 'recordingOnly';
  const isPending = state.busy === 'stopping';
  return (
    <div className="stack">
      <Notice gravity="warning" role="alert">
        {otherCouncilSentence(phase, council, meetingName(meetingTitle, meetingId))}
      </Notice>
      {unconfirmedSince > 0 ? (
        <UnconfirmedStop
          ask={WHILE_RECORDING_ONLY_WORDS.stop}
          question={unconfirmedQuestion(unconfirmedSince, Date.now())}
          alreadyAsked={state.stopAsked}
          isPending={isPending}
          onStop={actions.stop}
          onStopLeavingItOut={actions.stopLeavingOutTheUnconfirmed}
          onNotWanted={actions.stopNotWanted}
        />
      ) : (
        <Button variant="danger" isPending={isPending} onPress={actions.stop}>
          {isRecording ? WHILE_RECORDING_ONLY_WORDS.stop : STOP_THIS_DEVICE_WORDS.button}
        </Button>
      )}
    </div>
  );
}
