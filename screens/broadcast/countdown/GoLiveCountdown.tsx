/*
 * Turns the state of a prepared meeting into the rows and words of CountdownDialog, which does the
 * counting and calls onGoLive at the end or when the officer doesn't wait. Nothing is kept here,
 * so each render shows the settings as they are then.
 */
import type { ReactElement } from 'react';
import {
  goLiveHeading,
  LABEL_CANCEL_GOING_LIVE,
  LABEL_GO_LIVE_NOW,
  LABEL_LIVE_OUTPUTS,
  LABEL_STARTING_IN,
  LIVE_OUTPUT_NAME,
  MESSAGE_PUBLIC_NOT_KNOWN,
  MESSAGE_PUBLIC_OFF_SHORT,
  MESSAGE_PUBLIC_ON_SHORT,
  startingInWords,
} from '../words/countdown.ts';
import { LABEL_PUBLIC_BROADCAST, LABEL_TRANSCRIPTION } from '../words/switches.ts';
import { CountdownDialog } from './CountdownDialog.tsx';

export type GoLiveCountdownProps = {
  meeting: string;
  /** Null while the setting isn't known. */
  publicBroadcast: boolean | null;
  transcription: boolean | null;
  /**
   * False leaves the transcription fact null, whatever transcription holds.
   */
  showsTranscription: boolean;
  counts: boolean;
  onCancel: () => void;
  onGoLive: () => void;
};

export function GoLiveCountdown(props: GoLiveCountdownProps): ReactElement {
  const { meeting, publicBroadcast, transcription, counts, onCancel, onGoLive } = props;
  const heard = said(publicBroadcast, MESSAGE_PUBLIC_ON_SHORT, MESSAGE_PUBLIC_OFF_SHORT);
  return (
    <CountdownDialog
      heading={goLiveHeading(meeting)}
      facts={[
        [LABEL_PUBLIC_BROADCAST, heard],
        [LABEL_LIVE_OUTPUTS, LIVE_OUTPUT_NAME],
        [LABEL_TRANSCRIPTION, props.showsTranscription ? said(transcription, 'On', 'Off') : null],
      ]}
      before={LABEL_STARTING_IN}
      spoken={startingInWords}
      now={LABEL_GO_LIVE_NOW}
      cancel={LABEL_CANCEL_GOING_LIVE}
      counts={counts}
      onCancel={onCancel}
      onNow={onGoLive}
    />
  );
}

/**
 * Null is tested first, as a plain truth test would report an unknown setting as off. Null gives
 * MESSAGE_PUBLIC_NOT_KNOWN for both settings, true gives `on` and false gives `off`.
 */
function said(isOn: boolean | null, on: string, off: string): string {
  if (isOn === null) return MESSAGE_PUBLIC_NOT_KNOWN;
  return isOn ? on : off;
}
