/** Counts the sound of each tick, and works out what the officer is warned of. */
import { messageOf } from '../../../shared/errors.ts';
import {
  STORAGE_LOOKED_AT_EVERY_TICKS,
  changeBetween,
  inForce,
  type WarningFacts,
} from '../../warnings/warningRules.ts';
import { replacementFor } from '../broadcastSteps.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import type { Host } from '../host.ts';
import { inputStateOf } from './broadcastInputs.ts';

export function countTheSound(host: Host, under: BroadcastUnderWay): void {
  const { sound } = under;
  const core = host.capture.status();
  const samplesRead = core.sound?.samplesRead ?? 0;
  const framesNotRecorded = core.recording?.framesNotRecorded ?? 0;
  const samplesWereRead = samplesRead > sound.samplesRead;
  if (samplesWereRead && sound.readerBlockedOnWindows) {
    sound.readerBlockedOnWindows = false;
    host.parts.log(
      'sound came through a whole tick: Windows is no longer taken to be keeping the microphone',
    );
  }
  sound.roomFramesLeftOutInTheLastTick = framesNotRecorded > sound.framesNotRecorded;
  sound.samplesRead = samplesRead;
  sound.framesNotRecorded = framesNotRecorded;

  const inputState = inputStateOf(under.inputs);
  if (inputState === 'read') sound.zeros.tick(samplesWereRead, sound.peaks);
  // A reader that waits to be started again is the same input's, and zeros before it still count.
  else if (inputState !== 'waitingToStart') sound.zeros.forget();

  const isTheRoomHeard =
    under.phase === 'live' &&
    inputState === 'read' &&
    replacementFor(under) === null &&
    !inForce(factsOf(host, under)).includes('silenced');
  if (isTheRoomHeard) sound.lowLevel.tick(samplesWereRead ? sound.averages : []);
  else sound.lowLevel.forget();
  sound.peaks = [];
  sound.averages = [];
}

/** While the broadcast ends, the warnings stay as they were. */
export function workOutTheWarnings(host: Host, under: BroadcastUnderWay): void {
  if (under.endingBecause !== null) return;
  const facts = factsOf(host, under);
  under.battery = { onBattery: facts.onBattery, batteryPercent: facts.batteryPercent };
  const warnings = inForce(facts);
  const change = changeBetween(under.warnings, warnings);
  if (change === null) return;
  host.parts.log(change);
  under.warnings = warnings;
}

export function factsOf(host: Host, under: BroadcastUnderWay): WarningFacts {
  const { sound } = under;
  return {
    phase: under.phase,
    input: inputStateOf(under.inputs),
    troubles: host.capture.status().troubles,
    readerBlockedOnWindows: sound.readerBlockedOnWindows,
    zeroRuleHolds: sound.zeros.holds(),
    levelHasBeenLowLongEnough: sound.lowLevel.hasBeenLowLongEnough(),
    recordingTheRoom: under.recordingTheRoom,
    roomFramesLeftOutInTheLastTick: sound.roomFramesLeftOutInTheLastTick,
    freeBytes: sound.freeBytes,
    ...host.parts.condition(),
  };
}

/** Counted from the last answer, so that a disk that gives none is not asked again and again. */
export function readTheRoomOnTheDiskWhenDue(host: Host, under: BroadcastUnderWay): void {
  under.sound.ticksSinceTheRoomWasRead += 1;
  if (under.sound.ticksSinceTheRoomWasRead === STORAGE_LOOKED_AT_EVERY_TICKS) {
    void readTheRoomOnTheDisk(host, under);
  }
}

export async function readTheRoomOnTheDisk(
  { parts }: Host,
  { sound }: BroadcastUnderWay,
): Promise<void> {
  try {
    sound.freeBytes = await parts.roomOnTheDisk();
    sound.roomNotReadSaid = false;
  } catch (error) {
    sound.freeBytes = null;
    if (!sound.roomNotReadSaid) {
      parts.log(
        `the room on the disk could not be read, so storageLow is not judged: ${messageOf(error)}`,
      );
    }
    sound.roomNotReadSaid = true;
  }
  sound.ticksSinceTheRoomWasRead = 0;
}
