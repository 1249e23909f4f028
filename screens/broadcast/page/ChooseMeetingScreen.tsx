import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { useStore } from '../../kit/index.ts';
import type { CouncilFeatures } from '../../vorbels/councilFacts.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { TodaysMeetings } from '../meetings/TodaysMeetings.tsx';
import type { SignedInBroadcast } from '../signedInBroadcast.ts';
import { CaptureQuestion } from '../afterALoss/CaptureQuestion.tsx';
import { StillGoingOn } from '../afterALoss/StillGoingOn.tsx';
import { lostMeetingQuestion } from '../words/page.ts';
import { BroadcastingElsewhere } from './BroadcastingElsewhere.tsx';
import { BrowserBroadcastWarning } from './BrowserBroadcast.tsx';
import { NetworkCheckSection } from './NetworkCheckSection.tsx';
import { PreparedElsewhere } from './PreparedElsewhere.tsx';

export type ChooseMeetingScreenProps = {
  broadcast: SignedInBroadcast;
  committeeSystem: CouncilFeatures['committeeSystem'];
  /** The meeting that was chosen on another page. Its broadcast begins as soon as possible. */
  askedFor: WindowMeeting | null;
  onAskedForDone: () => void;
  /** Called when the officer presses a meeting's broadcast button. */
  onBegin: (meeting: WindowMeeting) => void;
  onCheckSession: () => void;
  onFocusTheArea: () => void;
};

/**
 * The screen when this device isn't broadcasting. Open questions come first, and then the meetings.
 */
export function ChooseMeetingScreen(props: ChooseMeetingScreenProps): ReactNode {
  const { broadcast, askedFor, onAskedForDone } = props;
  const { thisDevice, anotherSystem } = broadcast;
  const state = useStore(thisDevice);
  const elsewhere = useStore(anotherSystem);
  const [warnedOf, setWarnedOf] = useState<WindowMeeting | null>(null);
  const { meetings, question, lostMeeting } = state;
  const askingAbout = state.askingAbout ?? elsewhere.askingAbout;

  function begin(meeting: WindowMeeting): void {
    props.onBegin(meeting);
    if (elsewhere.soundFrom === 'anotherSystem') anotherSystem.actions.broadcast(meeting);
    else if (state.fromABrowser) setWarnedOf(meeting);
    else thisDevice.actions.broadcast(meeting);
  }

  const isAsking = askingAbout !== null || question !== null || lostMeeting !== null;
  const isReady = !isAsking && !state.testingTheNetwork && meetings.read !== 'loading';
  const take = useEffectEvent((meeting: WindowMeeting) => {
    onAskedForDone();
    if (meetings.read === 'loaded') begin(meeting);
  });
  useEffect(() => {
    if (askedFor && isReady) take(askedFor);
  }, [askedFor, isReady]);

  if (askingAbout) {
    const asking = state.askingAbout ? thisDevice : anotherSystem;
    return <PreparedElsewhere meeting={askingAbout} {...asking.actions} />;
  }
  if (question) {
    return <CaptureQuestion question={question} busy={state.busy} actions={thisDevice.actions} />;
  }
  if (lostMeeting) {
    return (
      <StillGoingOn
        question={lostMeetingQuestion(lostMeeting, Date.now())}
        busy={state.busy}
        onCarryOn={thisDevice.actions.carryOnLost}
        onOver={thisDevice.actions.lostMeetingIsOver}
      />
    );
  }
  return (
    <div className="stack">
      <BroadcastingElsewhere state={state} actions={thisDevice.actions} />
      <TodaysMeetings
        committeeSystem={props.committeeSystem}
        meetings={meetings}
        isDisabled={state.busy !== null || elsewhere.busy !== null || state.testingTheNetwork}
        onBroadcast={begin}
        onLookAgain={() => {
          thisDevice.actions.refresh();
          // The pressed button disappears while the meetings are read, so the focus needs another
          // place.
          props.onFocusTheArea();
        }}
        onCheckSession={props.onCheckSession}
        after={
          state.canCheckTheNetwork && (
            <NetworkCheckSection state={state} actions={thisDevice.actions} />
          )
        }
      />
      {warnedOf && (
        <BrowserBroadcastWarning
          onCancel={() => setWarnedOf(null)}
          onBroadcast={() => {
            setWarnedOf(null);
            thisDevice.actions.broadcast(warnedOf);
          }}
        />
      )}
    </div>
  );
}
