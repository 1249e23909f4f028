/** Notices ticks that came late: vorbels's answers are then older than the count of ticks says. */
import { forgetTheAnswers } from '../broadcast/heardFromVorbels.ts';
import type { Host } from '../host.ts';
import { readTheClocks } from './clocks.ts';

/** A tick is due every second, and a busy computer delays one by tenths of a second at most. */
const TICKS_MISSED_AFTER_MILLISECONDS = 2000;

/** Withdraws On air after missed ticks, until vorbels answers again; nothing is reconnected. */
export function lookAtTheClocks(host: Host): void {
  const now = readTheClocks(host.parts);
  const monotonicGap = now.monotonicMilliseconds - host.lastLook.monotonicMilliseconds;
  const wallClockGap = now.wallClockMilliseconds - host.lastLook.wallClockMilliseconds;
  host.lastLook = now;
  if (Math.max(monotonicGap, wallClockGap) <= TICKS_MISSED_AFTER_MILLISECONDS) return;

  host.ticksMissedFound += 1;
  const broadcast = host.broadcast;
  if (broadcast === null || broadcast.ending.because !== null) return;
  host.parts.log(
    `${monotonicGap} ms by the monotonic clock and ${wallClockGap} ms by the wall clock since the last tick, question or answer, where a tick is due every second: ticks late or missed, the computer slept or this process was held, so vorbels' last answer is no longer taken as fresh`,
  );
  forgetTheAnswers(broadcast.heard);
}
