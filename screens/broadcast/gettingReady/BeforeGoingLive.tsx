/*
 * Joins the stores of this device, the other system and the test into one screen for a prepared
 * meeting. The chosen source decides which state fills the console and which actions cancel or
 * start, while the meeting's switches go through thisDevice in either case. gettingReady sums up
 * what is under way, and its result decides whether going live is offered and what is locked. A
 * press on the button goes through useGoLivePress, which may open the countdown, and the
 * countdown's end starts the broadcast.
 */
import { type ReactElement, type ReactNode, useEffect, useEffectEvent } from 'react';
import { useNarrowScreen, useStore } from '../../kit/index.ts';
import type { SoundFrom } from '../anotherSystem/anotherSystemBroadcast.ts';
import { warningsInWords } from '../checks/CaptureWarnings.tsx';
import { Console } from '../console/Console.tsx';
import { GoLiveCountdown } from '../countdown/GoLiveCountdown.tsx';
import type { SignedInBroadcast } from '../signedInBroadcast.ts';
import { beforeGoingLiveHeading, GETTING_READY_WORDS as WORDS } from '../words/gettingReady.ts';
import { useYouTubeLive } from '../youTube/useYouTubeLive.ts';
import { anotherSystemParts } from './anotherSystemParts.tsx';
import { ChecksAtAGlance } from './ChecksAtAGlance.tsx';
import { gettingReady } from './gettingReady.ts';
import { GoLiveButtons } from './GoLiveButtons.tsx';
import { MeetingSettings } from './MeetingSettings.tsx';
import { SoundFromChoice } from './SoundFromChoice.tsx';
import { thisDeviceParts } from './thisDeviceParts.tsx';
import { useGoLivePress } from './useGoLivePress.ts';

export type BeforeGoingLiveProps = {
  broadcast: SignedInBroadcast;
  /** Tells whose meeting is prepared: this device's or another system's. */
  soundFrom: SoundFrom;
  /** Null while it isn't known. */
  transcriptionOffered: boolean | null;
  /** Asks whether to start the capture again, while it doesn't answer. */
  startAgain: ReactNode;
  onChooseSoundFrom: (soundFrom: SoundFrom) => void;
  onFocusTheArea: () => void;
  onCheckSession: () => void;
};

/**
 * The screen for a prepared meeting. Nobody hears it yet, and the officer checks everything before
 * going live.
 */
export function BeforeGoingLive(props: BeforeGoingLiveProps): ReactElement {
  const { broadcast, soundFrom, transcriptionOffered, startAgain } = props;
  const { thisDevice, anotherSystem, test } = broadcast;
  // All three stores are read on every render, whichever source is chosen, as hooks can't be
  // called conditionally.
  const state = useStore(thisDevice);
  const elsewhereNow = useStore(anotherSystem);
  const testNow = useStore(test);
  const isNarrow = useNarrowScreen();
  // Null means that this device's meeting is shown. The code below tests this value, not
  // soundFrom, to choose between the two sources.
  const elsewhere = soundFrom === 'anotherSystem' ? elsewhereNow : null;
  const { publicBroadcast, transcription } = state;

  const { meetingId } = elsewhere ?? state.capture;
  const youTube = useYouTubeLive(meetingId, props.onCheckSession);
  // One switch that is still changing is enough, and gettingReady takes this into account along
  // with the state of the source.
  const isASwitchChanging = publicBroadcast.changing || transcription.changing || youTube.changing;
  const ready = gettingReady(state, elsewhere, isASwitchChanging);
  const { busy, isGoLiveOffered } = ready;
  const goingLive = useGoLivePress(thisDevice.actions, {
    isOffered: isGoLiveOffered,
    isConnected: ready.isConnected,
    isAnswering: ready.isAnswering,
  });
  useFocusAfterClosing(goingLive.timesClosed, props.onFocusTheArea);
  // Covers the press that is still being worked out as well as the open countdown, so the source
  // can't be changed in either.
  const isGoingLive = goingLive.isPending || goingLive.countdown !== null;
  // A test counts only for this device's sound, and only in the stages 'sending' and 'checking'.
  // In any other stage the source can be chosen again.
  const isTesting =
    elsewhere === null &&
    test.isOffered &&
    (testNow.stage === 'sending' || testNow.stage === 'checking');

  // Built once here and handed to whichever parts are shown, so both sources offer the same
  // choice. It also looks at state.busy, so work on this device blocks the choice even while the
  // other system's meeting is shown.
  const soundFromChoice = (
    <SoundFromChoice
      chosen={soundFrom}
      isDisabled={busy !== null || state.busy !== null || isGoingLive || isTesting}
      onChoose={props.onChooseSoundFrom}
    />
  );
  const needs = { broadcast, isNarrow, isGoingLive, soundFrom: soundFromChoice };
  // Both functions give the same four pieces, so the console below needn't know the source. Only
  // this device's parts take the test and the changing switches.
  const { checks, warnings, sound, checksPart } = elsewhere
    ? anotherSystemParts(needs, elsewhere)
    : thisDeviceParts({ ...needs, testNow, isASwitchChanging }, state);
  // Marks the checks tab. A check counts only with the mark 'warning', and capture warnings count
  // only if warningsInWords has something to say about them, so a warning without words doesn't
  // mark the tab.
  const needsALook =
    checks.some(({ mark }) => mark === 'warning') || warningsInWords(warnings).length > 0;

  // Cancel and the start after the countdown must reach the source whose meeting is on the screen.
  const { actions } = elsewhere ? anotherSystem : thisDevice;
  return (
    <>
      <Console
        heading={beforeGoingLiveHeading(ready.meeting)}
        lamp={{ says: ready.says, ...(!ready.isAnswering && { tally: 'not-heard' }) }}
        parts={{
          tabsOf: WORDS.parts,
          first: {
            heading: WORDS.thisMeeting,
            content: (
              <MeetingSettings
                state={state}
                actions={thisDevice.actions}
                youTube={youTube}
                transcriptionOffered={transcriptionOffered}
                isLocked={busy === 'starting' || busy === 'cancelling' || goingLive.isPending}
                isGoLiveOffered={isGoLiveOffered}
              />
            ),
          },
          others: [
            { heading: WORDS.sound, content: sound },
            { heading: WORDS.checks, needsALook, content: checksPart },
          ],
          aboveTheTabs: <ChecksAtAGlance checks={checks} warnings={warnings} />,
        }}
        foot={
          <>
            {startAgain}
            <GoLiveButtons
              ready={ready}
              goingLive={goingLive}
              problem={elsewhere?.problem ?? state.problem}
              isNothingArriving={
                elsewhere !== null && !elsewhere.arriving && !elsewhere.noLongerPrepared
              }
              onCancel={actions.cancel}
            />
          </>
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

/** The focus can only move once the dialog that holds it has closed. */
function useFocusAfterClosing(timesClosed: number, focusTheArea: () => void): void {
  // Reads the newest function without making it a dependency, so a new callback from the parent
  // doesn't move the focus again.
  const focus = useEffectEvent(focusTheArea);
  useEffect(() => {
    // The count is 0 until a dialog has closed, so opening the screen leaves the focus alone. Each
    // later rise, such as from 1 to 2, moves it once.
    if (timesClosed > 0) focus();
  }, [timesClosed]);
}
