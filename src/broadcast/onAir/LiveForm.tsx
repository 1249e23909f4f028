import { type ReactElement, useState } from 'react';
import { Button, FormMessage, Notice, Status } from '../../kit/index.ts';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import { nowLine } from '../words/agenda.ts';
import { backOnAirLine, recordingAgainSentence, sleptAndBackLine } from '../words/capture.ts';
import { forDuration } from '../words/carryingOn.ts';
import { ON_AIR_WORDS, startedAgoLine } from '../words/onAir.ts';
import { LABEL_PAUSE } from '../words/pausing.ts';
import { AdjournmentSoundSwitch } from './AdjournmentSoundSwitch.tsx';
import { HoldToMute } from './HoldToMute.tsx';
import { aReloadHelps, liveLamp } from './lamps.ts';
import { OnAirFigures } from './OnAirFigures.tsx';
import { type OnAirFormProps, OnAirFrame } from './OnAirFrame.tsx';
import { needsALook, pauseLineOf, warningsBelowTheHead } from './onAirLines.ts';
import { PublicBroadcastSwitch } from './PublicBroadcastSwitch.tsx';
import { reloadToCarryOn } from './reloadToCarryOn.ts';

export type LiveFormProps = OnAirFormProps & { isResuming: boolean };

export function LiveForm(props: LiveFormProps): ReactElement {
  const { state, actions, meeting, isResuming, stop, startAgain, isStopQuestionOpen } = props;
  const { capture, captureNotAnswering, busy, problem } = state;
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
  const pauseLine = pauseLineOf(state);
  const lines = (
    <>
      {aReloadHelps(state) && (
        <Button variant="primary" size="live" onPress={reloadToCarryOn}>
          {ON_AIR_WORDS.reload}
        </Button>
      )}
      <div className="band__lines">
        <AgeLine state={state} />
        {!isNarrow && <WhenLines state={state} />}
      </div>
    </>
  );
  const afterwards = (
    <>
      {capture.stoppedAt > 0 && capture.beganAgainAt > 0 && (
        <p>{recordingAgainSentence(capture.stoppedAt, capture.beganAgainAt)}</p>
      )}
      {state.listenersCannotHear && (
        <Notice gravity="warning" role="alert">
          {ON_AIR_WORDS.listenersCannotHear}
        </Notice>
      )}
    </>
  );
  const frame = {
    ...props,
    lamp: liveLamp(state, isResuming),
    lines,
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
            {startAgain}
            <FormMessage message={soundProblem} />
            {pauseLine && <Status>{pauseLine}</Status>}
            {warnings}
            {publicBroadcast}
            <WhenLines state={state} />
            {afterwards}
            <OnAirFigures state={state} meeting={meeting} />
            {now && <p>{nowLine(now.number ?? '', now.title)}</p>}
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
          {startAgain}
          {adjournmentSound}
          {publicBroadcast}
        </>
      }
      controls={
        <>
          <FormMessage message={soundProblem} />
          {pauseLine && <Status>{pauseLine}</Status>}
          <FormMessage message={problem} />
          {warnings}
          {afterwards}
        </>
      }
    />
  );
}

/** How long it has not been as it should. */
function AgeLine({ state }: Pick<OnAirFormProps, 'state'>): ReactElement | null {
  const { onAir, muted, forSeconds } = state.capture;
  const isAsItShould = onAir === null || onAir === 'starting' || onAir === 'onAir';
  if (state.captureNotAnswering || muted || isAsItShould) return null;
  return <p>{forDuration(forSeconds)}</p>;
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
