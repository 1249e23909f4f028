import { type ReactElement, useState } from 'react';
import { deviceKind } from '../../capture/nativeCapture.ts';
import type { MeetingTab } from '../../vorbels/meetings/meetingTabs.ts';
import { useStore } from '../../kit/index.ts';
import type { Account } from '../../vorbels/account/sessionDetails.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { Console } from '../console/Console.tsx';
import { useCouncilFeatures } from '../meetings/useCouncilFeatures.ts';
import { AnotherSystemOnAir } from '../onAir/AnotherSystemOnAir.tsx';
import { OnAirScreen } from '../onAir/OnAirScreen.tsx';
import { RecordingsList } from '../recordings/RecordingsList.tsx';
import type { SignedInBroadcast } from '../signedInBroadcast.ts';
import { SoundPanel } from '../sound/SoundPanel.tsx';
import { OtherCouncilCapture } from '../stopping/OtherCouncilCapture.tsx';
import { RecordingOnlyScreen } from '../afterALoss/RecordingOnlyScreen.tsx';
import { ResumingScreen } from '../afterALoss/ResumingScreen.tsx';
import { meetingName } from '../../words/names.ts';
import { SendingAfterTheStop } from '../stopping/SendingAfterTheStop.tsx';
import type { Stopping } from '../stopping/useStopping.tsx';
import { AfterTheStop } from './AfterTheStop.tsx';
import { CannotBroadcast } from './CannotBroadcast.tsx';
import { ChooseMeetingScreen } from './ChooseMeetingScreen.tsx';
import { PreparedScreen } from './PreparedScreen.tsx';
import { StartTheCaptureAgainQuestion } from './StartTheCaptureAgainQuestion.tsx';
import { SOUND_WORDS } from '../words/sound.ts';
import { MESSAGE_PREPARING_IN_A_BROWSER } from '../words/steps.ts';
import { type BroadcastScreen, stepInWords } from './whichScreen.ts';

export type BroadcastScreensProps = {
  screen: BroadcastScreen;
  council: Account;
  broadcast: SignedInBroadcast;
  stopping: Stopping;
  /** The meeting that the officer wants to broadcast, chosen on another page. */
  askedFor: WindowMeeting | null;
  onAskedForDone: () => void;
  onOpenMeeting: (meetingId: number, tab: MeetingTab) => void;
  onCheckSession: () => void;
  onFocusTheArea: () => void;
};

export function BroadcastScreens(props: BroadcastScreensProps): ReactElement | null {
  const { screen, council, broadcast, stopping, onCheckSession, onOpenMeeting } = props;
  const { thisDevice, anotherSystem } = broadcast;
  const { actions } = thisDevice;
  const state = useStore(thisDevice);
  const elsewhere = useStore(anotherSystem);
  const { capture, after, busy } = state;
  const { committeeSystem, transcriptionOffered } = useCouncilFeatures(
    state.canCapture,
    `${state.meetings.read} ${capture.phase}`,
  );
  const [inHand, setInHand] = useState<string | null>(null);
  const onAirNow = capture.phase === 'idle' ? elsewhere : capture;
  const nameNow =
    onAirNow.phase === 'idle' ? inHand : meetingName(onAirNow.meetingTitle, onAirNow.meetingId);
  if (nameNow !== inHand) setInHand(nameNow);
  const startAgain = state.captureMayBeStartedAgain ? (
    <StartTheCaptureAgainQuestion busy={busy} actions={actions} />
  ) : null;
  const sound = {
    heading: SOUND_WORDS.heading,
    content: <SoundPanel status={capture} onChooseInput={actions.chooseInput} />,
  };

  switch (screen) {
    case 'cannotBroadcast':
      return <CannotBroadcast />;
    case 'otherCouncil':
      return <OtherCouncilCapture state={state} actions={actions} />;
    case 'preparedElsewhere':
    case 'prepared':
      return (
        <PreparedScreen
          broadcast={broadcast}
          soundFrom={screen === 'prepared' ? 'thisDevice' : 'anotherSystem'}
          transcriptionOffered={transcriptionOffered}
          startAgain={startAgain}
          onFocusTheArea={props.onFocusTheArea}
          onCheckSession={onCheckSession}
        />
      );
    case 'liveElsewhere':
      return (
        <AnotherSystemOnAir
          broadcast={elsewhere}
          publicBroadcast={state.publicBroadcast}
          stop={stopping.control}
          isStopQuestionOpen={stopping.isQuestionOpen}
          onCheckSession={onCheckSession}
        />
      );
    case 'stopped':
      return after?.shows === 'stopped' ? (
        <AfterTheStop {...props} stopped={after.stopped} />
      ) : null;
    case 'recordings':
      return after?.shows === 'recordings' ? (
        <RecordingsList
          recordings={state.afterRecordings}
          shownFirst={after.first}
          choosingFor={after.choosingFor}
          council={council.uid}
          deviceKind={deviceKind()}
          canAnswer={state.canAnswer}
          onChooseItsMeeting={actions.chooseItsMeeting}
          onSendItAnyway={actions.sendItAnyway}
          onTakeItOff={actions.takeItOff}
          onItsMeetingIs={actions.itsMeetingIs}
          onItsThisCouncils={actions.itsThisCouncils}
          onCheckSession={onCheckSession}
          onOpenMeeting={onOpenMeeting}
        />
      ) : null;
    case 'step': {
      const says = stepInWords(busy) ?? stepInWords(elsewhere.busy) ?? '';
      const mayBeAsked = busy === 'preparing' && state.fromABrowser;
      return (
        <Console
          heading={inHand ?? (council.title || council.uid)}
          lamp={{ says: mayBeAsked ? MESSAGE_PREPARING_IN_A_BROWSER : says }}
        />
      );
    }
    case 'chooseMeeting':
      return (
        <ChooseMeetingScreen
          {...props}
          committeeSystem={committeeSystem}
          onBegin={({ title }) => setInHand(title)}
        />
      );
    case 'live':
      return (
        <OnAirScreen
          state={state}
          actions={actions}
          stop={stopping.control}
          isStopQuestionOpen={stopping.isQuestionOpen}
          startAgain={startAgain}
          onCheckSession={onCheckSession}
        />
      );
    case 'sendingAfterTheStop':
      return <SendingAfterTheStop capture={capture} />;
    case 'resuming':
      return (
        <ResumingScreen state={state} actions={actions} sound={sound}>
          {startAgain}
          {stopping.control}
        </ResumingScreen>
      );
    case 'recordingOnly':
      return (
        <RecordingOnlyScreen
          councilTitle={council.title || council.uid}
          state={state}
          actions={actions}
          sound={sound}
        />
      );
  }
}
