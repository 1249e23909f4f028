import { expect, test } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import type { PowerMonitor } from '../runtime/desktopRuntime.ts';
import { followTheCondition } from './computerCondition.ts';

test.each([
  { platform: 'darwin', atTheStart: 'fair', afterHeat: 'serious' },
  { platform: 'win32', atTheStart: null, afterHeat: null },
])('on $platform the capture hears of each change, and of nothing else', (computer) => {
  const { platform, atTheStart, afterHeat } = computer;
  const timers = createHandTimers();
  const listeners = new Map<string, Function>();
  const told: unknown[] = [];
  const notes: string[] = [];
  let isOnBattery = false;
  const monitor: PowerMonitor = {
    on: (event, listener) => void listeners.set(event, listener),
    isOnBattery: () => isOnBattery,
    thermalState: () => 'fair',
  };
  const { batteryFromTheScreens } = followTheCondition(monitor, {
    platform,
    tellTheCapture: ({ onBattery, batteryPercent, thermalState }) =>
      void told.push([onBattery, batteryPercent, thermalState]),
    note: (line) => void notes.push(line),
    timers,
  });
  timers.pass(30_000);
  isOnBattery = true;
  timers.pass(30_000);
  listeners.get('onBattery')?.();
  for (const percent of [40, 40, null]) batteryFromTheScreens(percent);
  listeners.get('thermalState')?.('serious');
  listeners.get('thermalState')?.('unknown');
  expect(told).toEqual([
    [false, null, atTheStart],
    [true, null, atTheStart],
    [true, 40, atTheStart],
    [true, null, atTheStart],
    ...(afterHeat === null
      ? []
      : [
          [true, null, afterHeat],
          [true, null, null],
        ]),
  ]);
  listeners.get('speedLimit')?.(50);
  listeners.get('speedLimit')?.();
  expect(notes).toEqual([
    "the processor's speed limit is now 50 %",
    "the processor's speed limit is now not said",
  ]);
});
