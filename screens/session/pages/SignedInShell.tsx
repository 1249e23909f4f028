/*
 * Sets up what a signed-in person's pages share, then draws whichever page is open. The outer
 * component makes one session and one broadcast controller, so a broadcast outlives any change of
 * page. The inner one takes the open page from a history tied to the browser's, and asks mayLeave
 * before a move. Values that travel between pages, such as the meeting to open, are held here and
 * dropped once their page is left. An effect brings the Broadcast page forward when something new
 * there needs the officer, and signing out first waits for work in progress to settle.
 */
import { type ReactElement, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { BroadcastPageProps } from '../../broadcast/page/BroadcastPage.tsx';
import { MESSAGE_STILL_ON_AIR } from '../../broadcast/words/anotherSystem.ts';
import { MESSAGE_STOP_NOT_TOLD_SIGN_IN } from '../../broadcast/words/stopping.ts';
import type { BroadcastMemory } from '../../broadcast/controller/broadcastMemory.ts';
import {
  type SignedInBroadcast,
  createSignedInBroadcast,
} from '../../broadcast/signedInBroadcast.ts';
import { captureForThisDevice, deviceKind, nativeCapture } from '../../capture/nativeCapture.ts';
import { CouncilScreen } from '../../council/CouncilScreen.tsx';
import type { AboutScreenProps } from '../../council/about/AboutScreen.tsx';
import type { OpensMeeting } from '../../vorbels/meetings/meetingTabs.ts';
import { deskSectionsFor } from '../../desk/deskSections.ts';
import { askBeforeThePageIsLeft } from '../../device/askBeforeThePageIsLeft.ts';
import { onActive } from '../../device/onActive.ts';
import { realTimers } from '../../../tools/timers.ts';
import { AppShell, PageRail, type RailPage, useController, useStore } from '../../kit/index.ts';
import { whenItIs } from '../../kit/state/store.ts';
import { onDemand } from '../../kit/onDemand.tsx';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { HomeScreen } from '../home/HomeScreen.tsx';
import type { SessionActions } from '../state/appSession.ts';
import { signedInAt } from '../../vorbels/client/currentSessionToken.ts';
import { VorbelsSessionContext } from '../../vorbels/useVorbelsSession.ts';
import { type SessionDetails, councilTitle } from '../../vorbels/account/sessionDetails.ts';
import { useLeaving } from './useLeaving.tsx';
import { HOME, createPageHistory } from './pageHistory.ts';

const BROADCAST = 'broadcast';
const MEETINGS = 'meetings';
const COUNCIL = 'council';

/**
 * Imported when first needed, so that the code of this page isn't part of the first load. The
 * shell asks for it early, once idle.
 */
const BroadcastPage = onDemand<BroadcastPageProps>(
  'Broadcast',
  async () => (await import('../../broadcast/page/BroadcastPage.tsx')).default,
);

const AboutScreen = onDemand<AboutScreenProps>(
  'About Ondraval',
  async () => (await import('../../council/about/AboutScreen.tsx')).default,
);

export type SignedInShellProps = {
  details: SessionDetails;
  session: SessionActions;
  memory: BroadcastMemory;
  /** Whether somebody asked for a Stop outside the page. */
  stopAsked: { asked: boolean; times: number; forget(): void };
  /**
   * True after a meeting was stopped on this device only. The Broadcast page then shows the officer
   * what is left to do.
   */
  startsOnTheBroadcast: boolean;
  /**
   * Tells the owner that the Broadcast page has been asked for, so that it can set
   * startsOnTheBroadcast back to false. While that stays true, each render opens the page again.
   */
  onBroadcastOpened: () => void;
  /**
   * A meeting to open on arrival, or null. Just the first one given is acted on while the shell is
   * mounted.
   */
  opensMeeting: OpensMeeting | null;
  /** Shown above whichever page is open. */
  notices: ReactElement | null;
};

/** The signed-in person's pages. Broadcasts go on whichever page is open. */
export function SignedInShell(props: SignedInShellProps): ReactElement | null {
  const { details, session, memory, stopAsked } = props;
  // Built afresh on each render. It starts the controller off, and is then passed to it again
  // after each render by the effect below.
  const given = {
    checkSession: (notice: string | null) => void session.checkAgain(notice),
    stopAsked,
    person: { person: details.person.id, name: details.person.name },
  };
  // Made once and kept, so that the pages and the broadcast controller hold the same object. A
  // change of account needs a new mount of the shell, as this isn't made again.
  const [vorbelsSession] = useState(() => signedInAt(details.account.uid));
  const broadcast = useController(() =>
    createSignedInBroadcast(
      {
        session: vorbelsSession,
        capture: captureForThisDevice(),
        nativeCapture: nativeCapture(),
        deviceKind: deviceKind(),
        memory,
        timers: realTimers,
        now: Date.now,
        // Wrapped in a function because performance.now fails when it is called apart from its
        // object. Date.now has no such need and is passed as it is.
        monotonicNow: () => performance.now(),
        onActive,
      },
      given,
    ),
  );
  // Has no dependency list on purpose: it runs after each render, so that the long-lived
  // controller works with the current callbacks, person and request to stop, not those of the
  // render that made it.
  useEffect(() => broadcast?.thisDevice.take(given));
  // The Broadcast page is loaded early, as the network may be gone when the officer needs it.
  useEffect(() => BroadcastPage.loadWhenIdle(), []);
  // Nothing is drawn until the controller exists, so the pages below can use it without testing
  // for null.
  return (
    broadcast && (
      <VorbelsSessionContext value={vorbelsSession}>
        <SignedInPages {...props} broadcast={broadcast} />
      </VorbelsSessionContext>
    )
  );
}

function SignedInPages(props: SignedInShellProps & { broadcast: SignedInBroadcast }): ReactElement {
  const { details, session, broadcast, notices } = props;
  const { account, person } = details;
  // The role decides which sections exist, so the list of pages can change while the shell is
  // open.
  const sections = deskSectionsFor(person.role);
  const pages = signedInPages(sections);
  const { question, mayLeave, sayWhy } = useLeaving();
  // open is the page as of this render. openNow reads it at the moment of the call, which a
  // callback that finishes minutes later needs.
  const { open, openNow, openPage, goHome } = usePageHistory(pages, mayLeave);
  const [askedFor, setAskedFor] = useState<WindowMeeting | null>(null);
  const [meetingToOpen, setMeetingToOpen] = useState<OpensMeeting | null>(null);
  // Part of the key of the open section. Raising it makes React discard the section and mount it
  // anew, with none of its old state.
  const [timesReopened, setTimesReopened] = useState(0);
  const thisDevice = useStore(broadcast.thisDevice);
  // In a browser, nothing but this tab would tell vorbels of the stop later.
  const isStopOwed = thisDevice.isStopOwed && thisDevice.fromABrowser;
  // What askBeforeThePageIsLeft returns becomes the effect's cleanup, so the question before
  // leaving goes away when the stop is no longer owed or the pages unmount.
  useEffect(() => (isStopOwed ? askBeforeThePageIsLeft() : undefined), [isStopOwed]);
  // Counts a meeting live through another system as well as any capture here that isn't idle,
  // including one that is prepared or only recording.
  const isBroadcasting =
    useStore(broadcast.anotherSystem).phase === 'live' || thisDevice.capture.phase !== 'idle';
  useBringTheBroadcastForward(props, open, isBroadcasting, () => {
    openPage(BROADCAST);
    sayWhy('theBroadcast');
  });

  // Works even when Meetings is already open: the key goes from, say, 'meetings 0' to 'meetings
  // 1', so the section mounts again and takes the new meeting and tab. Without the count it would
  // keep its state and might pass over the change.
  const openMeeting = useCallback(
    (meetingId: number, tab: OpensMeeting['tab']) => {
      setMeetingToOpen({ meetingId, tab });
      setTimesReopened((times) => times + 1);
      openPage(MEETINGS);
    },
    [openPage],
  );
  const { opensMeeting } = props;
  const hasOpenedIt = useRef(false);
  // The ref makes this happen once, so that a later render or a new openMeeting doesn't pull the
  // person back to a meeting they have left.
  useEffect(() => {
    if (!opensMeeting || hasOpenedIt.current) return;
    hasOpenedIt.current = true;
    openMeeting(opensMeeting.meetingId, opensMeeting.tab);
  }, [opensMeeting, openMeeting]);
  // Set during the render and not in an effect, so React renders again before it draws the
  // children. It can't loop, as the value is null the next time. Without it, coming back to
  // Meetings later would open the old meeting once more; the line below does the same for a
  // meeting that was to be broadcast.
  if (meetingToOpen && open !== MEETINGS) setMeetingToOpen(null);
  if (askedFor && open !== BROADCAST) setAskedFor(null);

  // The note is optional, so this can be passed where a callback takes none. void drops the
  // promise, as callers don't wait for the check.
  const checkKeepingThePage = (note: string | null = null) =>
    void session.checkKeepingThePage(note);
  // Undefined on Home, Broadcast, Council and About, which are drawn by their own branches below.
  const section = sections.find(({ name }) => name === open);
  // Starts the open section afresh, without the meeting it may have been opened on.
  function openAgain(): void {
    setMeetingToOpen(null);
    setTimesReopened((times) => times + 1);
  }

  return (
    <AppShell
      councilTitle={councilTitle(account)}
      pages={
        <PageRail
          pages={pages}
          open={open}
          onOpen={openPage}
          onOpenAgain={() => {
            // Pressing the rail's entry for the open page restarts a section and does nothing on
            // other pages. mayLeave is asked first, as a restart loses what the section holds just
            // as leaving does.
            if (section && mayLeave(openAgain)) openAgain();
          }}
        />
      }
      notices={notices}
    >
      {open === HOME && (
        <HomeScreen
          details={details}
          capture={thisDevice.capture.phase}
          sendingNotices={thisDevice.sendingNotices}
          recordingsToLookAt={
            thisDevice.capture.phase === 'idle' ? thisDevice.recordingsToLookAt : 0
          }
          onLookAtTheRecordings={() => {
            broadcast.thisDevice.actions.showTheRecordings(null);
            openPage(BROADCAST);
          }}
          onBroadcastThis={(meeting) => {
            // Stored along with the move to the Broadcast page. If that move is refused, the check
            // during the next render clears it, since the open page is still another one.
            setAskedFor(meeting);
            openPage(BROADCAST);
          }}
          onOpenPage={openPage}
          onCheckSession={checkKeepingThePage}
          onSignOut={() => signOutAfterTheStop(broadcast, session)}
        />
      )}
      {open === BROADCAST && (
        <BroadcastPage
          council={account}
          broadcast={broadcast}
          askedFor={askedFor}
          onAskedForDone={() => setAskedFor(null)}
          onOpenMeeting={openMeeting}
          onCheckSession={() => void session.checkAgain()}
          onBack={goHome}
        />
      )}
      {open === COUNCIL && (
        <CouncilScreen
          council={account}
          onBack={goHome}
          onImported={(recording) => {
            // Copying a recording takes minutes. Whoever has gone to another page meanwhile stays
            // there.
            if (openNow() !== COUNCIL) return;
            broadcast.thisDevice.actions.showTheRecordings(recording);
            broadcast.thisDevice.actions.chooseItsMeeting(recording);
            openPage(BROADCAST);
          }}
        />
      )}
      {open === 'about' && (
        <AboutScreen
          council={account.uid}
          councilName={councilTitle(account)}
          sending={isBroadcasting}
          onDeleted={() => void session.accountDeleted()}
          onSessionGone={(note) => void session.checkAgain(note)}
          onTokenChanged={checkKeepingThePage}
          onBack={goHome}
        />
      )}
      {section && (
        <section.Screen
          key={`${section.name} ${timesReopened}`}
          details={details}
          opensMeeting={section.name === MEETINGS ? meetingToOpen : null}
          onCheckSession={checkKeepingThePage}
          onBack={goHome}
        />
      )}
      {question}
    </AppShell>
  );
}

/**
 * Signs out once vorbels has been told of a Stop: without the sign-in, nothing on this device could
 * tell it, and the meeting would stay on air there.
 */
async function signOutAfterTheStop(
  { thisDevice, anotherSystem }: SignedInBroadcast,
  session: SessionActions,
): Promise<void> {
  // The other system is waited for first, and its phase is kept for the message at the end. This
  // device is looked at second, so that its capture and any owed stop are as recent as can be when
  // they are used.
  const { phase } = await whenItIs(anotherSystem, ({ busy }) => busy === null);
  // While a browser gets a meeting ready, it may be asking for the microphone, and nobody answers.
  const { capture, isStopOwed } = await whenItIs(
    thisDevice,
    ({ busy, fromABrowser }) => busy === null || (busy === 'preparing' && fromABrowser),
  );
  // What was under way may have been a new broadcast.
  if (capture.phase !== 'idle') return;
  // One message at most goes with the sign-out. A meeting still live through the other system
  // comes before a stop that vorbels hasn't been told of, and with neither the message is null.
  const notTold = isStopOwed ? MESSAGE_STOP_NOT_TOLD_SIGN_IN : null;
  await session.signOut(phase === 'live' ? MESSAGE_STILL_ON_AIR : notTold);
}

/**
 * The order here is the order handed to the rail. The names are also the ones that the history
 * accepts as pages, so a page missing from this list can't be stayed on.
 */
function signedInPages(sections: readonly RailPage[]): RailPage[] {
  return [
    { name: HOME, label: 'Home' },
    { name: BROADCAST, label: 'Broadcast' },
    ...sections,
    { name: COUNCIL, label: 'Council', atTheFoot: true },
    { name: 'about', label: 'About', atTheFoot: true },
  ];
}

function usePageHistory(pages: readonly RailPage[], mayLeave: (leave: () => void) => boolean) {
  // The history is created once, but the pages can change with the role. Its test for a page reads
  // this ref, which is refreshed on each render, and so sees the current list and not the first.
  const names = useRef<readonly string[]>([]);
  names.current = pages.map(({ name }) => name);
  // Made on the first render and then kept, so it holds on to the mayLeave of that render. That
  // function has to go on working for as long as the pages are mounted.
  const [history] = useState(() =>
    createPageHistory({
      history: window.history,
      // Returns the function that removes the listener, so that whoever starts listening can also
      // stop.
      onMoved(listener) {
        window.addEventListener('popstate', listener);
        return () => window.removeEventListener('popstate', listener);
      },
      isAPage: (name) => names.current.includes(name),
      mayLeave,
    }),
  );
  useEffect(() => {
    history.begin();
    // Handed to React as the cleanup, so it pairs with begin when the component unmounts.
    return history.end;
  }, [history]);
  const open = useStore(history);
  // The open page can disappear when the person's role changes.
  const isThere = names.current.includes(open);
  useEffect(() => {
    if (!isThere) history.goHome();
  }, [isThere, history]);
  // The functions are passed on without their object, so none of them may rely on this.
  // Remembering the result keeps it the same until the open page changes.
  return useMemo(
    () => ({
      open,
      openNow: history.state,
      openPage: history.open,
      goHome: history.goHome,
    }),
    [open, history],
  );
}

/** Opens the Broadcast page when something there needs the officer. */
function useBringTheBroadcastForward(
  props: SignedInShellProps & { broadcast: SignedInBroadcast },
  open: string,
  isBroadcasting: boolean,
  openTheBroadcast: () => void,
): void {
  const { startsOnTheBroadcast, onBroadcastOpened, broadcast } = props;
  const { lostMeeting, question, stopAsked, problem } = useStore(broadcast.thisDevice);
  const needsTheOfficer = lostMeeting !== null || question !== null;
  // The officer may have left an earlier one unanswered for another page.
  const timesStopAsked = stopAsked ? props.stopAsked.times : 0;
  // Starts as if nothing had happened yet, so a question, lost meeting, request to stop or problem
  // that is already there on arrival counts as new and opens the page.
  const before = useRef<{
    hasBroadcast: boolean;
    needsTheOfficer: boolean;
    timesStopAsked: number;
    problem: string | null;
  }>({
    hasBroadcast: false,
    needsTheOfficer: false,
    timesStopAsked: 0,
    problem: null,
  });
  // Runs after each render and compares with what the last run saw. Most conditions look for a
  // change, so an officer who leaves the Broadcast page with a question unanswered isn't brought
  // back by the next render.
  useEffect(() => {
    const last = before.current;
    // A broadcast brings the page forward the first time only, and only from Home. A request to
    // stop does so whenever its count rises: going from 1 to 2 counts even if the first is
    // unanswered. A problem does so when its text differs from the last.
    const isNeeded =
      (isBroadcasting && !last.hasBroadcast && open === HOME) ||
      (needsTheOfficer && !last.needsTheOfficer) ||
      timesStopAsked > last.timesStopAsked ||
      (problem !== null && problem !== last.problem) ||
      startsOnTheBroadcast;
    // Recorded before the page is opened, because opening it causes another render and another run
    // of this effect, which must find these already dealt with. hasBroadcast stays true once set,
    // so a second broadcast doesn't move the officer.
    before.current = {
      hasBroadcast: last.hasBroadcast || isBroadcasting,
      needsTheOfficer,
      timesStopAsked,
      problem,
    };
    if (isNeeded) openTheBroadcast();
    // Comes after the page has been asked for, as the owner may answer by withdrawing the flag
    // that led here.
    if (startsOnTheBroadcast) onBroadcastOpened();
  });
}
