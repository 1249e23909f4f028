import type { ReactElement } from 'react';
import { Status } from '../../kit/index.ts';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import {
  MESSAGE_PAUSE_KEPT_AS_SILENCE,
  MESSAGE_ROOM_BUSY_AGAIN,
  PAUSE_EXPLAINED,
} from '../words/pausing.ts';
import { pauseUnderWay, playerTellsOfThePause, warningsBelowTheHead } from './onAirLines.ts';

export function SaidWhilePaused({ state }: { state: BroadcastControllerState }): ReactElement {
  const step = pauseUnderWay(state);
  return (
    <>
      {step && <Status>{step}</Status>}
      {playerTellsOfThePause(state) && <p className="small">{PAUSE_EXPLAINED}</p>}
      <p className="small">{MESSAGE_ROOM_BUSY_AGAIN}</p>
      <p className="small">{MESSAGE_PAUSE_KEPT_AS_SILENCE}</p>
      <CaptureWarnings warnings={warningsBelowTheHead(state.capture)} />
    </>
  );
}
