import type { ReactElement } from 'react';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import {
  connectionLostLine,
  MESSAGE_CONNECTION_DROPPED,
  MESSAGE_GAP_FILLED_AFTERWARDS,
  MESSAGE_LISTENERS_NOT_HEARING,
  MESSAGE_RECONNECTING_BY_ITSELF,
  MESSAGE_STILL_RECORDING,
} from '../words/capture.ts';
import { isRecording, warningsBelowTheHead } from './onAirLines.ts';

export type SaidWhileLostProps = {
  state: BroadcastControllerState;
  /** True on a phone, which shows the most important message at its foot. */
  isNarrow: boolean;
};

/**
 * Messages while the connection is lost. The device reconnects by itself, so the officer has
 * nothing to do.
 */
export function SaidWhileLost({ state, isNarrow }: SaidWhileLostProps): ReactElement {
  const { capture } = state;
  return (
    <>
      {!isNarrow && <ListenersHearNothing />}
      <p>{connectionLostLine(capture.lostAt, capture.attempt)}</p>
      <ul className="bullets small">
        <li>{MESSAGE_CONNECTION_DROPPED}</li>
        {isRecording(capture) && <li>{MESSAGE_STILL_RECORDING}</li>}
        <li>{MESSAGE_RECONNECTING_BY_ITSELF}</li>
      </ul>
      {isRecording(capture) && <p className="small">{MESSAGE_GAP_FILLED_AFTERWARDS}</p>}
      <CaptureWarnings warnings={warningsBelowTheHead(capture)} />
    </>
  );
}

export function ListenersHearNothing(): ReactElement {
  return <p className="listeners-hear-nothing">{MESSAGE_LISTENERS_NOT_HEARING}</p>;
}
