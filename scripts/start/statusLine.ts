/** Puts what the officer would be told of a broadcast on one line of a terminal. */
import {
  SILENCE_DECIBELS,
  type CaptureLevel,
  type CapturePhase,
  type CaptureStatus,
  type OnAirJudgement,
} from '../../protocol/captureProtocol.ts';

const METER_WIDTH = 20;
/**
 * A peak below this that isn't yet silence gets an empty bar, though its number is still shown.
 */
const QUIETEST_SHOWN_DECIBELS = -60;

const PHASES: Record<CapturePhase, string> = {
  idle: 'Over',
  prepared: 'Getting ready',
  live: 'Live',
  resuming: 'Lost and found',
  recordingOnly: 'Recording only',
};

const ON_AIR: Record<OnAirJudgement, string> = {
  onAir: 'on air',
  starting: 'starting',
  notConfirmed: 'not confirmed',
  notReaching: 'not reaching Ondraval',
  notReachingListeners: 'not reaching listeners',
  paused: 'paused',
  noLongerLive: 'no longer live',
};

/**
 * Joins the parts with bars, as in "Live, on air | (meter) | recorded 12 s", with any warnings
 * last. Without an On air judgement the link's state stands in its place, and an idle capture gets
 * no meter.
 */
export function statusLine(status: CaptureStatus, { peak }: CaptureLevel): string {
  const { phase, onAir, link } = status;
  return [
    phase === 'idle' ? PHASES.idle : `${PHASES[phase]}, ${onAir ? ON_AIR[onAir] : link}`,
    ...(phase === 'idle' ? [] : [meter(peak)]),
    `recorded ${status.recordedSeconds} s`,
    ...status.warnings,
  ].join(' | ');
}

function meter(peak: number): string {
  if (peak <= SILENCE_DECIBELS) return `${'.'.repeat(METER_WIDTH)}  silence`;
  // The share runs from 0 at -60 dB to 1 at 0 dB: a peak of -15 gives 1 - 0.25 = 0.75, so 15 of
  // the 20 places are filled.
  const share = 1 - Math.max(peak, QUIETEST_SHOWN_DECIBELS) / QUIETEST_SHOWN_DECIBELS;
  const filled = Math.round(share * METER_WIDTH);
  return `${'#'.repeat(filled)}${'.'.repeat(METER_WIDTH - filled)} ${peak.toFixed(0).padStart(4)} dB`;
}
