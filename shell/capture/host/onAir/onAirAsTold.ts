/** The word that the officer is told about a live meeting, and what is kept of how it changed. */
import type { OnAirJudgement } from '../../../../protocol/captureProtocol.ts';
import { ANSWER_FRESH_FOR_MILLISECONDS, judgeOnAir } from '../../onAir/onAirJudge.ts';
import type { HostBroadcast, SeenSinceGoingLive } from '../broadcast/hostBroadcast.ts';
import { MILLISECONDS_IN_A_TICK, type Host } from '../host.ts';
import { timeSince } from '../losses/clocks.ts';

export function judgeWhatTheOfficerIsTold(host: Host, broadcast: HostBroadcast): void {
  const judged = judgeOnAir({
    connectedToWowza: broadcast.link === 'connected',
    connectionNeitherUpNorFailedYet: !broadcast.connectionCameUpOrFailed,
    millisecondsConnected: broadcast.ticksConnected * MILLISECONDS_IN_A_TICK,
    millisecondsSinceGoLive:
      Math.min(broadcast.ticksLive, broadcast.ticksSinceThePauseEnded ?? Infinity) *
      MILLISECONDS_IN_A_TICK,
    lastAnswer: broadcast.lastStreamAnswer?.answer ?? null,
    millisecondsSinceLastAnswer: ageOfTheLastAnswer(host, broadcast),
    vorbelsStillHasTheMeeting: broadcast.vorbelsStillHasTheMeeting,
    pausedOnThisDevice: broadcast.paused !== null,
  });
  if (judged !== broadcast.onAir) {
    noteTheChangeOfOnAir(broadcast.sinceGoingLive, broadcast.onAir, judged, broadcast.ticksLive);
    broadcast.onAir = judged;
    broadcast.ticksAsItIs = 0;
    host.parts.log(`on air status: ${judged}`);
  }
  if (judged === 'onAir' && broadcast.lost !== null) {
    const atClock = host.parts.wallClockMilliseconds();
    const lostForSeconds = Math.max(Math.floor((atClock - broadcast.lost.atClock) / 1000), 0);
    broadcast.backOnAir = { atClock, lostForSeconds };
    broadcast.lost = null;
    host.parts.log(`back on air after ${lostForSeconds} s without the connection`);
  }
}

/** By the ticks and by the clocks, whichever makes it older. */
function ageOfTheLastAnswer(host: Host, broadcast: HostBroadcast): number {
  const byTheTicks = broadcast.ticksSinceLastStreamAnswer * MILLISECONDS_IN_A_TICK;
  const last = broadcast.lastStreamAnswer;
  if (last === null) return byTheTicks;

  const age = timeSince(host.parts, last.cameAt);
  const ticksBehind = age.byTheClocks - byTheTicks;
  const isStaleByTheClocksAlone =
    age.byTheClocks > ANSWER_FRESH_FOR_MILLISECONDS && ticksBehind > MILLISECONDS_IN_A_TICK;
  if (isStaleByTheClocksAlone && !last.lateTicksSaid) {
    last.lateTicksSaid = true;
    host.parts.log(
      `vorbels' last answer came ${age.byTheMonotonicClock} ms ago by the monotonic clock and ${age.byTheWallClock} ms ago by the wall clock, but ${broadcast.ticksSinceLastStreamAnswer} ticks ago: ticks late or missed, the ticks ${ticksBehind} ms behind the clocks, so it is no longer taken as fresh`,
    );
  }
  return Math.max(byTheTicks, age.byTheClocks);
}

function noteTheChangeOfOnAir(
  seen: SeenSinceGoingLive,
  before: OnAirJudgement | null,
  judged: OnAirJudgement,
  secondsLive: number,
): void {
  if (before === 'onAir') seen.onAirLeft.push({ judgement: judged, secondsLive });
  // Only vorbels saying that nothing arrives counts, never an answer that is merely late.
  const nothingArrives = judged === 'notReaching' || judged === 'notReachingListeners';
  if (seen.wentOnAir && nothingArrives) seen.timesNotReachingAfterOnAir += 1;
  if (judged === 'onAir') seen.wentOnAir = true;
}
