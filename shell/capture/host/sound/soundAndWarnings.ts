/** Counts the sound of each tick, and works out what the officer is warned of. */
import { messageOf } from '../../../shared/errors.ts';
import {
  STORAGE_LOOKED_AT_EVERY_TICKS,
  changeBetween,
  inForce,
  type WarningFacts,
} from '../../warnings/warningRules.ts';
import { replacementFor } from '../broadcastSteps.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import type { Host } from '../host.ts';
import { inputStateOf } from '../broadcast/broadcastInputs.ts';

/**
 * Meant to run once a tick: it compares the core's running totals with those kept from the tick
 * before, then uses up the peaks and averages gathered in between.
 */
export function countTheSound(host: Host, broadcast: HostBroadcast): void {
  const { sound } = broadcast;
  const coreStatus = host.core.status();
  const samplesRead = coreStatus.sound?.samplesRead ?? 0;
  const framesNotRecorded = coreStatus.recording?.framesNotRecorded ?? 0;
  // A total of 96,000 before and 100,800 now means sound was read. An equal total means none, and
  // so does a smaller one, such as the 0 used when the core reports no sound.
  const samplesWereRead = samplesRead > sound.samplesRead;
  if (samplesWereRead && sound.readerBlockedOnWindows) {
    sound.readerBlockedOnWindows = false;
    host.parts.log(
      'sound came through a whole tick: Windows is no longer taken to be keeping the microphone',
    );
  }
  // Compared before the old total is overwritten below; the other way round it would be compared
  // with itself and always come out false.
  sound.roomFramesLeftOutInTheLastTick = framesNotRecorded > sound.framesNotRecorded;
  sound.samplesRead = samplesRead;
  sound.framesNotRecorded = framesNotRecorded;

  const inputState = inputStateOf(broadcast.inputs);
  if (inputState === 'read') sound.zeros.tick(samplesWereRead, sound.peaks);
  // A reader that waits to be started again is the same input's, and zeros before it still count.
  else if (inputState !== 'waitingToStart') sound.zeros.forget();

  // The facts are taken after the zeros have been counted, so a silence found in this very tick
  // already keeps the low-level rule from running.
  const isTheRoomHeard =
    broadcast.phase === 'live' &&
    inputState === 'read' &&
    replacementFor(broadcast) === null &&
    !inForce(factsOf(host, broadcast)).includes('silenced');
  // A tick without samples is still a tick to the rule, but brings no averages.
  if (isTheRoomHeard) sound.lowLevel.tick(samplesWereRead ? sound.averages : []);
  else sound.lowLevel.forget();
  sound.peaks = [];
  sound.averages = [];
}

/** While the broadcast ends, the warnings stay as they were. */
export function workOutTheWarnings(host: Host, broadcast: HostBroadcast): void {
  if (broadcast.endingBecause !== null) return;
  const facts = factsOf(host, broadcast);
  // Kept up to date at every call, also when the warnings turn out unchanged and the function
  // returns early.
  broadcast.battery = { onBattery: facts.onBattery, batteryPercent: facts.batteryPercent };
  const warnings = inForce(facts);
  const change = changeBetween(broadcast.warnings, warnings);
  if (change === null) return;
  host.parts.log(change);
  broadcast.warnings = warnings;
}

/**
 * The battery fields come from condition(), which is spread last, so a field there would win over
 * one of the same name above.
 */
export function factsOf(host: Host, broadcast: HostBroadcast): WarningFacts {
  const { sound } = broadcast;
  return {
    phase: broadcast.phase,
    input: inputStateOf(broadcast.inputs),
    troubles: host.core.status().troubles,
    readerBlockedOnWindows: sound.readerBlockedOnWindows,
    zeroRuleHolds: sound.zeros.holds(),
    levelHasBeenLowLongEnough: sound.lowLevel.hasBeenLowLongEnough(),
    recordingTheRoom: broadcast.recordingTheRoom,
    roomFramesLeftOutInTheLastTick: sound.roomFramesLeftOutInTheLastTick,
    freeBytes: sound.freeBytes,
    ...host.parts.condition(),
  };
}

/** Counted from the last answer, so that a disk that gives none is not asked again and again. */
export function readTheFreeBytesWhenDue(host: Host, broadcast: HostBroadcast): void {
  broadcast.sound.ticksSinceTheFreeBytesWereRead += 1;
  // Equality matters: the count climbs on while a read is pending, and with "at least" another
  // read would begin at every tick until the first had answered.
  if (broadcast.sound.ticksSinceTheFreeBytesWereRead === STORAGE_LOOKED_AT_EVERY_TICKS) {
    void readTheFreeBytes(host, broadcast);
  }
}

/**
 * A failure leaves null instead of an old figure and is logged once, until a read succeeds again.
 * The count restarts after either outcome.
 */
export async function readTheFreeBytes({ parts }: Host, { sound }: HostBroadcast): Promise<void> {
  try {
    sound.freeBytes = await parts.freeBytes();
    sound.freeBytesNotReadSaid = false;
  } catch (error) {
    sound.freeBytes = null;
    if (!sound.freeBytesNotReadSaid) {
      parts.log(
        `the room on the disk could not be read, so storageLow is not judged: ${messageOf(error)}`,
      );
    }
    sound.freeBytesNotReadSaid = true;
  }
  sound.ticksSinceTheFreeBytesWereRead = 0;
}
