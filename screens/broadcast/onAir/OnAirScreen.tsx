import { type ReactElement, useState } from 'react';
import { ConnectionLostScreen } from './ConnectionLostScreen.tsx';
import { connectionIsLost } from './lamps.ts';
import { LiveForm } from './LiveForm.tsx';
import type { OnAirFormProps } from './OnAirFrame.tsx';
import { PausedForm } from './PausedForm.tsx';
import { useMeetingOnAir } from './useMeetingOnAir.ts';

export type OnAirScreenProps = Omit<OnAirFormProps, 'meeting'> & { onCheckSession: () => void };

/** This device's own broadcast, on air. */
export function OnAirScreen(props: OnAirScreenProps): ReactElement {
  return connectionIsLost(props.state, Date.now()) ? (
    <ConnectionLostScreen {...props} />
  ) : (
    <OnAir {...props} />
  );
}

function OnAir(props: OnAirScreenProps): ReactElement {
  const { council, state, onCheckSession } = props;
  const { paused, onAir } = state.capture;
  const meeting = useMeetingOnAir(council, state, onCheckSession);
  // After a pause, "starting" is the meeting going on.
  const [isResuming, setResuming] = useState(paused);
  if (paused && !isResuming) setResuming(true);
  if (!paused && isResuming && (onAir ?? 'starting') !== 'starting') setResuming(false);
  return paused ? (
    <PausedForm {...props} meeting={meeting} />
  ) : (
    <LiveForm {...props} meeting={meeting} isResuming={isResuming} />
  );
}
