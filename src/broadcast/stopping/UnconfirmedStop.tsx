import type { ReactElement } from 'react';
import { AskFirstButton, type AskFirstButtonProps } from '../../kit/index.ts';
import { STOP_THIS_DEVICE_WORDS } from '../words/stopping.ts';

export type UnconfirmedStopProps = Pick<
  AskFirstButtonProps,
  'ask' | 'question' | 'isPending' | 'alreadyAsked' | 'onAskingChange'
> & {
  onStop: () => void;
  onStopLeavingItOut: () => void;
  onNotWanted: () => void;
};

/** Only the officer knows whether the meeting still went on when the device began to record again. */
export function UnconfirmedStop(props: UnconfirmedStopProps): ReactElement {
  const { onStop, onStopLeavingItOut, onNotWanted, ...button } = props;
  return (
    <AskFirstButton
      {...button}
      variant="danger"
      yes={STOP_THIS_DEVICE_WORDS.stopAndKeepTheRecording}
      otherYes={STOP_THIS_DEVICE_WORDS.stopAndLeaveItOut}
      no={STOP_THIS_DEVICE_WORDS.no}
      onYes={onStop}
      onOtherYes={onStopLeavingItOut}
      onNo={onNotWanted}
    />
  );
}
