import { type ReactElement, useEffect, useEffectEvent, useRef } from 'react';
import { Button, FormMessage, Screen, useStore } from '../../kit/index.ts';
import type { AnotherSystemBroadcastState } from '../anotherSystem/anotherSystemBroadcast.ts';
import { ConsoleNotices } from '../console/Console.tsx';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { standingOf } from '../onAir/lamps.ts';
import { SendingNotices } from '../recordings/SendingNotices.tsx';
import { useStopping } from '../stopping/useStopping.tsx';
import { LABEL_BACK_TO_THE_MEETINGS } from '../words/stopping.ts';
import { BroadcastScreens, type BroadcastScreensProps } from './BroadcastScreens.tsx';
import { BrowserBroadcastBanner } from './BrowserBroadcast.tsx';
import { type BroadcastScreen, whichScreen } from './whichScreen.ts';
import './page.css';

export type BroadcastPageProps = Omit<
  BroadcastScreensProps,
  'screen' | 'stopping' | 'onFocusTheArea'
> & { onBack: () => void };

/**
 * The Broadcast page, which shows one screen at a time. The broadcast goes on when the officer
 * leaves it.
 */
export default function BroadcastPage(props: BroadcastPageProps): ReactElement {
  const { council, broadcast, onBack } = props;
  const { thisDevice, anotherSystem, test } = broadcast;
  const state = useStore(thisDevice);
  const elsewhere = useStore(anotherSystem);
  const screen = whichScreen(state, elsewhere, council.uid);
  const stopping = useStopping(broadcast, council.uid);
  const area = useRef<HTMLDivElement>(null);
  const focusTheArea = () => area.current?.focus({ preventScroll: true });

  const screenKey = keyOf(screen, state, elsewhere);
  const standing = screen === 'live' ? standingOf(state, Date.now()) : null;
  useWhenChanged(`${screenKey} ${standing}`, () => {
    // An open question keeps the focus, and so does Mute while it is held.
    if (!document.activeElement?.closest('.ask, [data-hold]')) focusTheArea();
  });
  useWhenChanged(screenKey, () => area.current && showItsBeginning(area.current));
  const toLookAt = state.capture.phase === 'idle' ? state.recordingsToLookAt : 0;

  const { refresh, backToTheMeetings } = thisDevice.actions;
  useEffect(() => {
    if (state.canCapture) refresh();
  }, [state.canCapture, refresh]);
  useEffect(() => () => test.pageLeft(), [test]);
  useMakeWayForWhatWasAskedFor(props, state, elsewhere);

  const isBroadcastByTheBrowser =
    state.fromABrowser && state.capture.phase !== 'idle' && state.capture.council === council.uid;
  const lasting = isBroadcastByTheBrowser && (
    <div className="broadcast__notices">
      <BrowserBroadcastBanner />
    </div>
  );
  const passing = (
    <>
      <SendingNotices
        notices={state.sendingNotices}
        toLookAt={toLookAt}
        onLookAt={() => thisDevice.actions.showTheRecordings(null)}
      />
      {!SAY_THEIR_PROBLEMS.includes(screen) && (
        <>
          <FormMessage message={state.problem} />
          <FormMessage message={elsewhere.problem} />
        </>
      )}
    </>
  );
  const hasAConsole = !PLAIN_SCREENS.includes(screen);
  return (
    <Screen
      title="Broadcast"
      footer={
        screen === 'recordings' ? (
          <Button aria-label={LABEL_BACK_TO_THE_MEETINGS} onPress={backToTheMeetings}>
            Back
          </Button>
        ) : (
          <Button onPress={onBack}>Back</Button>
        )
      }
    >
      {!hasAConsole && (
        <>
          {lasting}
          <div className="broadcast__notices">{passing}</div>
        </>
      )}
      <div ref={area} className="broadcast" tabIndex={-1}>
        <ConsoleNotices value={{ lasting, passing }}>
          <BroadcastScreens
            {...props}
            screen={screen}
            stopping={stopping}
            onFocusTheArea={focusTheArea}
          />
        </ConsoleNotices>
      </div>
      {stopping.countdown}
    </Screen>
  );
}

/** Screens without a console. */
const PLAIN_SCREENS: readonly BroadcastScreen[] = [
  'cannotBroadcast',
  'otherCouncil',
  'recordings',
  'chooseMeeting',
];

/** These screens show problems beside the buttons that they are about. */
const SAY_THEIR_PROBLEMS: readonly BroadcastScreen[] = [
  'live',
  'liveElsewhere',
  'prepared',
  'preparedElsewhere',
];

/** When the key changes, the officer sees another screen. */
function keyOf(
  screen: BroadcastScreen,
  state: BroadcastControllerState,
  elsewhere: AnotherSystemBroadcastState,
): string {
  const { capture, lostMeeting, question, after } = state;
  const askingAbout = state.askingAbout ?? elsewhere.askingAbout;
  return [
    capture.phase,
    capture.phase === 'idle' && elsewhere.phase,
    lostMeeting?.id,
    question && 'question',
    askingAbout?.id,
    screen === 'sendingAfterTheStop' && screen,
    capture.phase === 'idle' && after?.shows,
  ].join();
}

function useWhenChanged(key: string, act: () => void): void {
  const last = useRef(key);
  const actNow = useEffectEvent(act);
  useEffect(() => {
    if (last.current === key) return;
    last.current = key;
    actNow();
  }, [key]);
}

/** The last screen may have been scrolled, and the top of the new one must be in view. */
function showItsBeginning(area: HTMLElement): void {
  const visibleFrom = Math.max(0, area.parentElement?.getBoundingClientRect().top ?? 0);
  if (area.getBoundingClientRect().top < visibleFrom) area.scrollIntoView();
}

/**
 * A meeting that was asked for on another page is dropped if something else is under way.
 * Otherwise, the result of the last broadcast closes to make room for it.
 */
function useMakeWayForWhatWasAskedFor(
  { askedFor, onAskedForDone, broadcast }: BroadcastPageProps,
  state: BroadcastControllerState,
  elsewhere: AnotherSystemBroadcastState,
): void {
  const { capture, question, lostMeeting, askingAbout, after } = state;
  const isBusy =
    capture.phase !== 'idle' ||
    elsewhere.phase !== 'idle' ||
    [question, lostMeeting, askingAbout, elsewhere.askingAbout].some(Boolean);
  const drop = useEffectEvent(onAskedForDone);
  const { backToTheMeetings } = broadcast.thisDevice.actions;
  useEffect(() => {
    if (askedFor && isBusy) drop();
    else if (askedFor && after) backToTheMeetings();
  }, [askedFor, isBusy, after, backToTheMeetings]);
}
