import type { ReactElement } from 'react';
import { Status } from '../../kit/index.ts';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { nowLine } from '../words/agenda.ts';
import { backOnAirLine, recordingAgainSentence, sleptAndBackLine } from '../words/capture.ts';
import { startedAgoLine } from '../words/onAir.ts';
import { OnAirFigures } from './OnAirFigures.tsx';
import { notHeardForLine, pauseUnderWay, warningsBelowTheHead } from './onAirLines.ts';
import type { MeetingOnAir } from './useMeetingOnAir.ts';

type OfTheBroadcast = { state: BroadcastControllerState };

/** Messages below the controls. On a phone they include those that are otherwise in the head. */
export function SaidWhileLive({
  state,
  meeting,
}: OfTheBroadcast & { meeting: MeetingOnAir }): ReactElement {
  const { stoppedAt, beganAgainAt } = state.capture;
  const step = pauseUnderWay(state);
  const age = notHeardForLine(state);
  return (
    <>
      {meeting.isNarrow && <HeadOfAPhone state={state} meeting={meeting} />}
      {step && <Status>{step}</Status>}
      {age && <p>{age}</p>}
      <CaptureWarnings warnings={warningsBelowTheHead(state.capture)} />
      {stoppedAt > 0 && beganAgainAt > 0 && (
        <p>{recordingAgainSentence(stoppedAt, beganAgainAt)}</p>
      )}
    </>
  );
}

function HeadOfAPhone({
  state,
  meeting,
}: OfTheBroadcast & { meeting: MeetingOnAir }): ReactElement {
  const now = meeting.agenda.itemUnderWay;
  return (
    <>
      <OnAirFigures state={state} standing="live" meeting={meeting} />
      {now && <p>{nowLine(now.number ?? '', now.title)}</p>}
      <WhenLines state={state} />
    </>
  );
}

export function WhenLines({ state }: OfTheBroadcast): ReactElement {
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
