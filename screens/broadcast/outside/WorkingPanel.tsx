import type { ReactElement } from 'react';
import { nativeCapture } from '../../capture/nativeCapture.ts';
import { realTimers } from '../../../tools/timers.ts';
import { AskFirstButton, FormMessage, Notice, useController, useStore } from '../../kit/index.ts';
import { SoundPanel } from '../sound/SoundPanel.tsx';
import { stoppedMeetingHeading, summaryLines } from '../stopping/summaryLines.ts';
import { UnconfirmedStop } from '../stopping/UnconfirmedStop.tsx';
import { WitnessLine } from '../stopping/WitnessLine.tsx';
import { JUDGEMENT_IN_WORDS } from '../words/capture.ts';
import {
  recordingForLine,
  unconfirmedQuestionBeforeSignIn,
  WHILE_RECORDING_ONLY_WORDS,
} from '../words/afterALoss.ts';
import { BROADCASTING_ELSEWHERE_WORDS } from '../words/page.ts';
import {
  MESSAGE_KEEP_THIS_PAGE_OPEN,
  MESSAGE_SENT_ONCE_CHOSEN,
  MESSAGE_STOP_NOT_TOLD_SIGN_IN_TO_END,
  STOP_THIS_DEVICE_WORDS,
  STOP_WORDS,
  toSendAfterTheStopLine,
} from '../words/stopping.ts';
import type { DeviceCaptureWatch } from './deviceCaptureWatch.ts';
import { createStoppingOutside, type StoppingOutside } from './stoppingOutside.ts';
import { whatItDoes } from './whatItDoes.ts';
import './workingPanel.css';

export type WorkingPanelProps = {
  watch: DeviceCaptureWatch;
  /** True if a notification's Stop is to be asked about here, once the session has been checked. */
  asksAtOnce: boolean;
  onStoppedHereOnly: (recording: string | null) => void;
};

/**
 * Shown outside the signed-in pages. It says what this device's capture is doing, and can stop it.
 */
export function WorkingPanel(props: WorkingPanelProps): ReactElement | null {
  const { watch, onStoppedHereOnly } = props;
  const stopping = useController(() =>
    createStoppingOutside({
      watch,
      nativeCapture: nativeCapture(),
      onStoppedHereOnly,
      timers: realTimers,
      now: Date.now,
    }),
  );
  const { phase } = useStore(watch).status;
  if (stopping === null) return null;
  return phase === 'idle' ? (
    <StoppedHere stopping={stopping} />
  ) : (
    <Working {...props} stopping={stopping} />
  );
}

function StoppedHere({ stopping }: { stopping: StoppingOutside }): ReactElement | null {
  const { stopped, listed } = useStore(stopping);
  if (stopped === null) return null;
  return (
    <section className="working">
      <h2>{stoppedMeetingHeading(stopped)}</h2>
      <ul>
        {summaryLines(stopped, listed, false).map((line) => (
          <WitnessLine key={line.says} {...line} />
        ))}
      </ul>
      <p>
        {stopped.meetingId > 0 ? MESSAGE_STOP_NOT_TOLD_SIGN_IN_TO_END : MESSAGE_SENT_ONCE_CHOSEN}
      </p>
    </section>
  );
}

type WorkingProps = WorkingPanelProps & { stopping: StoppingOutside };

function Working(props: WorkingProps): ReactElement | null {
  const { watch, stopping } = props;
  const { status } = useStore(watch);
  const { problem } = useStore(stopping);
  const { phase, onAir, toSendAfterTheStopSeconds } = status;
  if (phase === 'idle') return null;
  if (toSendAfterTheStopSeconds !== undefined) {
    return (
      <section className="working">
        <Notice gravity="warning" role="status">
          {toSendAfterTheStopLine(toSendAfterTheStopSeconds)}{' '}
          {toSendAfterTheStopSeconds > 0 && MESSAGE_KEEP_THIS_PAGE_OPEN}
        </Notice>
      </section>
    );
  }
  const hearsTheRoom = phase === 'live' || phase === 'recordingOnly';
  return (
    <section className={hearsTheRoom ? 'working working--beside-the-sound' : 'working'}>
      <div className="working__stop">
        <Notice gravity="warning" role="status">
          {whatItDoes(status)}
        </Notice>
        {phase === 'recordingOnly' && <p>{recordingForLine(status.recordedSeconds)}</p>}
        <FormMessage message={problem} />
        <Stop {...props} />
        {phase === 'live' && onAir === 'notReaching' && <p>{JUDGEMENT_IN_WORDS.notReaching}</p>}
      </div>
      {hearsTheRoom && <SoundPanel status={status} onChooseInput={watch.chooseInput} />}
    </section>
  );
}

function Stop({ watch, asksAtOnce, stopping }: WorkingProps): ReactElement {
  const { status, stopAsked } = useStore(watch);
  const { isStopping } = useStore(stopping);
  const { phase, unconfirmedSince } = status;
  const stop = () => stopping.stop(false);
  const asked = {
    isPending: isStopping,
    alreadyAsked: asksAtOnce && stopAsked,
  };
  if (phase !== 'recordingOnly' && unconfirmedSince > 0) {
    return (
      <UnconfirmedStop
        key="unconfirmed"
        {...asked}
        ask={STOP_THIS_DEVICE_WORDS.button}
        question={unconfirmedQuestionBeforeSignIn(unconfirmedSince, Date.now())}
        onStop={stop}
        onStopLeavingItOut={() => stopping.stop(true)}
        onNotWanted={watch.forgetStopAsked}
      />
    );
  }
  const isRecordingOnly = phase === 'recordingOnly';
  const { button, question } = STOP_THIS_DEVICE_WORDS;
  return (
    <AskFirstButton
      key={isRecordingOnly ? 'recording' : 'broadcast'}
      {...asked}
      variant="danger"
      ask={isRecordingOnly ? WHILE_RECORDING_ONLY_WORDS.stop : button}
      question={isRecordingOnly ? WHILE_RECORDING_ONLY_WORDS.question : question}
      yes={STOP_WORDS.yes}
      no={isRecordingOnly ? WHILE_RECORDING_ONLY_WORDS.no : BROADCASTING_ELSEWHERE_WORDS.no}
      onYes={stop}
      onNo={watch.forgetStopAsked}
    />
  );
}
