/** The word that the officer is told about a live meeting, and what is kept of how it changed. */
import type { OnAirJudgement } from '../../../../protocol/captureProtocol.ts';
import { ANSWER_FRESH_FOR_MILLISECONDS, judgeOnAir } from '../../onAir/onAirJudge.ts';
import type { BroadcastUnderWay, SeenSinceGoingLive } from '../broadcastUnderWay.ts';
import { MILLISECONDS_IN_A_TICK, type Host } from '../host.ts';
import { timeSince } from '../losses/clocks.ts';

export function judgeWhatTheOfficerIsTold(host: Host, under: BroadcastUnderWay): void {
  const judged = judgeOnAir({
    connectedToWowza: under.link === 'connected',
    connectionNeitherUpNorFailedYet: !under.connectionCameUpOrFailed,
    millisecondsConnected: under.ticksConnected * MILLISECONDS_IN_A_TICK,
    millisecondsSinceGoLive:
      Math.min(under.ticksLive, under.ticksSinceThePauseEnded ?? Infinity) * MILLISECONDS_IN_A_TICK,
    lastAnswer: under.lastStreamAnswer?.answer ?? null,
    millisecondsSinceLastAnswer: ageOfTheLastAnswer(host, under),
    vorbelsStillHasTheMeeting: under.vorbelsStillHasTheMeeting,
    pausedOnThisDevice: under.paused !== null,
  });
  if (judged !== under.onAir) {
    noteTheChangeOfOnAir(under.sinceGoingLive, under.onAir, judged, under.ticksLive);
    under.onAir = judged;
    under.ticksAsItIs = 0;
    host.parts.log(`on air status: ${judged}`);
  }
  if (judged === 'onAir' && under.lost !== null) {
    const atClock = host.parts.wallClockMilliseconds();
    const lostForSeconds = Math.max(Math.floor((atClock - under.lost.atClock) / 1000), 0);
    under.backOnAir = { atClock, lostForSeconds };
    under.lost = null;
    host.parts.log(`back on air after ${lostForSeconds} s without the connection`);
  }
}

/** By the ticks and by the clocks, whichever makes it older. */
function ageOfTheLastAnswer(host: Host, under: BroadcastUnderWay): number {
  const byTheTicks = under.ticksSinceLastStreamAnswer * MILLISECONDS_IN_A_TICK;
  const last = under.lastStreamAnswer;
  if (last === null) return byTheTicks;

  const age = timeSince(host.parts, last.cameAt);
  const ticksBehind = age.byTheClocks - byTheTicks;
  const isStaleByTheClocksAlone =
    age.byTheClocks > ANSWER_FRESH_FOR_MILLISECONDS && ticksBehind > MILLISECONDS_IN_A_TICK;
  if (isStaleByTheClocksAlone && !last.lateTicksSaid) {
    last.lateTicksSaid = true;
    host.parts.log(
      `vorbels' last answer came ${age.byTheMonotonicClock} ms ago by the monotonic clock and ${age.byTheWallClock} ms ago by the wall clock, but ${under.ticksSinceLastStreamAnswer} ticks ago: ticks late or missed, the ticks ${ticksBehind} ms behind the clocks, so it is no longer taken as fresh`,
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
