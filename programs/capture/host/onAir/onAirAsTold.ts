/** The word that the officer is told about a live meeting, and what is kept of how it changed. */
import { NOT_ACKNOWLEDGED_TROUBLE } from '../../sending/sendingTroubles.ts';
import { endTheLoss, hearUntil } from '../broadcast/connectionAsTold.ts';
import { ANSWER_FRESH_FOR_MILLISECONDS, judgeOnAir } from '../../onAir/onAirJudge.ts';
import { lateTicksAreSaid } from '../broadcast/heardFromVorbels.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import { seeOnAirChange } from '../broadcast/seenSinceGoingLive.ts';
import { tellOnAir } from '../broadcast/standing.ts';
import { MILLISECONDS_IN_A_TICK, type Host } from '../host.ts';
import { timeSince } from '../losses/clocks.ts';

/**
 * Runs on changes of the link and on answers from vorbels. It first notes how far listeners have
 * heard the meeting, then judges, then ends a loss if the result is 'onAir'. A status that stays
 * the same is neither logged nor counted as a change.
 */
export function judgeWhatTheOfficerIsTold(host: Host, broadcast: HostBroadcast): void {
  const atClock = host.parts.wallClockMilliseconds();
  // The moment moves on only while listeners are taken to hear the meeting, so in a loss it stays
  // where the sound was last known to arrive.
  if (listenersHearIt(host, broadcast)) hearUntil(broadcast.connection, atClock);
  // The time since going live starts afresh when a pause ends. With 600 ticks live and a pause
  // that ended 3 ticks ago, 3 ticks count; with no ended pause the null becomes Infinity and the
  // 600 stand.
  const judged = judgeOnAir({
    connectedToWowza: broadcast.connection.link === 'connected',
    connectionNeitherUpNorFailedYet: !broadcast.connection.cameUpOrFailed,
    millisecondsConnected: broadcast.connection.ticksConnected * MILLISECONDS_IN_A_TICK,
    millisecondsSinceGoLive:
      Math.min(broadcast.ticksLive, broadcast.instead.ticksSinceThePauseEnded ?? Infinity) *
      MILLISECONDS_IN_A_TICK,
    lastAnswer: broadcast.heard.lastStreamAnswer?.answer ?? null,
    millisecondsSinceLastAnswer: ageOfTheLastAnswer(host, broadcast),
    vorbelsStillHasTheMeeting: broadcast.heard.stillHasTheMeeting,
    pausedOnThisDevice: broadcast.instead.paused !== null,
  });
  if (judged !== broadcast.onAir) {
    // The change is recorded before tellOnAir, while broadcast.onAir still holds the old status.
    seeOnAirChange(broadcast.sinceGoingLive, broadcast.onAir, judged, broadcast.ticksLive);
    tellOnAir(broadcast, judged);
    host.parts.log(`on air status: ${judged}`);
  }
  if (judged !== 'onAir') return;
  // Only a meeting judged on air ends a loss; a link that is merely up does not. Null means that
  // there was no loss to end, so nothing is logged.
  const lostForSeconds = endTheLoss(broadcast.connection, atClock);
  if (lostForSeconds !== null) {
    host.parts.log(`back on air after ${lostForSeconds} s without the connection`);
  }
}

/** A connection whose line is dead seems to be up for minutes, and one after a sleep for seconds. */
function listenersHearIt(host: Host, { connection, sleep }: HostBroadcast): boolean {
  // All three must hold: no loss running, no sleep suspected or being dealt with, and no trouble
  // from the core about sound that is sent but not acknowledged.
  const isAcknowledged = !host.core.status().troubles.includes(NOT_ACKNOWLEDGED_TROUBLE);
  return connection.lost === null && sleep.state === 'settled' && isAcknowledged;
}

/** By the ticks and by the clocks, whichever makes it older. */
function ageOfTheLastAnswer(host: Host, broadcast: HostBroadcast): number {
  const byTheTicks = broadcast.heard.ticksSinceLastStreamAnswer * MILLISECONDS_IN_A_TICK;
  const last = broadcast.heard.lastStreamAnswer;
  // Without an answer there is no moment for the clocks to measure from, so the ticks alone give
  // the age.
  if (last === null) return byTheTicks;

  const age = timeSince(host.parts, last.cameAt);
  // Take 7 ticks of 1000 ms since the answer and 9500 ms by the clocks: the ticks are 2500 ms
  // behind, more than one tick, and 9500 ms is returned. Being behind by one tick or less is
  // ordinary and isn't logged.
  const ticksBehind = age.byTheClocks - byTheTicks;
  const isStaleByTheClocksAlone =
    age.byTheClocks > ANSWER_FRESH_FOR_MILLISECONDS && ticksBehind > MILLISECONDS_IN_A_TICK;
  // The flag keeps this line from being logged again at each judging while the same answer grows
  // older.
  if (isStaleByTheClocksAlone && !broadcast.heard.lateTicksSaid) {
    lateTicksAreSaid(broadcast.heard);
    host.parts.log(
      `vorbels' last answer came ${age.byTheMonotonicClock} ms ago by the monotonic clock and ${age.byTheWallClock} ms ago by the wall clock, but ${broadcast.heard.ticksSinceLastStreamAnswer} ticks ago: ticks late or missed, the ticks ${ticksBehind} ms behind the clocks, so it is no longer taken as fresh`,
    );
  }
  // The larger age is returned whether or not it was logged, so late ticks can't make an old
  // answer look fresh.
  return Math.max(byTheTicks, age.byTheClocks);
}
