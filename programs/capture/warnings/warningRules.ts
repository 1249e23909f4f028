/** Which warnings the officer is given, judged from the facts of one moment alone. */
import {
  CAPTURE_WARNINGS,
  type CapturePhase,
  type CaptureWarning,
  type ThermalState,
} from '../../../protocol/captureProtocol.ts';

const INPUT_STATES = [
  'read',
  'noInputChosen',
  'inputUnplugged',
  'nothingOffered',
  /** Nothing is read, for want of a listing. */
  'notListed',
  /**
   * No reader runs until the retry wait is over and a listing shows its input, which may be there
   * all along.
   */
  'waitingToStart',
] as const;
export type InputState = (typeof INPUT_STATES)[number];

export type WarningFacts = {
  readonly phase: CapturePhase;
  readonly input: InputState;
  /** The words in force in the broadcast core's status. */
  readonly troubles: readonly string[];
  readonly readerBlockedOnWindows: boolean;
  readonly zeroRuleHolds: boolean;
  readonly levelHasBeenLowLongEnough: boolean;
  readonly recordingTheRoom: boolean;
  readonly roomFramesLeftOutInTheLastTick: boolean;
  /** On the run folder's disk; null when that could not be read. */
  readonly freeBytes: number | null;
  readonly onBattery: boolean | null;
  readonly batteryPercent: number | null;
  readonly thermalState: ThermalState | null;
};

export const STORAGE_LOOKED_AT_EVERY_TICKS = 10;
export const INPUTS_LISTED_EVERY_TICKS = 15;
export const A_LISTING_TAKES_AT_MOST_TICKS = 5;
/** An older listing means that listings have been failing: a choice then waits for a new one. */
export const A_LISTING_IS_ON_TIME_WITHIN_TICKS =
  INPUTS_LISTED_EVERY_TICKS + A_LISTING_TAKES_AT_MOST_TICKS;

const STORAGE_LOW_BELOW_BYTES = 500 * 1024 * 1024;
const BATTERY_LOW_BELOW_PERCENT = 20;
const NO_SOUND_TROUBLES = ['inputCannotBeRead', 'noSoundFromTheInput'];
/** An encoder that can't run leaves nothing to write, and so no write fails. */
const NOT_RECORDING_TROUBLES = ['recordingCannotBeWritten', 'encoderNotWorking'];
const HOT_THERMAL_STATES: readonly (ThermalState | null)[] = ['serious', 'critical'];

/** In the order in which they are shown. */
export function inForce(facts: WarningFacts): CaptureWarning[] {
  if (facts.phase === 'idle') return [];
  const { input, freeBytes, batteryPercent } = facts;
  const isRead = input === 'read';
  const isOneInForce = (troubles: readonly string[]) =>
    troubles.some((trouble) => facts.troubles.includes(trouble));
  const isSilenced =
    input === 'nothingOffered' ||
    input === 'notListed' ||
    facts.zeroRuleHolds ||
    isOneInForce(NO_SOUND_TROUBLES);

  // Of the first four, only the first that applies is told.
  const nothingToRead = input === 'noInputChosen' || input === 'inputUnplugged';
  const holds: Record<CaptureWarning, boolean> = {
    noInputChosen: input === 'noInputChosen',
    inputUnplugged: input === 'inputUnplugged',
    microphoneBlocked: !nothingToRead && facts.readerBlockedOnWindows,
    silenced: !nothingToRead && !facts.readerBlockedOnWindows && isSilenced,
    lowLevel:
      facts.phase === 'live' &&
      isRead &&
      !isSilenced &&
      !facts.readerBlockedOnWindows &&
      facts.levelHasBeenLowLongEnough,
    notRecording:
      facts.phase !== 'prepared' &&
      facts.recordingTheRoom &&
      isRead &&
      (isOneInForce(NOT_RECORDING_TROUBLES) || facts.roomFramesLeftOutInTheLastTick),
    storageLow: freeBytes !== null && freeBytes < STORAGE_LOW_BELOW_BYTES,
    batteryLow:
      facts.onBattery === true &&
      batteryPercent !== null &&
      batteryPercent < BATTERY_LOW_BELOW_PERCENT,
    hot: HOT_THERMAL_STATES.includes(facts.thermalState),
  };
  return CAPTURE_WARNINGS.filter((warning) => holds[warning]);
}

/** The log line for a change of the warnings, or null when the same ones are in force. */
export function changeBetween(
  before: readonly CaptureWarning[],
  after: readonly CaptureWarning[],
): string | null {
  const came = after.filter((warning) => !before.includes(warning));
  const went = before.filter((warning) => !after.includes(warning));
  const changes = [
    ...(came.length > 0 ? [`came ${came.join(', ')}`] : []),
    ...(went.length > 0 ? [`went ${went.join(', ')}`] : []),
  ];
  return changes.length === 0 ? null : `warnings: ${changes.join('; ')}`;
}
