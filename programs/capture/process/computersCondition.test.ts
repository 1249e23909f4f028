import { expect, test } from 'vitest';
import { keepTheCondition } from './computersCondition.ts';

test('only what is whole is believed, and only a change is logged', () => {
  const lines: string[] = [];
  const keeper = keepTheCondition((line) => void lines.push(line));
  const good = { onBattery: true, batteryPercent: 50, thermalState: null };
  const bad = [
    { ...good, batteryPercent: 101 },
    { ...good, batteryPercent: 50.5 },
    { ...good, thermalState: 'unknown' },
    { batteryPercent: 50, thermalState: null },
  ];
  for (const message of [...bad, good, { ...good }]) keeper.take(message);
  keeper.take({ ...good, batteryPercent: 49, thermalState: 'serious', more: 'than is read' });
  expect(keeper.now()).toEqual({ onBattery: true, batteryPercent: 49, thermalState: 'serious' });
  const says = "the main process says the computer's condition is: on battery yes, the battery at";
  expect(lines).toEqual([
    ...bad.map(() => 'a condition message that is not one was ignored'),
    `${says} 50 %, the thermal state not known`,
    `${says} 49 %, the thermal state serious`,
  ]);
});
