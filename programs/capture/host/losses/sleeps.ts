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
  confirmEveryPart,
  notePowerEventsTakenIn,
  noteTheComputerIsBack,
  noteWhatTheCaptureWasToldOf,
} from '../../../recordings/noteOperations.ts';
import { tellOfTheLink } from '../broadcast/connectionAsTold.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import {
  comeBack,
  fallAsleep,
  lostRecently,
  oweItsWaking,
  settleTheSleep,
  takeItsWaking,
} from '../broadcast/lastSleep.ts';
import {
  endThePart,
  stopRecordingTheRoom,
  theRoomIsHeardAgain,
  theRoomWasLost,
  writeTheNotes,
} from '../broadcast/recordingUnderWay.ts';
import { becomeResuming } from '../broadcast/standing.ts';
import { endBecause } from '../course/ending.ts';
import { stateInWords, type Host } from '../host.ts';
import { TICKS_STOPPED_AFTER_MILLISECONDS, timeInWords } from './clocks.ts';
import { tellTheScreens } from '../status.ts';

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
  const broadcast = host.broadcast;
  if (broadcast === null && host.choosingTheSource) {
    host.powerWhileStarting.push({ event, atClock, number });
    return;
  }
  // The event lies before the next meeting, whatever becomes of this one.
  host.powerEventsKnown = Math.max(host.powerEventsKnown, number);
  // While a broadcast ends, its notes do not take the event in: if the meeting is carried on after
  // all, that leads to a question.
  if (broadcast === null || broadcast.ending.because !== null) return;
  if (broadcast.recording !== null) notePowerEventsTakenIn(broadcast.recording.notes, number);

  if (event === 'suspend') {
    sleepTold(host, broadcast, atClock);
  } else if (event === 'resume') {
    wakingTold(host, broadcast, atClock);
  } else if (broadcast.recording !== null) {
    // Another program may still stop the computer from going down, so the broadcast goes on.
    noteWhatTheCaptureWasToldOf(broadcast.recording.notes, 'computerGoingDown', atClock);
    void writeTheNotes(broadcast);
  }
}

function sleepTold(host: Host, broadcast: HostBroadcast, atClock: number): void {
  const question = broadcast.recording?.notes.answerWanted;
  if (question?.because === 'slept' && atClock < question.backAtClock) {
    // The sleep is told of late: the first tick after the waking, or the start, has dealt with it.
    oweItsWaking(broadcast.sleep);
    return;
  }
  const ticksStoppedAt = whenTheTicksStopped(host, broadcast);
  // A computer that was asleep too soon tells of it as it wakes.
  const isTimedLate = atClock - ticksStoppedAt > TICKS_STOPPED_AFTER_MILLISECONDS;
  const lostAtClock = isTimedLate ? ticksStoppedAt : atClock;
  sleepFound(host, broadcast, { lostAtClock, backAtClock: null, toldBy: 'suspend' });
}

function wakingTold(host: Host, broadcast: HostBroadcast, atClock: number): void {
  const { sleep } = broadcast;
  const wasOwed = takeItsWaking(sleep);
  const ticksStoppedAt = whenTheTicksStopped(host, broadcast);
  const endsAnotherSleep = atClock - ticksStoppedAt > TICKS_STOPPED_AFTER_MILLISECONDS;
  if (sleep.state === 'asleep') {
    computerCameBack(host, broadcast, atClock);
  } else if (wasOwed && !endsAnotherSleep && broadcast.recording !== null) {
    noteTheComputerIsBack(broadcast.recording.notes, atClock);
    void writeTheNotes(broadcast);
  } else {
    const lostAtClock = Math.min(ticksStoppedAt, atClock);
    sleepFound(host, broadcast, { lostAtClock, backAtClock: atClock, toldBy: 'waking' });
  }
}

/**
 * The first tick after the waking may have renewed `lastTickClock`; the sleep that it suspected then
 * keeps when the ticks had stopped.
 */
function whenTheTicksStopped({ lastTickClock }: Host, { sleep }: HostBroadcast): number {
  return sleep.state === 'suspected' ? sleep.lostAtClock : lastTickClock;
}

export function sleepFound(
  host: Host,
  broadcast: HostBroadcast,
  { lostAtClock, backAtClock, toldBy }: SleepFound,
): void {
  const { log } = host.parts;
  if (broadcast.phase === 'recordingOnly') {
    log(
      `a sleep found (${toldBy}) while recording the room only: the part is ended, and recording carries on`,
    );
    endThePart(host.core, broadcast);
    tellTheScreens(host);
    return;
  }
  if (broadcast.phase === 'prepared' || broadcast.recording === null) {
    log(`a sleep found (${toldBy}) while the broadcast is only prepared`);
    endBecause(host, broadcast, 'sleptWhilePrepared');
    return;
  }
  const { notes } = broadcast.recording;
  if (toldBy !== 'ticks') noteWhatTheCaptureWasToldOf(notes, 'sleep', lostAtClock);
  const { because } = askForAnAnswer(notes, 'slept', lostAtClock, backAtClock ?? lostAtClock);
  log(
    `a sleep found (${toldBy}), lost at ${timeInWords(lostAtClock)}: nothing is sent until someone answers (${because})`,
  );
  // The link may be open while resuming too: the answer to the question may just have opened it.
  if (host.core.status().link !== 'closed') void host.core.stopSending();
  if (broadcast.phase === 'live') {
    broadcast.watch.stopWatching();
    becomeResuming(broadcast);
    tellOfTheLink(broadcast.connection, 'connecting');
    theRoomWasLost(broadcast, lostAtClock);
  }
  const wakingOwed = toldBy !== 'waking';
  fallAsleep(broadcast.sleep, { state: 'asleep', lostAtClock, backAtClock, wakingOwed });
  endThePart(host.core, broadcast);
  host.parts.showTheWindow();
  if (backAtClock !== null) {
    computerCameBack(host, broadcast, backAtClock);
    return;
  }
  void writeTheNotes(broadcast);
  tellTheScreens(host);
}

export function computerCameBack(host: Host, broadcast: HostBroadcast, backAtClock: number): void {
  const { recording, sleep } = broadcast;
  if (recording === null || sleep.state !== 'asleep') return;
  comeBack(sleep);
  // Without this the next tick would find the same sleep again.
  host.lastTickClock = Math.max(host.lastTickClock, backAtClock);
  noteTheComputerIsBack(recording.notes, backAtClock);
  endThePart(host.core, broadcast);
  const away = `the computer is back after ${backAtClock - sleep.lostAtClock} ms`;
  // A nap that follows a long sleep begins no recording: the question still waits.
  if (broadcast.recordingTheRoom && lostRecently(sleep.lostAtClock, backAtClock)) {
    host.parts.log(`${away}: the room is recorded while the question waits`);
    theRoomIsHeardAgain(broadcast, backAtClock);
  } else {
    host.parts.log(
      `${away}, or a time the clocks cannot give: nothing is recorded until someone answers`,
    );
    stopRecordingTheRoom(host.core, broadcast);
  }
  void writeTheNotes(broadcast);
  host.parts.showTheWindow();
  tellTheScreens(host);
}

/** For a meeting that is known to go on: vorbels or the officer said so, or its connection lasted. */
export function vouchForTheMeeting({ recording, sleep }: HostBroadcast): void {
  if (recording !== null) confirmEveryPart(recording.notes);
  settleTheSleep(sleep);
}
