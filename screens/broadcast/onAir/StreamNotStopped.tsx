import type { ReactElement } from 'react';
import { FormMessage } from '../../kit/index.ts';
import type { PublicBroadcast } from '../controller/controllerState.ts';
import { MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED } from '../words/switches.ts';

/** Warns an officer who switched public broadcast off that the meeting may be heard all the same. */
export function StreamNotStopped({ of }: { of: PublicBroadcast }): ReactElement {
  return (
    <FormMessage message={of.streamNotStopped ? MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED : null} />
  );
}
