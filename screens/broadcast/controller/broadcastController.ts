/**
 * This device's broadcast of one council, from choosing the meeting to what became of its recording.
 *
 * The capture on this device and vorbels each know a part, and either can be slow, wrong or silent.
 * `Known` (known/known.ts) is all that the controller knows of both. It changes in three ways: a
 * status of the capture comes (statusIntake.ts), a step runs (steps.ts: one at a time, begun by the
 * officer or by a watch), or something is read (atVorbels/, recordings/). After each change the page is
 * shown the state afresh, and the watches below look whether something is now to be done.
 */
import type { MeetingChosen } from '../../../protocol/finishProtocol.ts';
import type { CaptureFormat } from '../../capture/deviceCapture.ts';
import type { Readable } from '../../kit/state/store.ts';
import { every } from '../../../tools/timers.ts';
import { isLiveFor, type ControlRow } from '../../../protocol/controlRow.ts';
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { chooseTheMeetingOf, showNothingAfter, showTheRecordings } from './known/afterThePanel.ts';
import { noteWhetherAStopIsTaken } from './known/askedOfTheCapture.ts';
import { decideAgain, forgetTheTry, letItBeDoneAgain, noteTheCarryOn } from './known/decisions.ts';
import { nothingKnownYet } from './known/known.ts';
import { forgetThePause, notePause } from './known/pause.ts';
import { awaitThemAfterALoss } from './known/recordings.ts';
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
  checkAgainThatItIsLive,
  lostMeetingIsOver,
  theMeetingIsOver,
} from './steps/lostBroadcast.ts';
import { ignoringFailure, isOursAnd, type Controller } from './controller.ts';
import type { BroadcastControllerParts, GivenByTheShell } from './controllerParts.ts';
import type { BroadcastControllerState, BroadcastStep } from './controllerState.ts';
import { questionFromTheDecision } from './decisions/captureQuestion.ts';
import { actOnTheDecision, decide, isTheRowFresh, needsAFreshRow } from './decisions/deciding.ts';
import { goLive } from './steps/starting.ts';
import { checkTheNetwork } from './networkCheck.ts';
import {
  endThePause,
  pause,
  tellOfThePauseAfterAll,
  tellThatItWentLivePaused,
  tellVorbelsOfThePause,
  thePauseEndedAfterAll,
} from './steps/pausing.ts';
import {
  cancelAfterASleep,
  cancelTheBroadcast,
  chooseFormat,
  leaveItPrepared,
  lookWhetherAnotherIsOnAir,
  prepareTheMeeting,
  sendTheUnprepareOwed,
} from './steps/preparing.ts';
import { readTheRow, readTheRowQuietly } from './atVorbels/row.ts';
import {
  lookAtTheMeetingsAgain,
  refreshTheMeetings,
  watchForANewDay,
} from './atVorbels/todaysMeetings.ts';
import { readTheRecordings } from './recordings/recordingsHere.ts';
import { itsMeetingIs, itsThisCouncils, sendItAnyway, takeItOff } from './recordings/answers.ts';
import { whenTheNoticesChange } from './recordings/sendingNotices.ts';
import { shownState } from './shownState.ts';
import { isLowOnAir, tellOfTheSilence } from './atVorbels/silenceAlert.ts';
import { createStatusIntake } from './statusIntake.ts';
import { beginWhatWasPressed, press, showTheStep } from './steps/steps.ts';
import {
  endTheCaptureKeepingItPrepared,
  finishTheStop,
  startTheCaptureAgain,
  stop,
  stopElsewhere,
} from './steps/stopping.ts';
import {
  meetingOfTheSwitches,
  readTheSwitches,
  readWhatWasLost,
  setPublicBroadcast,
  setTranscription,
  showTheSwitchesOf,
} from './atVorbels/switches.ts';
import { createWatches, whileSo, type Watch } from '../../kit/state/watches.ts';

const WATCHED_WHILE_PREPARED_EVERY_MILLISECONDS = 5000;
const WATCHED_ELSEWHERE_EVERY_MILLISECONDS = 10_000;
const UNPREPARED_AGAIN_AFTER_MILLISECONDS = 10_000;
const TRIED_AGAIN_AFTER_MILLISECONDS = 5000;
const AWAITED_AFTER_A_LOSS_FOR_MILLISECONDS = 30_000;
const STOP_PRESSED_FOR_MILLISECONDS = 3000;

export type BroadcastController = Readable<BroadcastControllerState> & {
  actions: BroadcastControllerActions;
  /** To be called with each drawing of the shell. */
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
  /** Gives the capture's refusal, where it has one for the officer. */
  setAdjournmentSound(on: boolean): Promise<string | null>;
  showTheRecordings(first: string | null): void;
  backToTheMeetings(): void;
  chooseItsMeeting(recording: string): void;
  /** Whether it was done, as the three after it. */
  sendItAnyway(recording: string): Promise<boolean>;
  takeItOff(recording: string): Promise<boolean>;
  itsMeetingIs(recording: string, meeting: MeetingChosen, release: boolean): Promise<boolean>;
  itsThisCouncils(recording: string): Promise<boolean>;
  anotherSystem: AnotherSystemActions;
};

/** For the controller of a meeting whose sound comes from another system. */
export type AnotherSystemActions = {
  switchesFor(meeting: WindowMeeting | null): void;
  endTheCaptureKeepingItPrepared(): Promise<boolean>;
  broadcastFromThisDevice(meeting: WindowMeeting): void;
  showTheStopFromAnotherSystem(stopped: StopFromAnotherSystem): void;
  /** While it holds the broadcast, nothing is carried on here by itself. */
  holds(isSo: boolean): void;
  /** What stands on the page of other broadcasts is then as new as what the officer is told. */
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
  /** The page is told once, when all that follows from a change has begun. */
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
    // One that was pushed meanwhile is newer.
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
  /** Another question may have come by the time that the answer is taken. */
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
        // What is told from now on is of its meeting.
        if (isSo) showTheProblem(known.steps, null);
        // What could be carried on before may be too old by now.
        decideAgain(known.decisions);
        changed();
      },
      readTheRow: () => readTheRow(controller),
    },
  };
}

/** In this order after each change. A key with the steps ended in it begins again after each step. */
function watchesOf(controller: Controller): Watch[] {
  const { known, parts } = controller;
  const { timers, memory } = parts;
  const isOurs = (phase: string) => isOursAnd(controller, known.status, phase);
  const isPausedHere = () => isOurs('live') && known.status.paused;
  /** Once no step runs, and again whenever one has ended. */
  const betweenSteps = (isSo: boolean) =>
    isSo && known.steps.now === null ? String(known.steps.ended) : null;
  const later = (milliseconds: number, then: () => void) => () => timers.after(milliseconds, then);

  return [
    {
      // Asked to quit, for one: the meeting must not go on air first.
      key: () =>
        whileSo(
          known.given.stopAsked.asked && known.steps.now?.name === 'starting' && isOurs('prepared'),
        ),
      begin: () => void stop(controller, false),
    },
    {
      // Whoever pressed it has signed out since, or loaded the page again: vorbels is still to be told.
      key: () =>
        betweenSteps(isOurs('live') && known.status.toSendAfterTheStopSeconds !== undefined),
      begin: () => void stop(controller, false),
    },
    {
      key: () => betweenSteps(known.asked.stopToShow !== null),
      begin: () => finishTheStop(controller),
    },
    {
      key: () => betweenSteps(known.steps.pressed !== null),
      begin: () => beginWhatWasPressed(controller),
    },
    {
      key: () => whileSo(known.asked.stopTaken),
      begin: later(STOP_PRESSED_FOR_MILLISECONDS, () => {
        noteWhetherAStopIsTaken(known.asked, false);
        controller.changed();
      }),
    },
    {
      key: () => whileSo(memory.refusedAfterTheWait !== null),
      begin: () => takeTheRefusal(controller),
    },

    // What this device's recordings ask for.
    {
      key: () =>
        [
          known.status.phase,
          known.status.council,
          known.status.recording,
          known.status.answerWanted !== null,
          known.recordings.toDecideOn === null ? null : known.recordings.taken,
          isTheRowFresh(known) ? known.row.taken : null,
          memory.stoppedHere.size,
          memory.stopsWaitedFor.size,
          known.decisions.asked,
        ].join(' '),
      begin: () => decide(controller),
    },
    {
      key: () => whileSo(known.recordings.awaitedAfterALoss),
      begin: later(AWAITED_AFTER_A_LOSS_FOR_MILLISECONDS, () => {
        awaitThemAfterALoss(known.recordings, false);
        controller.changed();
      }),
    },
    {
      key: () => whileSo(needsAFreshRow(controller)),
      begin() {
        readTheRowQuietly(controller);
        return every(timers, TRIED_AGAIN_AFTER_MILLISECONDS, () => readTheRowQuietly(controller));
      },
    },
    {
      key: () =>
        betweenSteps(
          known.lost.carryOnAgain && !known.anotherSystem.holds && !known.status.answerWanted,
        ),
      begin: later(
        TRIED_AGAIN_AFTER_MILLISECONDS,
        () => void carryOnTheBroadcast(controller, null, { quiet: true }),
      ),
    },
    {
      key: () =>
        betweenSteps(known.lost.checkTheQuestionAgain && known.status.answerWanted !== null),
      begin: later(TRIED_AGAIN_AFTER_MILLISECONDS, () => checkAgainThatItIsLive(controller)),
    },

    // While a meeting is prepared, or should no longer be.
    {
      key: () => whileSo(isOurs('prepared')),
      begin: () =>
        every(
          timers,
          WATCHED_WHILE_PREPARED_EVERY_MILLISECONDS,
          () => void lookWhetherAnotherIsOnAir(controller),
        ),
    },
    {
      key: () => betweenSteps(known.steps.unprepareOwed !== null),
      begin: later(
        UNPREPARED_AGAIN_AFTER_MILLISECONDS,
        () => void sendTheUnprepareOwed(controller),
      ),
    },
    {
      // The screens came back to a pause that vorbels may not know of. What is only prepared stays so:
      // another device may have taken the meeting live.
      key: () => whileSo(known.firstStatus !== null && known.row.taken > 0),
      begin() {
        const { status, firstStatus } = known;
        const row = known.row.now;
        const isLive = row !== null && isLiveFor(row, status.meetingId);
        const wasPaused = firstStatus?.phase === 'live' && firstStatus.paused;
        if (wasPaused && isPausedHere() && isLive && row.action === 'streaming') {
          void tellVorbelsOfThePause(controller, { quiet: false });
        }
      },
    },

    // On air.
    { key: () => whileSo(isLowOnAir(controller)), begin: () => tellOfTheSilence(controller) },
    { key: () => whileSo(!isOurs('live')), begin: () => forgetThePause(known.pause) },
    {
      key: () => betweenSteps(known.pause.toTell && isPausedHere()),
      begin: later(
        TRIED_AGAIN_AFTER_MILLISECONDS,
        () => void tellVorbelsOfThePause(controller, { quiet: true }),
      ),
    },
    {
      key: () => betweenSteps(known.pause.notSeen && isPausedHere()),
      begin: () => tellOfThePauseAfterAll(controller),
    },
    {
      key: () => betweenSteps(known.pause.onceEnded !== null && !known.status.paused),
      begin: () => thePauseEndedAfterAll(controller),
    },
    {
      key: () => betweenSteps(known.pause.wentLivePaused !== null),
      begin: () => tellThatItWentLivePaused(controller),
    },

    {
      key: () =>
        whileSo(
          (known.switches.publicBroadcast.answerLost || known.switches.transcription.answerLost) &&
            (isOurs('prepared') ||
              isOurs('live') ||
              (known.status.phase === 'idle' && known.anotherSystem.meeting !== null)) &&
            meetingOfTheSwitches(controller) !== null,
        ),
      begin: () => every(timers, TRIED_AGAIN_AFTER_MILLISECONDS, () => readWhatWasLost(controller)),
    },
    watchForANewDay(controller, timers),
    {
      // The page says whether another device broadcasts.
      key: () => whileSo(known.status.phase === 'idle' && !known.anotherSystem.holds),
      begin: () =>
        every(timers, WATCHED_ELSEWHERE_EVERY_MILLISECONDS, () => readTheRowQuietly(controller)),
    },
    {
      key: () => whenTheNoticesChange(controller)?.toString() ?? null,
      begin() {
        const left = (whenTheNoticesChange(controller) ?? 0) - parts.monotonicNow();
        return timers.after(left, () => controller.changed());
      },
    },
    {
      // Last, as a decision must see all that came before it.
      key: () =>
        [
          known.decisions.made,
          known.decisions.lastDone,
          known.status.phase,
          known.steps.now === null,
          known.asked.stopToShow === null,
          known.anotherSystem.holds,
        ].join(' '),
      begin: () => actOnTheDecision(controller),
    },
  ];
}

/** A broadcast that was asked to go on before the sign-in, and was refused later than anybody waited. */
function takeTheRefusal(controller: Controller): void {
  const { known, parts } = controller;
  const refused = parts.memory.refusedAfterTheWait;
  if (refused === null) return;
  parts.memory.refusedAfterTheWait = null;
  if (known.decisions.alreadyTried.has(refused.recording)) {
    forgetTheTry(known.decisions, refused.recording);
    noteTheCarryOn(known.decisions, refused.recording);
    decideAgain(known.decisions);
  }
  showTheProblem(known.steps, refused.message);
}
