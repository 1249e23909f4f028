/*
 * Checks the rules for which warnings are in force, and the log line that tells of a change
 * between two sets of them. Each row of the table changes a few facts of a moment in which nothing
 * is wrong, and names the warnings expected, in the order shown.
 */
import { expect, test } from 'vitest';
import { changeBetween, inForce, type WarningFacts } from './warningRules.ts';

/**
 * The numbers sit exactly on the limits: 524,288,000 bytes is 500 * 1024 * 1024, and neither that
 * nor 20 percent counts as low, as both rules ask for less.
 */
const ALL_WELL: WarningFacts = {
  phase: 'live',
  input: 'read',
  troubles: [],
  readerBlockedOnWindows: false,
  zeroRuleHolds: false,
  levelHasBeenLowLongEnough: false,
  recordingTheRoom: true,
  roomFramesLeftOutInTheLastTick: false,
  freeBytes: 524_288_000,
  onBattery: true,
  batteryPercent: 20,
  thermalState: 'fair',
};
const low = { levelHasBeenLowLongEnough: true };
const blocked = { readerBlockedOnWindows: true };
const notWritten = { troubles: ['recordingCannotBeWritten'] };
/**
 * One byte and one percent below the limits, so both rules apply.
 */
const hotAndEmpty = {
  thermalState: 'critical',
  freeBytes: 524_287_999,
  batteryPercent: 19,
} as const;

test.each<[Partial<WarningFacts>, string]>([
  [{}, ''],
  [{ ...hotAndEmpty, phase: 'idle', zeroRuleHolds: true }, ''],
  [hotAndEmpty, 'storageLow batteryLow hot'],
  [{ ...hotAndEmpty, onBattery: null }, 'storageLow hot'],
  [{ freeBytes: null, batteryPercent: null, thermalState: null }, ''],
  [{ input: 'noInputChosen', ...blocked, ...low }, 'noInputChosen'],
  [{ input: 'inputUnplugged', ...blocked, zeroRuleHolds: true }, 'inputUnplugged'],
  [{ ...blocked, ...low, troubles: ['inputCannotBeRead'] }, 'microphoneBlocked'],
  [{ ...low, troubles: ['noSoundFromTheInput'] }, 'silenced'],
  [{ ...low, zeroRuleHolds: true }, 'silenced'],
  [{ ...low, ...notWritten, input: 'notListed' }, 'silenced'],
  [{ ...low, ...notWritten, input: 'waitingToStart' }, ''],
  [{ ...low, ...notWritten }, 'lowLevel notRecording'],
  [{ ...low, ...notWritten, phase: 'prepared' }, ''],
  [{ ...low, phase: 'recordingOnly', roomFramesLeftOutInTheLastTick: true }, 'notRecording'],
  [{ ...notWritten, recordingTheRoom: false }, ''],
  [{ troubles: ['encoderNotWorking'] }, 'notRecording'],
])('%o', (facts, warnings) => {
  expect(inForce({ ...ALL_WELL, ...facts }).join(' ')).toBe(warnings);
});

test('a change of the warnings is one line', () => {
  expect(changeBetween(['lowLevel'], ['silenced', 'storageLow'])).toBe(
    'warnings: came silenced, storageLow; went lowLevel',
  );
  expect(changeBetween(['hot'], [])).toBe('warnings: went hot');
  // The same warnings in another order are no change, so there is nothing to log.
  expect(changeBetween(['hot', 'lowLevel'], ['lowLevel', 'hot'])).toBe(null);
});
