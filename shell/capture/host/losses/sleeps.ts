/**
 * What becomes of a broadcast when the computer sleeps. The meeting may end while nobody is there
 * to hear it, so nothing more is sent until someone answers whether it is still going on. The room
 * is recorded meanwhile, in a part of its own, unless the computer was away for long.
 *
 * The main process tells of a sleep and its waking, and the first tick after the waking shows them
 * too, in either order. Whichever comes first decides the sleep; the other only adds its time.
 */
import type { PowerEvent } from '../../../../protocol/captureProtocol.ts';
import {
  askForAnAnswer,
  notePowerEventsTakenIn,
  noteTheComputerIsBack,
  noteWhatTheCaptureWasToldOf,
} from '../../../recordings/noteOperations.ts';
import {
  endThePart,
  lostRecently,
  recordTheRoom,
  stopRecordingTheRoom,
  writeTheNotes,
} from '../broadcastSteps.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import { endBecause } from '../ending.ts';
import { stateInWords, type Host } from '../host.ts';
import { tellTheScreens } from '../status.ts';
import { TICKS_STOPPED_AFTER_MILLISECONDS, timeInWords } from './clocks.ts';

export type SleepFound = {
  readonly lostAtClock: number;
  /** Null while the computer is not yet back. */
  readonly backAtClock: number | null;
  readonly toldBy: 'suspend' | 'waking' | 'ticks';
};

/** `number` is that of the event's line in the power-events file. */
export function power(host: Host, event: PowerEvent, atClock: number, number: number): void {
  host.parts.log(
    `the main process says the computer's ${event}, at ${timeInWords(atClock)}, while ${stateInWords(host)}; line ${number} of its file of power events`,
  );
  const under = host.broadcast;
  if (under === null && host.choosingTheSource) {
    host.powerWhileStarting.push({ event, atClock, number });
    return;
  }
  // Not taken in while ending: if the meeting is carried on after all, its line leads to a question.
  if (under !== null && under.endingBecause !== null) return;
  host.powerEventsKnown = Math.max(host.powerEventsKnown, number);
  if (under === null) return;
  if (under.recording !== null) notePowerEventsTakenIn(under.recording.notes, number);

  if (event === 'suspend') {
    theSleepIsTold(host, under, atClock);
  } else if (event === 'resume') {
    theWakingIsTold(host, under, atClock);
  } else if (under.recording !== null) {
    // Another program may yet refuse it, so the broadcast goes on.
    noteWhatTheCaptureWasToldOf(under.recording.notes, 'computerGoingDown', atClock);
    void writeTheNotes(under);
  }
}

function theSleepIsTold(host: Host, under: BroadcastUnderWay, atClock: number): void {
  const question = under.recording?.notes.answerWanted;
  if (question?.because === 'slept' && atClock < question.backAtClock) {
    // Told late: the first tick after the waking, or the start, has decided this sleep.
    under.wakingOwed = true;
    return;
  }
  sleepFound(host, under, { lostAtClock: atClock, backAtClock: null, toldBy: 'suspend' });
}

function theWakingIsTold(host: Host, under: BroadcastUnderWay, atClock: number): void {
  const wasOwed = under.wakingOwed;
  under.wakingOwed = false;
  // The tick after the waking may have moved the last tick on, and kept when they had stopped.
  const ticksStoppedAt = under.gapSeen?.lostAtClock ?? host.lastTickClock;
  const endsAnotherSleep = atClock - ticksStoppedAt > TICKS_STOPPED_AFTER_MILLISECONDS;
  if (under.asleepSince !== null) {
    computerIsBack(host, under, atClock);
  } else if (wasOwed && !endsAnotherSleep && under.recording !== null) {
    noteTheComputerIsBack(under.recording.notes, atClock);
    void writeTheNotes(under);
  } else {
    const lostAtClock = Math.min(ticksStoppedAt, atClock);
    sleepFound(host, under, { lostAtClock, backAtClock: atClock, toldBy: 'waking' });
  }
}

export function sleepFound(
  host: Host,
  under: BroadcastUnderWay,
  { lostAtClock, backAtClock, toldBy }: SleepFound,
): void {
  const { log } = host.parts;
  if (under.phase === 'recordingOnly') {
    log(
      `a sleep found (${toldBy}) while recording the room only: the part is ended, and recording carries on`,
    );
    endThePart(host, under);
    tellTheScreens(host);
    return;
  }
  if (under.phase === 'prepared' || under.recording === null) {
    log(`a sleep found (${toldBy}) while the broadcast is only prepared`);
    endBecause(host, under, 'sleptWhilePrepared');
    return;
  }
  const { notes } = under.recording;
  if (toldBy !== 'ticks') noteWhatTheCaptureWasToldOf(notes, 'sleep', lostAtClock);
  const { because } = askForAnAnswer(notes, 'slept', lostAtClock, backAtClock ?? lostAtClock);
  log(
    `a sleep found (${toldBy}), lost at ${timeInWords(lostAtClock)}: nothing is sent until someone answers (${because})`,
  );
  // While resuming too: the answer to the question may just have opened the link.
  if (host.capture.status().link !== 'closed') void host.capture.stopSending();
  if (under.phase === 'live') {
    under.watch.stopWatching();
    under.phase = 'resuming';
    under.link = 'connecting';
    under.onAir = null;
    under.heldFromGoingLive = false;
    under.ticksAsItIs = 0;
    under.stoppedAtClock = lostAtClock;
  }
  under.gapSeen = null;
  under.loss ??= { partsBegun: [] };
  endThePart(host, under);
  under.asleepSince = lostAtClock;
  under.wakingOwed = toldBy !== 'waking';
  host.parts.showTheWindow();
  if (backAtClock !== null) {
    computerIsBack(host, under, backAtClock);
    return;
  }
  void writeTheNotes(under);
  tellTheScreens(host);
}

export function computerIsBack(host: Host, under: BroadcastUnderWay, backAtClock: number): void {
  const lostAtClock = under.asleepSince;
  if (under.recording === null || lostAtClock === null) return;
  under.asleepSince = null;
  // Else the next tick would find the same sleep again.
  host.lastTickClock = Math.max(host.lastTickClock, backAtClock);
  noteTheComputerIsBack(under.recording.notes, backAtClock);
  endThePart(host, under);
  const away = `the computer is back after ${backAtClock - lostAtClock} ms`;
  if (lostRecently(lostAtClock, backAtClock)) {
    host.parts.log(`${away}: the room is recorded while the question waits`);
    recordTheRoom(host, under, backAtClock);
    if (under.recordingTheRoom) under.beganAgainAtClock = backAtClock;
  } else {
    host.parts.log(
      `${away}, or a time the clocks cannot give: nothing is recorded until someone answers`,
    );
    stopRecordingTheRoom(host, under);
  }
  void writeTheNotes(under);
  host.parts.showTheWindow();
  tellTheScreens(host);
}
