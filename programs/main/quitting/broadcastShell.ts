/**
 * Nothing that is under way is cut short by accident: a broadcast, or a recording being sent, keeps
 * the application running and the computer awake, and whoever quits meanwhile is asked first.
 *
 * Every quit comes through `quitAsked`, and is held there until the shell itself quits:
 *
 *     notAsked ──────── nothing is kept, or the send may be cut ──────────▶ writingTheStops
 *        │                                                                   │ written, or 5 s
 *        └─ stop and quit ─▶ afterTheStop ─ idle, and the page is done ─▶ ───┘      ▼
 *                                                                            goingThrough
 *
 * A quit asked for while the page still tells vorbels of an earlier Stop waits in afterTheStop too,
 * and goes on at once when it is asked for again. The last thing that writingTheStops waits for is the
 * answer about an update. Whoever opens the application again in that state takes the quit back to
 * notAsked, as does a broadcast that begins, or that the officer chooses not to stop. Anything may
 * happen while an answer or a timer is waited for, so each looks at the state afresh.
 */
import type { CapturePhase, CaptureStatus } from '../../../protocol/captureProtocol.ts';
import type { DesktopPlatform } from '../../../protocol/bridge.ts';
import { messageOf } from '../../shared/errors.ts';
import { realTimers, settledWithin, type Timers } from '../../../tools/timers.ts';
import {
  broadcastQuitQuestion,
  SENDING_QUIT_QUESTION,
  STILL_BROADCASTING,
  STILL_SENDING,
  stillBroadcastingBody,
  stillSendingBody,
  UNSAVED_WORK_QUESTION,
  type QuitQuestion,
  type TrayAction,
} from './quittingSentences.ts';
import {
  createFollowerOfWhatIsKept,
  isUnderWay,
  keptFor,
  type FollowerParts,
} from './whatIsKept.ts';

export type BroadcastShell = {
  /** Called with each status of the capture, and with the idle one once its process has ended. */
  statusChanged(status: Pick<CaptureStatus, 'phase'>): void;
  /** Whether a recording is being sent. */
  sendingChanged(isSending: boolean): void;
  /** Whether the finishing process will try a recording again soon. */
  runToComeBackForChanged(isOwed: boolean): void;
  /** A hidden window keeps its page running. */
  windowClosing(): 'close' | 'hide';
  quitAsked(): 'quit' | 'wait';
  /** Somebody starts the application, which runs already. */
  openedAgain(): void;
  /** Asked as the window closes, when its page would lose what somebody has changed there. */
  unsavedWorkFound(): 'leave' | 'stay';
  /** Called on a Mac only, where the application outlives its windows. */
  allWindowsClosed(): void;
  /** Windows asks before a log off, a restart or a shut down, which may yet not come. */
  sessionMayEnd(reasons: string): void;
  /** Called at a Mac's log out, restart or shut down. */
  computerGoingDown(what: string): void;
  trayPressed(action: TrayAction): void;
  trayClicked(): void;
  /** The officer chose not to stop the broadcast. */
  stopNotWanted(): void;
  /** The page is done with a Stop that was asked for outside it, whatever came of it. */
  stopFinished(): void;
  /** The capture has accepted a Stop. */
  stopTaken(): void;
  /** Whether a page that begins to listen has missed a Stop. */
  stopAskedOwed(): boolean;
};

export type BroadcastShellParts = FollowerParts & {
  readonly platform: DesktopPlatform | null;
  readonly showWindow: () => void;
  /** Shows the window without taking the focus. */
  readonly showWindowQuietly: () => void;
  readonly windowIsVisible: () => boolean;
  /** Closes the window with all that its page holds, saved or not. */
  readonly destroyWindow: () => void;
  /** True when the first button was pressed. */
  readonly askAboutQuitting: (question: QuitQuestion) => Promise<boolean>;
  /** Asks the page to stop the broadcast, if there is a page to hear it. */
  readonly raiseStopAsked: () => void;
  /** Asks the application to quit, which comes back through `quitAsked`. */
  readonly quit: () => void;
  readonly notify: (title: string, body: string) => void;
  /** Writes a line in the capture's log, which is kept when the application ends. */
  readonly note: (text: string) => void;
  /** Settles once every stop that vorbels has taken is written down. */
  readonly stopsWritten: () => Promise<unknown>;
  readonly cutTheSend: () => void;
  readonly quitGivenUp: () => void;
  /** Gives false at once when there is no update to ask about. */
  readonly askWhetherToInstall: () => Promise<boolean>;
  readonly timers?: Timers;
};

type Quit = 'notAsked' | 'afterTheStop' | 'writingTheStops' | 'goingThrough';

/** How long a quit waits, once the capture is idle, for the page to tell vorbels of the stop. */
const VORBELS_TOLD_WITHIN_MILLISECONDS = 45_000;
const STOPS_WRITTEN_WITHIN_MILLISECONDS = 5000;
/** Longer than the 45 s after which macOS itself gives up a log out. */
const COMPUTER_STAYED_UP_AFTER_MILLISECONDS = 60_000;

export function createBroadcastShell(parts: BroadcastShellParts): BroadcastShell {
  const { platform, note, log, timers = realTimers } = parts;
  const followWhatIsKept = createFollowerOfWhatIsKept(parts);
  let phase: CapturePhase = 'idle';
  let isSending = false;
  let isRunToComeBackFor = false;
  /** Whether the send was cut for a quit, which happens only once. */
  let isSendCut = false;

  let quit: Quit = 'notAsked';
  let isQuestionOpen = false;
  let waitForTheStops: object | null = null;
  let stopWaitingForThePage: (() => void) | null = null;
  /** Null unless a Mac has said that it is going down. */
  let stopWaitingForTheEnd: (() => void) | null = null;

  const stopFromOutside = { isOwed: false, isFinishedByThePage: false, isTakenByTheCapture: false };
  const closedWindow = { isHidden: false, isToldOfTheBroadcast: false, isToldOfTheSend: false };

  const kept = () => keptFor(phase, isSending);
  const isLetThrough = () => quit === 'goingThrough' || stopWaitingForTheEnd !== null;
  const isHiddenByClose = () => closedWindow.isHidden && !parts.windowIsVisible();

  function whileUnderWay(): string {
    if (kept() === 'broadcast') return ` while ${phase}`;
    return isSending ? ' while a recording is sent' : '';
  }

  function broadcastHasBegun(): void {
    stopFromOutside.isTakenByTheCapture = false;
    stopFromOutside.isFinishedByThePage = false;
    forgetTheWaitForThePage();
    if (quit !== 'afterTheStop' && quit !== 'writingTheStops') return;
    giveUpQuitting();
    log('a broadcast has begun while the app waited to quit after the last one: not quitting');
  }

  function broadcastHasEnded(phaseBefore: CapturePhase): void {
    const { isTakenByTheCapture, isFinishedByThePage } = stopFromOutside;
    stopFromOutside.isOwed = false;
    closedWindow.isToldOfTheBroadcast = false;
    if (quit !== 'afterTheStop') {
      // The page says why the broadcast ended. The officer must see that, unless the application
      // quits.
      if (isHiddenByClose() && quit !== 'goingThrough') {
        log('the broadcast ended while the window was closed: showing the window');
        parts.showWindowQuietly();
      }
      closedWindow.isHidden = false;
      const isKnownToVorbels = phaseBefore === 'live' || phaseBefore === 'resuming';
      if (isKnownToVorbels && isTakenByTheCapture && !isFinishedByThePage) waitForThePage();
    } else if (isFinishedByThePage) {
      quitAfterTheStop();
    } else {
      log(
        `the broadcast has stopped: quitting once the page has told vorbels, or in ${VORBELS_TOLD_WITHIN_MILLISECONDS} ms`,
      );
      waitForThePage();
    }
  }

  /** Ended in the middle of telling vorbels of a Stop, it would leave the meeting on air there. */
  function waitForThePage(): void {
    stopWaitingForThePage?.();
    stopWaitingForThePage = timers.after(VORBELS_TOLD_WITHIN_MILLISECONDS, () => {
      stopWaitingForThePage = null;
      if (quit === 'afterTheStop') {
        log('the page did not say vorbels was told: quitting anyway, as the officer asked');
        quitOnceTheStopsAreWritten();
      } else {
        quitIfNothingIsLeftToSend();
      }
    });
  }

  function quitAfterTheStop(): void {
    log('the broadcast has stopped and the page has told vorbels: quitting, as the officer asked');
    quitOnceTheStopsAreWritten();
  }

  /** Quits an application whose window was closed: on Windows nothing else would ever end it. */
  function quitIfNothingIsLeftToSend(): void {
    const isWaited = isRunToComeBackFor || stopWaitingForThePage !== null;
    if (kept() !== null || (platform === 'windows' && isWaited)) return;
    const wasHidden = isHiddenByClose();
    closedWindow.isHidden = false;
    if (!wasHidden || platform !== 'windows' || quit !== 'notAsked') return;
    log('the recording is no longer being sent, and the window was closed: quitting');
    quitOnceTheStopsAreWritten();
  }

  async function ask(
    question: QuitQuestion,
    answered: (isToGoAhead: boolean) => void,
  ): Promise<void> {
    isQuestionOpen = true;
    try {
      parts.showWindow();
      const isToGoAhead = await parts.askAboutQuitting(question);
      isQuestionOpen = false;
      // A window that closes under its question gives no answer to it.
      if (quit !== 'goingThrough') answered(isToGoAhead);
    } catch (error) {
      isQuestionOpen = false;
      log(`the question about quitting could not be asked: ${messageOf(error)}`);
    }
  }

  function whetherToStopTheBroadcast(isToStop: boolean): void {
    if (!isToStop) {
      log('asked to quit during a broadcast: the answer was not to quit');
    } else if (!isUnderWay(phase)) {
      quitOnceThePageIsDone();
    } else {
      quit = 'afterTheStop';
      if (stopFromOutside.isTakenByTheCapture && stopFromOutside.isFinishedByThePage) {
        log("asked to stop and quit after the page's own Stop: quitting once the capture is idle");
      } else {
        raiseStop();
      }
    }
  }

  function whetherToCutTheSend(isToCut: boolean): void {
    if (!isToCut) {
      log('asked to quit while a recording is sent: the answer was to keep sending');
      parts.quitGivenUp();
    } else if (isUnderWay(phase)) {
      log('a broadcast has begun while the question about quitting was open: not quitting');
      parts.quitGivenUp();
    } else {
      cutTheSendForTheQuit();
      quitOnceThePageIsDone();
    }
  }

  /** The page asks the officer, stops the capture and tells vorbels, as for its own Stop. */
  function raiseStop(): void {
    stopFromOutside.isOwed = true;
    stopFromOutside.isFinishedByThePage = false;
    parts.showWindow();
    parts.raiseStopAsked();
  }

  function cutTheSendForTheQuit(): void {
    if (!isSending || isSendCut) return;
    isSendCut = true;
    log(
      'quitting while a recording is sent: the send is cut, and carried on the next time Ondraval is opened',
    );
    parts.cutTheSend();
  }

  function quitOnceThePageIsDone(): void {
    if (stopWaitingForThePage === null) {
      quitOnceTheStopsAreWritten();
    } else {
      note('asked to quit while the page tells vorbels of the stop: quitting once it has');
      quit = 'afterTheStop';
    }
  }

  function quitOnceTheStopsAreWritten(): void {
    forgetTheWaitForThePage();
    if (quit !== 'writingTheStops') void waitForTheStopsAndQuit();
  }

  async function waitForTheStopsAndQuit(): Promise<void> {
    quit = 'writingTheStops';
    const thisWait = {};
    waitForTheStops = thisWait;
    const within = STOPS_WRITTEN_WITHIN_MILLISECONDS;
    const isWritten = await settledWithin(timers, within, parts.stopsWritten());
    // The quit may have been given up meanwhile, and another have begun.
    const isGivenUp = () => quit !== 'writingTheStops' || waitForTheStops !== thisWait;
    if (isGivenUp()) return;
    if (!isWritten) {
      log(`when vorbels had the stop was not written within ${within} ms: quitting anyway`);
    }
    const isToInstall = await parts.askWhetherToInstall();
    if (!isGivenUp()) quit = 'goingThrough';
    else if (!isToInstall) return;
    parts.quit();
  }

  function openedAgain(): void {
    if (quit === 'writingTheStops') {
      giveUpQuitting();
      log('opened again while a quit was on its way: not quitting');
    }
    parts.showWindow();
  }

  function giveUpQuitting(): void {
    forgetTheWaitForThePage();
    quit = 'notAsked';
    isSendCut = false;
    parts.quitGivenUp();
  }

  function forgetTheWaitForThePage(): void {
    stopWaitingForThePage?.();
    stopWaitingForThePage = null;
  }

  return {
    statusChanged(status) {
      const phaseBefore = phase;
      const wasUnderWay = isUnderWay(phaseBefore);
      phase = status.phase;
      followWhatIsKept(phase, isSending);
      if (wasUnderWay && !isUnderWay(phase)) broadcastHasEnded(phaseBefore);
      if (!wasUnderWay && isUnderWay(phase)) broadcastHasBegun();
    },
    sendingChanged(isSendingNow) {
      if (isSendingNow === isSending) return;
      isSending = isSendingNow;
      if (isSending) isSendCut = false;
      else closedWindow.isToldOfTheSend = false;
      followWhatIsKept(phase, isSending);
      if (!isSending) quitIfNothingIsLeftToSend();
    },
    runToComeBackForChanged(isOwed) {
      if (isOwed === isRunToComeBackFor) return;
      isRunToComeBackFor = isOwed;
      if (!isOwed) quitIfNothingIsLeftToSend();
    },

    windowClosing() {
      if (isLetThrough()) return 'close';
      switch (kept()) {
        case 'broadcast':
          note('the window is closed; the broadcast carries on');
          if (!closedWindow.isToldOfTheBroadcast) {
            parts.notify(STILL_BROADCASTING, stillBroadcastingBody(platform));
          }
          closedWindow.isToldOfTheBroadcast = true;
          break;
        case 'sending':
          note('the window is closed; the recording is still being sent');
          if (!closedWindow.isToldOfTheSend) {
            parts.notify(STILL_SENDING, stillSendingBody(platform));
          }
          closedWindow.isToldOfTheSend = true;
          break;
        case null:
          if (
            stopWaitingForThePage !== null &&
            (platform === 'windows' || quit === 'afterTheStop')
          ) {
            note('the window is closed; its page is still telling vorbels of the stop');
            break;
          }
          if (platform !== 'windows') {
            // The page goes with its window, and the finishing process tells vorbels in its place.
            forgetTheWaitForThePage();
            return 'close';
          }
          if (!isRunToComeBackFor) return 'close';
          note(
            'the window is closed; a recording is still to be sent, and the app quits once it has gone, or once the next try is more than a minute away',
          );
      }
      closedWindow.isHidden = true;
      return 'hide';
    },

    quitAsked() {
      if (isLetThrough()) {
        quit = 'goingThrough';
        cutTheSendForTheQuit();
        return 'quit';
      }
      if (quit === 'writingTheStops') return 'wait';
      const keptNow = kept();
      if (keptNow === null && quit === 'notAsked' && stopWaitingForThePage !== null) {
        quitOnceThePageIsDone();
      } else if (keptNow === null) {
        note('asked to quit with nothing under way: quitting once the stops in hand are written');
        quitOnceTheStopsAreWritten();
      } else if (!isQuestionOpen && keptNow === 'broadcast') {
        note(`asked to quit while ${phase}: asking first`);
        void ask(broadcastQuitQuestion(phase), whetherToStopTheBroadcast);
      } else if (!isQuestionOpen) {
        note('asked to quit while a recording is sent: asking first');
        void ask(SENDING_QUIT_QUESTION, whetherToCutTheSend);
      }
      return 'wait';
    },

    openedAgain,

    unsavedWorkFound() {
      // A Mac that goes down waits for nobody.
      if (stopWaitingForTheEnd !== null) return 'leave';
      const isQuitting = quit === 'goingThrough';
      if (isQuitting) giveUpQuitting();
      if (!isQuestionOpen) {
        void ask(UNSAVED_WORK_QUESTION, (isToBeLost) => {
          if (!isToBeLost) return;
          parts.destroyWindow();
          if (isQuitting) parts.quit();
        });
      }
      return 'stay';
    },

    allWindowsClosed() {
      if (quit !== 'goingThrough') return;
      note(
        'every window has closed while a quit went through, and the app is still running: quitting again',
      );
      parts.quit();
    },

    sessionMayEnd(reasons) {
      note(
        `Windows asks whether the session may end (${reasons})${whileUnderWay()}: nothing is changed for it`,
      );
    },

    computerGoingDown(what) {
      note(`the computer is going down (${what})${whileUnderWay()}`);
      stopWaitingForTheEnd?.();
      stopWaitingForTheEnd = timers.after(COMPUTER_STAYED_UP_AFTER_MILLISECONDS, () => {
        stopWaitingForTheEnd = null;
        // A quit that was let through and never came to its end would let every later one through.
        if (quit === 'goingThrough') giveUpQuitting();
        note(
          `the computer did not go down after all${whileUnderWay()}: Quit and closing the window ask first again`,
        );
      });
    },

    trayPressed(action) {
      if (action === 'open') openedAgain();
      else if (action === 'quit') parts.quit();
      else if (isUnderWay(phase)) raiseStop();
    },
    trayClicked() {
      if (platform === 'windows') openedAgain();
    },

    stopTaken() {
      stopFromOutside.isTakenByTheCapture = true;
    },
    stopNotWanted() {
      stopFromOutside.isOwed = false;
      if (quit !== 'afterTheStop') return;
      giveUpQuitting();
      log('the officer chose not to stop the broadcast: not quitting');
    },
    stopFinished() {
      stopFromOutside.isOwed = false;
      stopFromOutside.isFinishedByThePage = true;
      if (quit !== 'afterTheStop') {
        forgetTheWaitForThePage();
        quitIfNothingIsLeftToSend();
      } else if (!isUnderWay(phase)) {
        quitAfterTheStop();
      } else if (!stopFromOutside.isTakenByTheCapture) {
        giveUpQuitting();
        log(
          "the page's Stop is over and the capture took no Stop, so the broadcast goes on: not quitting",
        );
      }
      // Otherwise the capture is idle in a few seconds.
    },
    stopAskedOwed: () => stopFromOutside.isOwed && isUnderWay(phase),
  };
}
