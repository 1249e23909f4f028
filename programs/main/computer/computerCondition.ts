/**
 * Follows the computer's condition for the capture, which warns of a low battery and of heat. Only
 * changes are told.
 */
import {
  THERMAL_STATES,
  type ComputerCondition,
  type ThermalState,
} from '../../../protocol/captureProtocol.ts';
import { isOneOf } from '../../../tools/records.ts';
import { every, realTimers, type Timers } from '../../../tools/timers.ts';
import type { PowerMonitor } from '../runtime/desktopRuntime.ts';

export type ConditionFollower = {
  /** From 0 to 100, or null for not known: only the screens can read it. */
  batteryFromTheScreens(percent: number | null): void;
};

export type FollowTheConditionParts = {
  readonly platform: string;
  readonly tellTheCapture: (condition: ComputerCondition) => void;
  /** A line for the capture's log. */
  readonly note: (line: string) => void;
  readonly timers?: Timers;
};

/** A Windows computer may never tell that it has gone on battery, or off it. */
const ON_BATTERY_ASKED_EVERY_MILLISECONDS = 30_000;

/** Called once the application is ready: the power monitor can't be read before. */
export function followTheCondition(
  monitor: PowerMonitor,
  { platform, tellTheCapture, note, timers = realTimers }: FollowTheConditionParts,
): ConditionFollower {
  const isAMac = platform === 'darwin';
  let told: ComputerCondition = {
    onBattery: monitor.isOnBattery(),
    batteryPercent: null,
    thermalState: isAMac ? thermalStateIn(monitor.thermalState()) : null,
  };
  tellTheCapture(told);

  function change(changed: Partial<ComputerCondition>): void {
    const now = { ...told, ...changed };
    const isTheSame =
      now.onBattery === told.onBattery &&
      now.batteryPercent === told.batteryPercent &&
      now.thermalState === told.thermalState;
    if (isTheSame) return;
    told = now;
    tellTheCapture(now);
  }

  const askAgain = (): void => change({ onBattery: monitor.isOnBattery() });
  monitor.on('onMains', askAgain);
  monitor.on('onBattery', askAgain);
  every(timers, ON_BATTERY_ASKED_EVERY_MILLISECONDS, askAgain);
  if (isAMac) {
    monitor.on('thermalState', (state) => change({ thermalState: thermalStateIn(state) }));
  }
  monitor.on('speedLimit', (percent) =>
    note(
      `the processor's speed limit is now ${typeof percent === 'number' ? `${percent} %` : 'not said'}`,
    ),
  );

  return { batteryFromTheScreens: (batteryPercent) => change({ batteryPercent }) };
}

/** Null also for the system's own word for a state that it can't read. */
function thermalStateIn(word: unknown): ThermalState | null {
  return isOneOf(THERMAL_STATES, word) ? word : null;
}
