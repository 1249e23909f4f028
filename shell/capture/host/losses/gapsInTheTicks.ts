/**
 * Finds the sleeps that nobody told of: ticks that stopped for long by the calendar clock. One is
 * acted on at once only where no connection to Wowza is working. A working connection is left
 * alone, and the gap is kept in mind until the connection has lived through it or is found closed.
 */
import { noteAGapInTheTicks, theGapWasLivedThrough } from '../../../recordings/noteOperations.ts';
import { endThePart, meetingKnownToBeGoingOn, writeTheNotes } from '../broadcastSteps.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import type { Host } from '../host.ts';
import { TICKS_STOPPED_AFTER_MILLISECONDS } from './clocks.ts';
import { computerIsBack, sleepFound } from './sleeps.ts';

const TICKS_A_GAP_IS_KEPT_IN_MIND = 60;

/** Before the core's tick, so that a sleep is found before the link can make another try. */
export function lookForAGapInTheTicks(host: Host): void {
  const before = host.lastTickClock;
  const now = host.parts.wallClockMilliseconds();
  host.lastTickClock = now;
  const under = host.broadcast;
  if (under === null || under.endingBecause !== null) return;
  if (now - before <= TICKS_STOPPED_AFTER_MILLISECONDS) {
    keepTheGapInMind(host, under);
    return;
  }
  const { log } = host.parts;
  log(
    `the ticks stopped for ${now - before} ms by the calendar clock: the computer may have slept, or this process was held`,
  );
  if (under.asleepSince !== null) {
    computerIsBack(host, under, now);
    return;
  }
  if (under.phase === 'resuming' || host.capture.status().link !== 'connected') {
    sleepFound(host, under, { lostAtClock: before, backAtClock: now, toldBy: 'ticks' });
    return;
  }
  log(
    "the connection to Wowza is still up, so it is left alone; what is recorded from now waits to be known as the meeting's",
  );
  // First of all: every write says that the capture ran, which would hide the gap from the next.
  if (under.recording !== null) noteAGapInTheTicks(under.recording.notes, before);
  if (under.phase === 'live') {
    endThePart(host, under);
    under.loss ??= { partsBegun: [] };
  }
  under.gapSeen = { lostAtClock: before, backAtClock: now, ticksSince: 0 };
  void writeTheNotes(under);
}

function keepTheGapInMind(host: Host, under: BroadcastUnderWay): void {
  if (under.gapSeen === null) return;
  under.gapSeen.ticksSince += 1;
  if (under.gapSeen.ticksSince < TICKS_A_GAP_IS_KEPT_IN_MIND) return;
  host.parts.log(
    `the connection to Wowza has worked for ${TICKS_A_GAP_IS_KEPT_IN_MIND} ticks since the gap: it lived through it, and what was recorded since is the meeting's`,
  );
  under.gapSeen = null;
  if (under.phase !== 'live') return;
  if (under.recording !== null) theGapWasLivedThrough(under.recording.notes);
  meetingKnownToBeGoingOn(under);
  void writeTheNotes(under);
}
