/*
 * Joins two things that change independently, the session and this device's capture, and picks the
 * screen from both. `SessionScreens` starts the session and creates the two capture controllers;
 * `WithTheCapture` subscribes to all three and passes changes of the session on to the
 * controllers. It then shows either the signed-in pages or, through `ScreenFor`, the one screen
 * that stands in their way. The module's `memory` links the parts: a stop pressed outside the
 * pages is noted there, and the signed-in shell is given the same object.
 */
import { type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { newBroadcastMemory } from '../broadcast/controller/broadcastMemory.ts';
import { oweTheStop } from '../broadcast/controller/owedStop.ts';
import { createQuietTexts } from '../device/storage/quietTexts.ts';
import {
  type DeviceCaptureWatch,
  createDeviceCaptureWatch,
} from '../broadcast/outside/deviceCaptureWatch.ts';
import {
  type ResumeBeforeSignIn,
  createResumeBeforeSignIn,
} from '../broadcast/outside/resumeBeforeSignIn.ts';
import { WorkingPanel } from '../broadcast/outside/WorkingPanel.tsx';
import { captureForThisDevice, nativeCapture } from '../capture/nativeCapture.ts';
import type { OpensMeeting } from '../vorbels/meetings/meetingTabs.ts';
import { type BatterySource, watchTheBattery } from '../device/battery.ts';
import { onActive } from '../device/onActive.ts';
import { tabletBridge } from '../device/tablet.ts';
import { every, realTimers } from '../../tools/timers.ts';
import {
  AppShell,
  Notice,
  useController,
  useHoldTheUpdate,
  useKeptWhile,
  useStore,
  useWorkUnsaved,
} from '../kit/index.ts';
import { uploadServiceAddress } from '../vorbels/addresses.ts';
import { vorbelsBaseAddress } from '../vorbels/client/address.ts';
import { currentSessionToken } from '../vorbels/client/currentSessionToken.ts';
import { NeedsUpdatingScreen } from './blocking/NeedsUpdatingScreen.tsx';
import { TermsScreen } from './blocking/TermsScreen.tsx';
import {
  CheckingScreen,
  StorageBlockedScreen,
  UnavailableScreen,
} from './blocking/blockingScreens.tsx';
import { SignedInShell } from './pages/SignedInShell.tsx';
import { pageNamedIn } from './pages/pageHistory.ts';
import { ChooseCouncilScreen } from './signIn/ChooseCouncilScreen.tsx';
import { ForgottenPasswordScreen } from './signIn/ForgottenPasswordScreen.tsx';
import { JoinWithCodeScreen } from './signIn/JoinWithCodeScreen.tsx';
import { MicrosoftWaitingScreen } from './signIn/MicrosoftWaitingScreen.tsx';
import { SignInScreen } from './signIn/SignInScreen.tsx';
import type { AppSession, SessionState } from './state/appSession.ts';
import { pageSession } from './state/pageSession.ts';
import { councilTitle, identityKey, termsPending } from '../vorbels/account/sessionDetails.ts';
import { SESSION_REQUESTS } from '../vorbels/account/sessionRequests.ts';
import { UpdateReadyNotice } from './updates/UpdateNotices.tsx';

const MESSAGE_GAVE_UP =
  'This device is not recording the meeting it was broadcasting. It tried to start recording again and could not. Close other apps, then press Try again.';

export type SessionScreensProps = {
  /** Shown instead of the sign-in screen. */
  signedOutScreen?: ReactNode;
  opensMeeting?: OpensMeeting;
};

const LOOKED_FOR_VORBELS_EVERY_MILLISECONDS = 10_000;

/**
 * Made once for the module, so it outlasts remounts and is the same object for the stop, the
 * resuming and the pages. The storages are passed as functions because merely reading
 * `window.localStorage` can throw where storage is blocked.
 */
const memory = newBroadcastMemory(
  createQuietTexts(() => window.localStorage),
  createQuietTexts(() => window.sessionStorage),
);

/**
 * The whole application. Whether somebody is signed in and what this device's capture does decide
 * which screen is shown.
 */
export function SessionScreens(props: SessionScreensProps): ReactElement | null {
  const session = pageSession();
  useEffect(() => {
    // Only the Back button handler is undone on cleanup; beginning the session has no counterpart
    // here.
    session.begin();
    return handleTheBackButton();
  }, [session]);
  const watch = useController(watchThisDevicesCapture);
  const resume = useController(resumeThisDevicesRecording);
  // Nothing is drawn until both controllers exist, so `WithTheCapture` can rely on having them.
  return (
    watch && resume && <WithTheCapture {...props} session={session} watch={watch} resume={resume} />
  );
}

type WithTheCaptureProps = SessionScreensProps & {
  session: AppSession;
  watch: DeviceCaptureWatch;
  resume: ResumeBeforeSignIn;
};

function WithTheCapture(props: WithTheCaptureProps): ReactElement {
  const { session, watch, resume } = props;
  const state = useStore(session);
  const { status, stopAsked, timesStopAsked } = useStore(watch);
  const resumed = useStore(resume);
  const details = state.status === 'signedIn' ? state.details : null;
  // Null while nobody is signed in, and the watch is told that as well.
  const council = details?.account.uid ?? null;
  useEffect(() => watch.signedInTo(council), [watch, council]);
  // The resuming needs only four words. Every other state, such as joining or choosing a council,
  // counts as signed out.
  const word =
    state.status === 'checking' || state.status === 'unreachable' || state.status === 'signedIn'
      ? state.status
      : 'signedOut';
  useEffect(() => resume.sessionIs(word), [resume, word]);
  // Wider than `isBroadcasting` below: any phase but idle holds back an update, since a reload
  // could interrupt the capture.
  useHoldTheUpdate(status.phase !== 'idle');
  const isBroadcasting = status.phase === 'live' || status.phase === 'resuming';
  useEffect(() => {
    // After a crash or a reload, a meeting is on air without sound until the signed-in pages are
    // back. So vorbels is asked again without waiting for a press.
    const isWaitedFor = isBroadcasting || captureForThisDevice()?.hasOneToRejoin?.();
    // Repeats only while vorbels is unreachable and a broadcast depends on it. The function
    // returned by `every` is the effect's cleanup, so the asking ends when either changes.
    if (word !== 'unreachable' || !isWaitedFor) return undefined;
    const look = () => void session.actions.checkKeepingThePage();
    return every(realTimers, LOOKED_FOR_VORBELS_EVERY_MILLISECONDS, look);
  }, [session, word, isBroadcasting]);
  // Set when a recording is stopped from the panel outside the pages, and cleared once the shell
  // has opened the broadcast page. Otherwise a later mount of the shell would start there again.
  const [startsOnTheBroadcast, setStartsOnTheBroadcast] = useState(false);

  // Work counts as unsaved only while there are details, so signing out isn't held up by it.
  const isUnsaved = useWorkUnsaved() && details !== null;
  // Unsaved work on a page keeps the pages open, even when an update or new terms should come
  // first.
  const arePagesShown = useKeptWhile(
    isUnsaved,
    details !== null && details.update.state !== 'required' && !termsPending(details),
  );
  // Having given up outranks a single refusal, because then the person has to act.
  const refusal = resumed.gaveUp ? MESSAGE_GAVE_UP : resumed.refusal;
  const notices = (
    <>
      <UpdateReadyNotice />
      {!arePagesShown && (
        <WorkingPanel
          watch={watch}
          asksAtOnce={state.status !== 'checking'}
          onStoppedHereOnly={(recording) => {
            // The recording may be unknown, in which case nothing is noted, but the pages still
            // start on the broadcast.
            if (recording !== null) memory.stoppedHere.add(recording);
            setStartsOnTheBroadcast(true);
          }}
        />
      )}
      {!arePagesShown && refusal && (
        <Notice gravity="warning" role="alert">
          {refusal}
        </Notice>
      )}
      {state.status === 'signedIn' && state.notice && (
        <Notice gravity="warning" role="alert">
          {state.notice}
        </Notice>
      )}
    </>
  );

  // `arePagesShown` can be a kept value, so the details are tested again. The key mounts a new
  // shell when the identity changes, which drops the page state of the one before.
  if (arePagesShown && details !== null) {
    return (
      <SignedInShell
        key={identityKey(details)}
        details={details}
        session={session.actions}
        memory={memory}
        stopAsked={{ asked: stopAsked, times: timesStopAsked, forget: watch.forgetStopAsked }}
        startsOnTheBroadcast={startsOnTheBroadcast}
        onBroadcastOpened={() => setStartsOnTheBroadcast(false)}
        opensMeeting={props.opensMeeting ?? null}
        notices={notices}
      />
    );
  }
  return (
    <AppShell councilTitle={details && councilTitle(details.account)} notices={notices}>
      <ScreenFor {...props} state={state} isCaptureIdle={status.phase === 'idle'} />
    </AppShell>
  );
}

function ScreenFor({
  session: { actions },
  state,
  isCaptureIdle,
  signedOutScreen,
}: WithTheCaptureProps & { state: SessionState; isCaptureIdle: boolean }): ReactNode {
  // Wrapped so that a press event isn't handed to `checkAgain` as an argument.
  const checkAgain = () => actions.checkAgain();
  switch (state.status) {
    case 'checking':
      return <CheckingScreen />;
    // `signedOutScreen` replaces the sign-in form alone; the other signed-out states keep their
    // own screens.
    case 'signedOut':
      return (
        signedOutScreen ?? (
          <SignInScreen state={state} isCaptureIdle={isCaptureIdle} actions={actions} />
        )
      );
    case 'forgotPassword':
      return (
        <ForgottenPasswordScreen
          lastCouncil={state.lastCouncil}
          typed={state.typed}
          ask={SESSION_REQUESTS.askPasswordReset}
          onHaveACode={actions.showJoin}
          onBack={actions.backToSignIn}
        />
      );
    case 'joining':
      return <JoinWithCodeScreen state={state} actions={actions} />;
    case 'microsoftWaiting':
      return <MicrosoftWaitingScreen leaving={state.leaving} onCancel={actions.cancelMicrosoft} />;
    case 'choosingCouncil':
      return (
        <ChooseCouncilScreen
          councils={state.councils}
          choose={actions.chooseCouncil}
          onBack={actions.showSignIn}
        />
      );
    case 'storageBlocked':
      return <StorageBlockedScreen onTryAgain={checkAgain} />;
    case 'unreachable':
      return (
        <UnavailableScreen
          message={state.message}
          isCaptureIdle={isCaptureIdle}
          onTryAgain={checkAgain}
          onSignOut={actions.signOut}
        />
      );
    case 'signedIn':
      return <BeforeThePages state={state} actions={actions} />;
  }
}

/** The person is signed in, but must first update, or accept the terms. */
function BeforeThePages({
  state: { details },
  actions,
}: {
  state: Extract<SessionState, { status: 'signedIn' }>;
  actions: AppSession['actions'];
}): ReactElement | null {
  const { update, terms, account } = details;
  // The update comes first: when both are due, the terms are shown only by a version that may
  // still be used.
  if (update.state === 'required') {
    return <NeedsUpdatingScreen update={update} onSignOut={actions.signOut} />;
  }
  // The key includes the version of the terms, so newer terms get a fresh screen, with nothing
  // carried over from the older ones. Without terms, nothing is drawn.
  return (
    terms && (
      <TermsScreen
        key={`${identityKey(details)} ${terms.version}`}
        terms={terms}
        council={councilTitle(account)}
        onCheckSession={() => actions.checkAgain()}
        onSignOut={actions.signOut}
      />
    )
  );
}

function watchThisDevicesCapture(): DeviceCaptureWatch {
  return createDeviceCaptureWatch({
    capture: captureForThisDevice(),
    nativeCapture: nativeCapture(),
    // The stop is noted as owed, with the time of the press, so that it isn't lost when it can't
    // be sent from here.
    onStop: ({ council, meetingId }) =>
      oweTheStop(memory, { council, meetingId, pressedAt: Date.now() }),
    // A function, so the addresses are looked up when they are needed and not when the watch is
    // made.
    finishWith: () => ({
      vorbelsAddress: vorbelsBaseAddress(),
      uploadAddress: uploadServiceAddress(),
    }),
    onActive,
    // The cast is needed because TypeScript's own `Navigator` type doesn't describe the battery.
    watchTheBattery: (report) => watchTheBattery(navigator as BatterySource, report),
  });
}

/**
 * Uses the native capture alone, unlike the watch, which is also given `captureForThisDevice()`.
 */
function resumeThisDevicesRecording(): ResumeBeforeSignIn {
  return createResumeBeforeSignIn({
    capture: nativeCapture(),
    memory,
    currentSessionToken,
    vorbelsBaseAddress,
    timers: realTimers,
    now: Date.now,
    // `performance.now` must be called on its object, so it is wrapped, while `Date.now` can be
    // passed bare. This clock doesn't jump when the device's time is set, so it suits measuring
    // how long something took.
    monotonicNow: () => performance.now(),
    onActive,
  });
}

/** The Back button of an Android tablet leads to Home, and from there out of the app. */
function handleTheBackButton(): () => void {
  const tablet = tabletBridge();
  // The caller uses the result as an effect's cleanup, so other platforms get a function that does
  // nothing.
  if (tablet?.platform !== 'android') return () => {};
  return tablet.onBackButton(() => {
    // A history entry that names no page means there is nothing left to go back to within the app,
    // so the app is minimised.
    if (pageNamedIn(window.history.state) === null) tablet.minimise();
    else window.history.back();
  });
}
