import type { ReactElement, ReactNode } from 'react';
import { clockDuration } from '../../words/times.ts';
import type { BroadcastControllerActions } from '../controller/broadcastController.ts';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { LABEL_PAUSED_FOR } from '../words/pausing.ts';
import { AdjournmentSoundSwitch } from './AdjournmentSoundSwitch.tsx';
import { HoldToMute } from './HoldToMute.tsx';
import type { Standing } from './lamps.ts';
import { PauseButton } from './PauseButton.tsx';
import { PublicBroadcastSwitch } from './PublicBroadcastSwitch.tsx';
import type { MeetingOnAir } from './useMeetingOnAir.ts';
import './controls.css';

export type MeetingControlsProps = {
  state: BroadcastControllerState;
  actions: BroadcastControllerActions;
  standing: Standing;
  meeting: MeetingOnAir;
  /**
   * The stop button. It is one of the controls where there are panels. A phone has it at the foot
   * of the page.
   */
  stop: ReactNode;
  isStopQuestionOpen: boolean;
  onSoundProblem: (problem: string | null) => void;
};

/**
 * The buttons for a meeting on air. Each keeps its place from going live to the stop, even while it
 * has nothing to do, so that a press never lands on another one.
 */
export function MeetingControls(props: MeetingControlsProps): ReactElement {
  const { state, actions, standing, meeting, stop, isStopQuestionOpen } = props;
  const { capture, captureNotAnswering } = state;
  const mute =
    standing === 'paused' ? (
      <div className="paused-for">
        <p>
          {LABEL_PAUSED_FOR} <b>{clockDuration(capture.pausedForSeconds)}</b>
        </p>
      </div>
    ) : (
      <HoldToMute
        onHold={actions.holdMute}
        onLetGo={actions.letGoOfMute}
        isMuted={capture.muted}
        isDisabled={captureNotAnswering || isStopQuestionOpen}
      />
    );
  const pause = <PauseButton state={state} actions={actions} />;
  const adjournmentSound = (
    <AdjournmentSoundSwitch
      isOn={capture.adjournmentSound}
      isDisabled={captureNotAnswering || capture.paused}
      onChange={actions.setAdjournmentSound}
      onProblem={props.onSoundProblem}
    />
  );
  const publicBroadcast = <PublicBroadcastSwitch {...props} />;
  if (meeting.isNarrow) {
    return (
      <>
        {mute}
        {adjournmentSound}
        {pause}
        {publicBroadcast}
      </>
    );
  }
  return (
    <>
      <div className="controls">
        {mute}
        {pause}
        {stop}
      </div>
      {/* During a loss this is left out, so that everything about the loss is in view. */}
      {standing !== 'lost' && (
        <>
          {adjournmentSound}
          {publicBroadcast}
        </>
      )}
    </>
  );
}
