import type { ReactElement } from 'react';
import { Button, Status } from '../../kit/index.ts';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import {
  LABEL_RESUME,
  LABEL_SOUND_WHILE_PAUSED,
  MESSAGE_PAUSE_KEPT_AS_SILENCE,
  MESSAGE_ROOM_BUSY_AGAIN,
  PAUSE_EXPLAINED,
  pausedForLine,
} from '../words/pausing.ts';
import { pausedLamp } from './lamps.ts';
import { type OnAirFormProps, OnAirFrame } from './OnAirFrame.tsx';
import { needsALook, pauseUnderWay, warningsBelowTheHead } from './onAirLines.ts';
import { PublicBroadcastSwitch } from './PublicBroadcastSwitch.tsx';

export function PausedForm(props: OnAirFormProps): ReactElement {
  const { state, actions, meeting, stop, startAgain } = props;
  const { capture, captureNotAnswering, busy, resumeOffered } = state;
  const isAnotherStepRunning = busy !== null && busy !== 'pausing' && busy !== 'endingThePause';

  const resume = (
    <Button
      variant="primary"
      size="live"
      isPending={busy === 'endingThePause'}
      isDisabled={!resumeOffered || captureNotAnswering || isAnotherStepRunning}
      onPress={actions.endThePause}
    >
      {LABEL_RESUME}
    </Button>
  );
  const paused = (
    <div className="paused">
      <p className="small">{PAUSE_EXPLAINED}</p>
      <p className="paused-for">{pausedForLine(capture.pausedForSeconds)}</p>
      <p className="small">{MESSAGE_ROOM_BUSY_AGAIN}</p>
    </div>
  );
  const step = pauseUnderWay(state);
  const pausing = step && <Status>{step}</Status>;
  const publicBroadcast = <PublicBroadcastSwitch {...props} />;
  const afterwards = (
    <>
      <p className="small">{MESSAGE_PAUSE_KEPT_AS_SILENCE}</p>
      <CaptureWarnings warnings={warningsBelowTheHead(capture)} />
    </>
  );
  const frame = {
    ...props,
    lamp: pausedLamp(state),
    lines: <div className="band__lines" />,
    soundHeading: LABEL_SOUND_WHILE_PAUSED,
    needsALook: needsALook(state, null),
  };

  if (meeting.isNarrow) {
    return (
      <OnAirFrame
        {...frame}
        controlsTop={null}
        controls={
          <>
            {paused}
            {resume}
            {publicBroadcast}
            {pausing}
            {afterwards}
          </>
        }
      />
    );
  }
  return (
    <OnAirFrame
      {...frame}
      controlsTop={
        <>
          <div className="controls">
            {resume}
            {stop}
          </div>
          {publicBroadcast}
          {startAgain}
        </>
      }
      controls={
        <>
          {paused}
          {pausing}
          {afterwards}
        </>
      }
    />
  );
}
