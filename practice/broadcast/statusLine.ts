/** One broadcast on one line of a terminal. */
import type {
  BroadcastCoreStatus,
  CoreLevel,
  CorePhase,
} from '../../shell/capture/capture/broadcastCore.ts';
import { millisecondsBeforeFrame } from '../../shell/shared/sound/soundFormat.ts';

const METER_WIDTH = 20;
const QUIETEST_SHOWN_DECIBELS = -60;

const PHASES: Record<CorePhase, string> = {
  idle: 'Over',
  prepared: 'Getting ready',
  live: 'Live',
  stopping: 'Stopping',
};

export function statusLine(status: BroadcastCoreStatus, { peak }: CoreLevel): string {
  const recorded = (status.recording?.parts ?? []).reduce((sum, part) => sum + part.frames, 0);
  const troubles = status.troubles.length > 0 ? ` | ${status.troubles.join(', ')}` : '';
  return (
    `${PHASES[status.phase]}, ${status.link} | ${meter(peak)} | ` +
    `sent ${inSeconds(status.sending?.framesSent ?? 0)} | recorded ${inSeconds(recorded)}${troubles}`
  );
}

function meter(peak: number | null): string {
  if (peak === null) return `${'.'.repeat(METER_WIDTH)}  silence`;
  const share = 1 - Math.max(peak, QUIETEST_SHOWN_DECIBELS) / QUIETEST_SHOWN_DECIBELS;
  const filled = Math.round(share * METER_WIDTH);
  return `${'#'.repeat(filled)}${'.'.repeat(METER_WIDTH - filled)} ${peak.toFixed(0).padStart(4)} dB`;
}

function inSeconds(frames: number): string {
  return `${(millisecondsBeforeFrame(frames) / 1000).toFixed(1)} s`;
}
