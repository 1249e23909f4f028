/**
 * Finds the sleeps that nobody told of: ticks that stopped for long by the calendar clock. Such a
 * gap is acted on at once only where no connection to Wowza is working. A working connection is
 * left alone, and the gap is kept in mind until the connection has lived through it or is found
 * closed.
 */
import {
  noteAGapInTheTicks,
  noteThatTheGapWasLivedThrough,
} from '../../../recordings/noteOperations.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import { countTheTickSinceTheSleep, fallAsleep, settleTheSleep } from '../broadcast/lastSleep.ts';
import { endThePart, writeTheNotes } from '../broadcast/recordingUnderWay.ts';
import type { Host } from '../host.ts';
import { TICKS_STOPPED_AFTER_MILLISECONDS } from './clocks.ts';
import { computerCameBack, sleepFound, vouchForTheMeeting } from './sleeps.ts';

const TICKS_A_GAP_IS_KEPT_IN_MIND = 60;

/** Called before the core's tick, so that a sleep is found before the link can make another try. */
export function lookForAGapInTheTicks(host: Host): void {
  const before = host.lastTickClock;
  const now = host.parts.wallClockMilliseconds();
  host.lastTickClock = now;
  const broadcast = host.broadcast;
  if (broadcast === null || broadcast.ending.because !== null) return;
  if (now - before <= TICKS_STOPPED_AFTER_MILLISECONDS) {
    keepTheGapInMind(host, broadcast);
    return;
  }
  const { log } = host.parts;
  log(
    `the ticks stopped for ${now - before} ms by the calendar clock: the computer may have slept, or this process was held`,
  );
  if (broadcast.sleep.state === 'asleep') {
    computerCameBack(host, broadcast, now);
    return;
  }
  if (broadcast.phase === 'resuming' || host.core.status().link !== 'connected') {
    sleepFound(host, broadcast, { lostAtClock: before, backAtClock: now, toldBy: 'ticks' });
    return;
  }
  log(
    "the connection to Wowza is still up, so it is left alone; what is recorded from now waits to be known as the meeting's",
  );
  // The gap is noted before anything is written: each write says that the capture ran, which would
  // hide the gap from the next capture.
  if (broadcast.recording !== null) noteAGapInTheTicks(broadcast.recording.notes, before);
  if (broadcast.phase === 'live') endThePart(host.core, broadcast);
  fallAsleep(broadcast.sleep, {
    state: 'suspected',
    lostAtClock: before,
    backAtClock: now,
    wakingOwed: false,
  });
  void writeTheNotes(broadcast);
}

function keepTheGapInMind(host: Host, broadcast: HostBroadcast): void {
  const { sleep } = broadcast;
  if (sleep.state !== 'suspected') return;
  countTheTickSinceTheSleep(sleep);
  if (sleep.ticksSince < TICKS_A_GAP_IS_KEPT_IN_MIND) return;
  host.parts.log(
    `the connection to Wowza has worked for ${TICKS_A_GAP_IS_KEPT_IN_MIND} ticks since the gap: it lived through it, and what was recorded since is the meeting's`,
  );
  settleTheSleep(sleep);
  if (broadcast.phase !== 'live') return;
  if (broadcast.recording !== null) noteThatTheGapWasLivedThrough(broadcast.recording.notes);
  vouchForTheMeeting(broadcast);
  void writeTheNotes(broadcast);
}
