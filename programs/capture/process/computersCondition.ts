/** The computer's battery and heat, as the main process last said them. */
import { THERMAL_STATES, type ComputerCondition } from '../../../protocol/captureProtocol.ts';
import { isOneOf } from '../../../tools/records.ts';

export type ConditionKeeper = {
  take(message: Record<string, unknown>): void;
  now(): ComputerCondition;
};

const NOTHING_KNOWN: ComputerCondition = {
  onBattery: null,
  batteryPercent: null,
  thermalState: null,
};

export function keepTheCondition(log: (line: string) => void): ConditionKeeper {
  let kept = NOTHING_KNOWN;
  return {
    take(message) {
      const condition = conditionFrom(message);
      if (condition === null) {
        log('a condition message that is not one was ignored');
        return;
      }
      const words = conditionInWords(condition);
      if (words === conditionInWords(kept)) return;
      kept = condition;
      log(`the main process says the computer's condition is: ${words}`);
    },
    now: () => kept,
  };
}

/** Null for a message that lacks a field or has one of the wrong kind. */
function conditionFrom(message: Record<string, unknown>): ComputerCondition | null {
  const { onBattery, batteryPercent, thermalState } = message;
  if (onBattery !== null && typeof onBattery !== 'boolean') return null;
  if (batteryPercent !== null && !isAPercent(batteryPercent)) return null;
  if (thermalState !== null && !isOneOf(THERMAL_STATES, thermalState)) return null;
  return { onBattery, batteryPercent, thermalState };
}

function isAPercent(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) >= 0 && Number(value) <= 100;
}

function conditionInWords({ onBattery, batteryPercent, thermalState }: ComputerCondition): string {
  const batteryUse = onBattery === null ? NOT_KNOWN : onBattery ? 'yes' : 'no';
  const charge = batteryPercent === null ? NOT_KNOWN : `${batteryPercent} %`;
  return `on battery ${batteryUse}, the battery at ${charge}, the thermal state ${thermalState ?? NOT_KNOWN}`;
}

const NOT_KNOWN = 'not known';
