import { type ReactElement, useState } from 'react';
import { Button, Status } from '../../kit/index.ts';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import { nowLine } from '../words/agenda.ts';
import { backOnAirLine, recordingAgainSentence, sleptAndBackLine } from '../words/capture.ts';
import { startedAgoLine } from '../words/onAir.ts';
import { LABEL_PAUSE } from '../words/pausing.ts';
import { AdjournmentSoundSwitch } from './AdjournmentSoundSwitch.tsx';
import { HoldToMute } from './HoldToMute.tsx';
import { liveLamp } from './lamps.ts';
import { OnAirFigures } from './OnAirFigures.tsx';
import { type OnAirFormProps, OnAirFrame } from './OnAirFrame.tsx';
import { needsALook, notHeardForLine, pauseUnderWay, warningsBelowTheHead } from './onAirLines.ts';
import { PublicBroadcastSwitch } from './PublicBroadcastSwitch.tsx';

export type LiveFormProps = OnAirFormProps & { isResuming: boolean };

export function LiveForm(props: LiveFormProps): ReactElement {
  const { state, actions, meeting, isResuming, stop, startAgain, isStopQuestionOpen } = props;
  const { capture, captureNotAnswering, busy } = state;
  const { isNarrow, agenda } = meeting;
  const [soundProblem, setSoundProblem] = useState<string | null>(null);

  const mute = (
    <HoldToMute
      onHold={actions.holdMute}
      onLetGo={actions.letGoOfMute}
      isMuted={capture.muted}
      isDisabled={captureNotAnswering || isStopQuestionOpen}
    />
  );
  const adjournmentSound = (
    <AdjournmentSoundSwitch
      isOn={capture.adjournmentSound}
      isDisabled={captureNotAnswering}
      onChange={actions.setAdjournmentSound}
      onProblem={setSoundProblem}
    />
  );
  const pause = (
    <Button
      size="live"
      isPending={busy === 'pausing'}
      isDisabled={captureNotAnswering || (busy !== null && busy !== 'pausing')}
      onPress={actions.pause}
    >
      {LABEL_PAUSE}
    </Button>
  );
  const publicBroadcast = <PublicBroadcastSwitch {...props} />;
  const warnings = <CaptureWarnings warnings={warningsBelowTheHead(capture)} />;
  const step = pauseUnderWay(state);
  const pausing = step && <Status>{step}</Status>;
  const recordingAgain = capture.stoppedAt > 0 && capture.beganAgainAt > 0 && (
    <p>{recordingAgainSentence(capture.stoppedAt, capture.beganAgainAt)}</p>
  );
  const frame = {
    ...props,
    lamp: liveLamp(state, isResuming),
    lines: <div className="band__lines">{!isNarrow && <WhenLines state={state} />}</div>,
    problem: soundProblem,
    needsALook: needsALook(state, soundProblem),
  };

  if (isNarrow) {
    const now = agenda.itemUnderWay;
    return (
      <OnAirFrame
        {...frame}
        controlsTop={null}
        controls={
          <>
            {mute}
            {adjournmentSound}
            {pause}
            {publicBroadcast}
            <OnAirFigures state={state} meeting={meeting} />
            {now && <p>{nowLine(now.number ?? '', now.title)}</p>}
            <WhenLines state={state} />
            <AgeLine state={state} />
            {pausing}
            {warnings}
            {recordingAgain}
          </>
        }
      />
    );
  }
  return (
    <OnAirFrame
      {...frame}
      figures={<OnAirFigures state={state} meeting={meeting} />}
      controlsTop={
        <>
          <div className="controls">
            {mute}
            {pause}
            {stop}
          </div>
          {adjournmentSound}
          {publicBroadcast}
          {startAgain}
        </>
      }
      controls={
        <>
          {pausing}
          <AgeLine state={state} />
          {warnings}
          {recordingAgain}
        </>
      }
    />
  );
}

function AgeLine({ state }: Pick<OnAirFormProps, 'state'>): ReactElement | null {
  const age = notHeardForLine(state);
  return age === null ? null : <p>{age}</p>;
}

function WhenLines({ state }: Pick<OnAirFormProps, 'state'>): ReactElement {
  const { liveForSeconds, backOnAirAt, sleptAt, lostForSeconds } = state.capture;
  return (
    <>
      <p className="band__line">{startedAgoLine(liveForSeconds)}</p>
      {backOnAirAt > 0 && (
        <p className="band__line">
          {sleptAt
            ? sleptAndBackLine(sleptAt, backOnAirAt, lostForSeconds)
            : backOnAirLine(backOnAirAt, lostForSeconds)}
        </p>
      )}
    </>
  );
}
