import { type ReactElement, type ReactNode, useEffect, useEffectEvent } from 'react';
import { Button, useNarrowScreen, useStore } from '../../kit/index.ts';
import type { SoundFrom } from '../anotherSystem/anotherSystemBroadcast.ts';
import { CaptureWarnings } from '../checks/CaptureWarnings.tsx';
import { ChecksList } from '../checks/ChecksList.tsx';
import { TrialBroadcastRow } from '../checks/TrialBroadcastRow.tsx';
import { ConsolePart } from '../console/ConsolePart.tsx';
import { GoLiveCountdown } from '../countdown/GoLiveCountdown.tsx';
import type { SignedInBroadcast } from '../signedInBroadcast.ts';
import { SoundPanel } from '../sound/SoundPanel.tsx';
import { trialBroadcastRowDisplay } from '../trial/trialBroadcastDisplay.ts';
import { LABEL_PREPARE_AGAIN } from '../words/anotherSystem.ts';
import { GETTING_READY_WORDS } from '../words/gettingReady.ts';
import { useYouTubeLive } from '../youTube/useYouTubeLive.ts';
import { AnotherSystemSound } from './AnotherSystemSound.tsx';
import { BeforeGoingLiveLayout } from './BeforeGoingLiveLayout.tsx';
import { checksOfAnotherSystem, checksOfThisDevice, gettingReady } from './gettingReady.ts';
import { GoLiveButtons } from './GoLiveButtons.tsx';
import { MeetingSettings } from './MeetingSettings.tsx';
import { switchKey } from './MeetingSwitch.tsx';
import { SoundFromChoice } from './SoundFromChoice.tsx';
import { useGoLivePress } from './useGoLivePress.ts';

export type BeforeGoingLiveProps = {
  broadcast: SignedInBroadcast;
  /** Which of the broadcasts is prepared. */
  soundFrom: SoundFrom;
  /** Null while it is not known. */
  transcriptionOffered: boolean | null;
  /** Changes with whatever stands above this and can move it. */
  aboveIt: string;
  /** The question whether to start the capture afresh, while it doesn't answer. */
  startAgain: ReactNode;
  onChooseSoundFrom: (soundFrom: SoundFrom) => void;
  onFocusTheArea: () => void;
  onCheckSession: () => void;
};

/** A meeting is prepared, and nobody hears it yet: everything is looked over, and then it goes live. */
export function BeforeGoingLive(props: BeforeGoingLiveProps): ReactElement {
  const { broadcast, soundFrom, transcriptionOffered, startAgain } = props;
  const { thisDevice, anotherSystem, test } = broadcast;
  const state = useStore(thisDevice);
  const elsewhereNow = useStore(anotherSystem);
  const testNow = useStore(test);
  const isNarrow = useNarrowScreen();
  const elsewhere = soundFrom === 'anotherSystem' ? elsewhereNow : null;
  const { capture, publicBroadcast, transcription } = state;

  const { meetingId } = elsewhere ?? capture;
  const youTube = useYouTubeLive(meetingId, props.onCheckSession);
  const isASwitchChanging = publicBroadcast.changing || transcription.changing || youTube.changing;
  const ready = gettingReady(state, elsewhere, isASwitchChanging);
  const { busy, isAnswering, isGoLiveOffered } = ready;
  const goingLive = useGoLivePress(thisDevice.actions, {
    isOffered: isGoLiveOffered,
    isConnected: ready.isConnected,
    isAnswering,
  });
  useFocusAfterClosing(goingLive.timesClosed, props.onFocusTheArea);
  const isGoingLive = goingLive.isPending || goingLive.countdown !== null;
  const isTesting =
    elsewhere === null &&
    test.isOffered &&
    (testNow.stage === 'sending' || testNow.stage === 'checking');

  const soundFromChoice = (
    <SoundFromChoice
      chosen={soundFrom}
      isDisabled={busy !== null || state.busy !== null || isGoingLive || isTesting}
      onChoose={props.onChooseSoundFrom}
    />
  );
  const { ofTheMicrophone, atTheEnd, ...ofThisDevice } = checksOfThisDevice(state);
  const checks = elsewhere ? checksOfAnotherSystem(elsewhere) : ofThisDevice.checks;

  const sound = elsewhere ? (
    <AnotherSystemSound
      broadcast={elsewhere}
      actions={anotherSystem.actions}
      isLocked={busy !== null || goingLive.countdown !== null}
      asAPanel={!isNarrow}
      soundFrom={soundFromChoice}
    />
  ) : (
    <SoundPanel
      status={capture}
      onChooseInput={thisDevice.actions.chooseInput}
      aboveIt={[
        props.aboveIt,
        goingLive.message,
        switchKey(publicBroadcast),
        switchKey(transcription),
        transcriptionOffered,
        youTube.offered,
        youTube.on,
        youTube.problem,
        checks[0]?.line,
      ].join(' ')}
      format={{
        format: state.format,
        onChoose: thisDevice.actions.chooseFormat,
        isChanging: state.busy === 'preparing',
      }}
      warnings={isNarrow ? [] : ofTheMicrophone}
      before={soundFromChoice}
      meterFirst
      asAPanel={!isNarrow}
    />
  );

  const checksPart = (
    <ConsolePart heading={GETTING_READY_WORDS.checks} asAPanel={!isNarrow}>
      <ChecksList checks={checks} saysWarnings={!isNarrow}>
        {elsewhere === null && test.isOffered && (
          <TrialBroadcastRow
            row={trialBroadcastRowDisplay(testNow, !isAnswering)}
            isDisabled={busy !== null || isGoingLive || isASwitchChanging || !isAnswering}
            onSend={test.send}
          />
        )}
      </ChecksList>
      {!isNarrow && !elsewhere && <CaptureWarnings warnings={atTheEnd} />}
      {elsewhere?.noLongerPrepared && (
        <div className="buttons">
          <Button
            isPending={busy === 'preparing'}
            isDisabled={busy !== null && busy !== 'preparing'}
            onPress={anotherSystem.actions.prepareAgain}
          >
            {LABEL_PREPARE_AGAIN}
          </Button>
        </div>
      )}
    </ConsolePart>
  );

  const { actions } = elsewhere ? anotherSystem : thisDevice;
  return (
    <>
      <BeforeGoingLiveLayout
        ready={ready}
        isNarrow={isNarrow}
        checks={checks}
        warnings={elsewhere ? [] : capture.warnings}
        startAgain={startAgain}
        settings={
          <MeetingSettings
            state={state}
            actions={thisDevice.actions}
            youTube={youTube}
            transcriptionOffered={transcriptionOffered}
            isLocked={busy === 'starting' || busy === 'cancelling' || goingLive.isPending}
            isGoLiveOffered={isGoLiveOffered}
          />
        }
        sound={sound}
        checksPart={checksPart}
        buttons={
          <GoLiveButtons
            ready={ready}
            goingLive={goingLive}
            problem={elsewhere?.problem ?? state.problem}
            isNothingArriving={
              elsewhere !== null && !elsewhere.arriving && !elsewhere.noLongerPrepared
            }
            onCancel={actions.cancel}
          />
        }
      />
      {goingLive.countdown && (
        <GoLiveCountdown
          meeting={ready.meeting}
          publicBroadcast={publicBroadcast.on}
          transcription={transcriptionOffered === null ? null : transcription.on}
          showsTranscription={transcriptionOffered !== false}
          counts={goingLive.countdown.counts}
          onCancel={goingLive.close}
          onGoLive={() => {
            goingLive.close();
            actions.start();
          }}
        />
      )}
    </>
  );
}

/** Only once the dialog has gone, which holds the focus. */
function useFocusAfterClosing(timesClosed: number, focusTheArea: () => void): void {
  const focus = useEffectEvent(focusTheArea);
  useEffect(() => {
    if (timesClosed > 0) focus();
  }, [timesClosed]);
}
