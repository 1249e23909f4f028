/**
 * Controls this device's broadcasts for one council, from choosing a meeting to sending its recording.
 *
 * The capture on this device and vorbels each know a part, and either can be slow, wrong or silent.
 * `Known` (known/known.ts) is everything that the controller knows about both. It changes in three
 * ways: the capture reports a status (statusIntake.ts), a step runs (steps/steps.ts: one at a time,
 * begun by the officer or by a watch), or something is read (atVorbels/, recordings/). After each
 * change the page is drawn again, and the watches below check whether something must be done now.
 */
import type { MeetingChosen } from '../../../protocol/finishProtocol.ts';
import type { CaptureFormat } from '../../capture/deviceCapture.ts';
import type { Readable } from '../../kit/state/store.ts';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { chooseTheMeetingOf, showNothingAfter, showTheRecordings } from './known/afterThePanel.ts';
import { decideAgain, letItBeDoneAgain } from './known/decisions.ts';
import { nothingKnownYet } from './known/known.ts';
import { notePause } from './known/pause.ts';
import { showTheProblem } from './known/steps.ts';
import {
  anotherSystemHas,
  anotherSystemHolds,
  endForThisPerson,
  takeWhatIsGiven,
} from './known/toldFromOutside.ts';
import { showTheStopFromAnotherSystem, type StopFromAnotherSystem } from './steps/afterTheStop.ts';
import {
  carryOnAfterTheQuestion,
  carryOnTheBroadcast,
  lostMeetingIsOver,
  theMeetingIsOver,
  watchesAfterALoss,
  watchForALateRefusal,
} from './steps/lostBroadcast.ts';
import { ignoringFailure, isOursAnd, type Controller } from './controller.ts';
import type { BroadcastControllerParts, GivenByTheShell } from './controllerParts.ts';
import type { BroadcastControllerState, BroadcastStep } from './controllerState.ts';
import { questionFromTheDecision } from './decisions/captureQuestion.ts';
import { watchesForADecision, watchForWhatWasDecided } from './decisions/deciding.ts';
import { goLive } from './steps/starting.ts';
import { checkTheNetwork } from './networkCheck.ts';
import { endThePause, pause, watchesOfThePause } from './steps/pausing.ts';
import {
  cancelAfterASleep,
  cancelTheBroadcast,
  chooseFormat,
  leaveItPrepared,
  prepareTheMeeting,
  watchesWhilePrepared,
} from './steps/preparing.ts';
import { watchForTheFirstStart } from './atVorbels/firstStart.ts';
import { readTheRow, readTheRowQuietly, watchForOtherDevices } from './atVorbels/row.ts';
import {
  lookAtTheMeetingsAgain,
  refreshTheMeetings,
  watchForANewDay,
} from './atVorbels/todaysMeetings.ts';
import { readTheRecordings, watchWhileTheyAreAwaited } from './recordings/recordingsHere.ts';
import { itsMeetingIs, itsThisCouncils, sendItAnyway, takeItOff } from './recordings/answers.ts';
import { watchForTheNextNotices } from './recordings/sendingNotices.ts';
import { shownState } from './shownState.ts';
import { watchForSilence } from './atVorbels/silenceAlert.ts';
import { createStatusIntake } from './statusIntake.ts';
import { press, showTheStep, watchForAPress } from './steps/steps.ts';
import {
  endTheCaptureKeepingItPrepared,
  startTheCaptureAgain,
  stop,
  stopElsewhere,
  watchesForAStop,
} from './steps/stopping.ts';
import {
  readTheSwitches,
  setPublicBroadcast,
  setTranscription,
  showTheSwitchesOf,
  watchForAStreamNotStopped,
  watchForLostAnswers,
  watchWhilePublicIsOff,
} from './atVorbels/switches.ts';
import { createWatches, type Watch } from '../../kit/state/watches.ts';

export type BroadcastController = Readable<BroadcastControllerState> & {
  actions: BroadcastControllerActions;
  /** The shell calls this each time it is drawn. */
  take(given: GivenByTheShell): void;
  end(): void;
};

export type BroadcastControllerActions = {
  refresh(): void;
  broadcast(meeting: WindowMeeting): void;
  carryOn(): void;
  leaveIt(): void;
  cancel(): void;
  start(): void;
  stop(): void;
  stopLeavingOutTheUnconfirmed(): void;
  stopElsewhere(): void;
  carryOnLost(): void;
  lostMeetingIsOver(): void;
  carryOnAfterTheQuestion(): void;
  theMeetingIsOver(): void;
  startTheCaptureAgain(): void;
  stopNotWanted(): void;
  chooseInput(input: number): void;
  chooseFormat(format: CaptureFormat): void;
  checkTheNetwork(): void;
  setPublicBroadcast(on: boolean): void;
  setTranscription(on: boolean): void;
  readTheSwitchesAgain(): void;
  readTheSwitchesQuietly(): void;
  pause(): void;
  endThePause(): void;
  holdMute(): void;
  letGoOfMute(): void;
  /** Gives the capture's reason if it refused and has a sentence for the officer. */
  setAdjournmentSound(on: boolean): Promise<string | null>;
  showTheRecordings(first: string | null): void;
  backToTheMeetings(): void;
  chooseItsMeeting(recording: string): void;
  /** Gives whether it was done, like the next three. */
  sendItAnyway(recording: string): Promise<boolean>;
  takeItOff(recording: string): Promise<boolean>;
  itsMeetingIs(recording: string, meeting: MeetingChosen, release: boolean): Promise<boolean>;
  itsThisCouncils(recording: string): Promise<boolean>;
  anotherSystem: AnotherSystemActions;
};

/** What this controller does for a meeting whose sound comes from another system. */
export type AnotherSystemActions = {
  switchesFor(meeting: WindowMeeting | null): void;
  endTheCaptureKeepingItPrepared(): Promise<boolean>;
  broadcastFromThisDevice(meeting: WindowMeeting): void;
  showTheStopFromAnotherSystem(stopped: StopFromAnotherSystem): void;
  /** While the other system has the broadcast, this device carries nothing on by itself. */
  holds(isSo: boolean): void;
  /** This read also brings the page's line about other broadcasts up to date. */
  readTheRow(): Promise<ControlRow>;
};

export function createBroadcastController(
  parts: BroadcastControllerParts,
  given: GivenByTheShell,
): BroadcastController {
  const known = nothingKnownYet(given);
  const listeners = new Set<() => void>();
  const subscriptions: Promise<() => void>[] = [];
  const controller: Controller = { parts, known, changed };
  const watches = createWatches(watchesOf(controller));
  const intake = createStatusIntake(controller);
  let shown: BroadcastControllerState | null = null;
  /** The page is told once, after everything that follows from a change has begun. */
  let isSettling = false;

  function changed(): void {
    if (known.ended) return;
    const isTheOutermost = !isSettling;
    isSettling = true;
    try {
      watches.look();
    } finally {
      if (isTheOutermost) isSettling = false;
    }
    if (!isTheOutermost) return;
    shown = null;
    for (const listener of listeners) listener();
  }

  function begin(): void {
    const { capture } = parts;
    if (capture === null) return;
    subscriptions.push(capture.onStatus((status) => intake.take(status, 0)));
    ignoringFailure(readTheFirstStatus());
    if (capture.rejoin) ignoringFailure(rejoin());
    subscriptions.push(capture.onRecordingsChanged(readRecordings));
    readRecordings();
    subscriptions.push(Promise.resolve(parts.onActive(backInFront)));
    if (capture.onWaking) subscriptions.push(capture.onWaking(wake));
    for (const subscription of subscriptions) ignoringFailure(subscription);
  }

  function readRecordings(): void {
    void readTheRecordings(controller);
  }

  async function readTheFirstStatus(): Promise<void> {
    const { capture } = parts;
    const first = capture?.statusAndAge
      ? await capture.statusAndAge()
      : { status: await capture?.status(), ageMilliseconds: 0 };
    // A status that was pushed in the meantime is newer.
    if (first.status && known.firstStatus === null)
      intake.take(first.status, first.ageMilliseconds);
  }

  async function rejoin(): Promise<void> {
    await parts.capture?.rejoin?.(await parts.vorbels.sessionToken(), parts.council);
  }

  function decideAfresh(): void {
    letItBeDoneAgain(controller.known.decisions);
    decideAgain(controller.known.decisions);
    changed();
  }

  function backInFront(): void {
    decideAfresh();
    lookAtTheMeetingsAgain(controller);
  }

  function wake(): void {
    backInFront();
    void readTheRecordings(controller);
    readTheRowQuietly(controller);
    if (isOursAnd(controller, known.status, 'prepared')) void cancelAfterASleep(controller);
  }

  begin();
  return {
    state: () => (shown ??= shownState(controller)),
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    actions: actionsOf(controller),
    take(now) {
      const before = known.given;
      takeWhatIsGiven(known, now);
      const isSame =
        before.stopAsked.asked === now.stopAsked.asked &&
        before.person?.person === now.person?.person;
      if (!isSame || parts.memory.refusedAfterTheWait !== null) changed();
    },
    end() {
      endForThisPerson(known);
      known.asked.waiter?.giveUp();
      watches.end();
      intake.end();
      for (const subscription of subscriptions)
        ignoringFailure(subscription.then((stop) => stop()));
    },
  };
}

function actionsOf(controller: Controller): BroadcastControllerActions {
  const { known, parts, changed } = controller;
  const { capture } = parts;
  const { anotherSystem } = known;
  const lostMeeting = () => {
    const { last } = known.decisions;
    return last.do === 'ask' ? last.recording : null;
  };
  const pressed = (name: BroadcastStep, begin: () => Promise<void>) =>
    press(controller, name, begin);
  const question = () => questionFromTheDecision(known.decisions.last, known.status);
  /** The capture may ask another question before this answer is used. */
  const answered = (name: BroadcastStep, answer: (to: Controller) => Promise<void>) => {
    const asked = question();
    if (asked === null) return;
    pressed(name, async () => {
      if (question()?.recording === asked.recording) await answer(controller);
    });
  };
  return {
    refresh: () => void refreshTheMeetings(controller),
    broadcast: (meeting) =>
      pressed('preparing', () => prepareTheMeeting(controller, meeting, { takeOver: false })),
    carryOn() {
      const meeting = known.preparing.askingAbout;
      if (meeting === null) return;
      pressed('preparing', () => prepareTheMeeting(controller, meeting, { takeOver: true }));
    },
    leaveIt: () => leaveItPrepared(controller),
    cancel: () => pressed('cancelling', () => cancelTheBroadcast(controller)),
    start: () => pressed('starting', () => goLive(controller)),
    stop: () => void stop(controller, false),
    stopLeavingOutTheUnconfirmed: () => void stop(controller, true),
    stopElsewhere: () => pressed('stoppingElsewhere', () => stopElsewhere(controller)),
    carryOnLost() {
      const step = known.steps.now;
      if (step?.name === 'carryingOn' && step.quiet) showTheStep(controller);
      else {
        pressed('carryingOn', () => {
          const lost = lostMeeting();
          return carryOnTheBroadcast(controller, lost, { isAnswered: lost !== null });
        });
      }
    },
    lostMeetingIsOver: () =>
      pressed('endingLost', () => lostMeetingIsOver(controller, lostMeeting())),
    carryOnAfterTheQuestion: () => answered('carryingOn', carryOnAfterTheQuestion),
    theMeetingIsOver: () => answered('endingLost', theMeetingIsOver),
    startTheCaptureAgain: () => pressed('startingAgain', () => startTheCaptureAgain(controller)),
    stopNotWanted: () => known.given.stopAsked.forget(),
    chooseInput: (input) => ignoringFailure(capture?.chooseInput(input)),
    chooseFormat: (format) => chooseFormat(controller, format),
    checkTheNetwork: () => void checkTheNetwork(controller),
    setPublicBroadcast: (on) => void setPublicBroadcast(controller, on),
    setTranscription: (on) => void setTranscription(controller, on),
    readTheSwitchesAgain: () => readTheSwitches(controller, true),
    readTheSwitchesQuietly: () => readTheSwitches(controller, false),
    pause: () => pressed('pausing', () => pause(controller)),
    endThePause() {
      notePause(known.pause, { toTell: false });
      pressed('endingThePause', () => endThePause(controller));
    },
    holdMute: () => ignoringFailure(capture?.holdMute()),
    letGoOfMute: () => ignoringFailure(capture?.letGoOfMute()),
    async setAdjournmentSound(on) {
      try {
        await (on ? capture?.adjournmentSoundOn() : capture?.adjournmentSoundOff());
        return null;
      } catch (failure) {
        const isForTheOfficer = capture?.refusalsAreForTheOfficer && failure instanceof Error;
        return isForTheOfficer ? failure.message || null : null;
      }
    },
    showTheRecordings(first) {
      showTheRecordings(known.after, first);
      changed();
    },
    backToTheMeetings() {
      showNothingAfter(known.after);
      changed();
    },
    chooseItsMeeting(recording) {
      chooseTheMeetingOf(known.after, recording);
      changed();
    },
    sendItAnyway: (recording) => sendItAnyway(controller, recording),
    takeItOff: (recording) => takeItOff(controller, recording),
    itsMeetingIs: (recording, meeting, release) =>
      itsMeetingIs(controller, recording, meeting, release),
    itsThisCouncils: (recording) => itsThisCouncils(controller, recording),
    anotherSystem: {
      switchesFor(meeting) {
        anotherSystemHas(anotherSystem, meeting);
        if (meeting !== null) showTheSwitchesOf(controller, meeting.id);
        changed();
      },
      endTheCaptureKeepingItPrepared: () => endTheCaptureKeepingItPrepared(controller),
      broadcastFromThisDevice: (meeting) =>
        void prepareTheMeeting(controller, meeting, { takeOver: true }),
      showTheStopFromAnotherSystem: (stopped) => showTheStopFromAnotherSystem(controller, stopped),
      holds(isSo) {
        anotherSystemHolds(anotherSystem, isSo);
        // Problems shown from now on are about the other system's meeting.
        if (isSo) showTheProblem(known.steps, null);
        // A recording that could be carried on before may be too old now.
        decideAgain(known.decisions);
        changed();
      },
      readTheRow: () => readTheRow(controller),
    },
  };
}

/** The watches are checked in this order after each change. */
function watchesOf(controller: Controller): Watch[] {
  return [
    // A Stop comes first, so that nothing goes on air after it. What the officer pressed comes
    // before anything that begins by itself.
    ...watchesForAStop(controller),
    watchForAPress(controller),
    // A refusal changes what is decided further down.
    watchForALateRefusal(controller),
    ...watchesForADecision(controller),
    // Unfinished work of an earlier step comes before anything new.
    ...watchesAfterALoss(controller),
    ...watchesWhilePrepared(controller),
    ...watchesOfThePause(controller),
    // The next watches begin no step, so their place doesn't matter.
    watchForSilence(controller),
    watchForLostAnswers(controller),
    watchWhilePublicIsOff(controller),
    watchForAStreamNotStopped(controller),
    watchForANewDay(controller, controller.parts.timers),
    watchForOtherDevices(controller),
    watchForTheFirstStart(controller),
    watchWhileTheyAreAwaited(controller),
    watchForTheNextNotices(controller),
    // This watch is the last, because acting on a decision must follow from all of the above.
    watchForWhatWasDecided(controller),
  ];
}
