/** Counts the sound of each tick, and works out what the officer is warned of. */
import type { ReaderFailure } from '../../sound/reading/readerSupervisor.ts';
import type { CoreLevel } from '../../core/broadcastCoreParts.ts';
import { SILENCE_DECIBELS } from '../../../../protocol/captureProtocol.ts';
import { messageOf } from '../../../shared/errors.ts';
import {
  STORAGE_LOOKED_AT_EVERY_TICKS,
  changeBetween,
  inForce,
  type WarningFacts,
} from '../../warnings/warningRules.ts';
import { inputStateOf } from '../broadcast/broadcastInputs.ts';
import type { HostBroadcast, SoundCounted, Warned } from '../broadcast/hostBroadcast.ts';
import type { Host } from '../host.ts';
import { replacementFor } from './replacingTheRoom.ts';

/** What ffmpeg writes when Windows keeps the microphone from it. */
const WINDOWS_WOULD_NOT_OPEN_IT = 'Could not find output pin from audio only capture device';

export function tellTheLevel(host: Host, level: CoreLevel): void {
  if (host.broadcast !== null) {
    host.broadcast.sound.peaks.push(level.peak);
    host.broadcast.sound.averages.push(level.average);
  }
  host.parts.tellLevel({
    peak: decibelsForTheScreens(level.peak),
    average: decibelsForTheScreens(level.average),
  });
}

function decibelsForTheScreens(decibels: number | null): number {
  return Math.max(decibels ?? SILENCE_DECIBELS, SILENCE_DECIBELS);
}

export function countTheSound(host: Host, broadcast: HostBroadcast): void {
  const sound: SoundCounted = broadcast.sound;
  const coreStatus = host.core.status();
  const samplesRead = coreStatus.sound?.samplesRead ?? 0;
  const framesNotRecorded = coreStatus.recording?.framesNotRecorded ?? 0;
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

  const inputState = inputStateOf(broadcast.inputs);
  if (inputState === 'read') sound.zeros.tick(samplesWereRead, sound.peaks);
  // A reader that waits to be started again reads the same input, so the zeros before still count.
  else if (inputState !== 'waitingToStart') sound.zeros.forget();

  const isTheRoomHeard =
    broadcast.phase === 'live' &&
    inputState === 'read' &&
    replacementFor(broadcast) === null &&
    !inForce(factsOf(host, broadcast)).includes('silenced');
  if (isTheRoomHeard) sound.lowLevel.tick(samplesWereRead ? sound.averages : []);
  else sound.lowLevel.forget();
  sound.peaks = [];
  sound.averages = [];
}

export function judgeWhetherWindowsKeepsTheMicrophone(
  host: Host,
  broadcast: HostBroadcast,
  { linesSaid }: ReaderFailure,
): void {
  const sound: SoundCounted = broadcast.sound;
  const isKept =
    host.parts.platform === 'win32' &&
    linesSaid.some((line) => line.includes(WINDOWS_WOULD_NOT_OPEN_IT));
  if (isKept === sound.readerBlockedOnWindows) return;
  sound.readerBlockedOnWindows = isKept;
  host.parts.log(
    isKept
      ? `the reader said "${WINDOWS_WOULD_NOT_OPEN_IT}": Windows is taken to be keeping the microphone from Ondraval`
      : 'the reader failed without saying Windows would not open the microphone: it is no longer taken to be keeping it',
  );
}

/** While the broadcast ends, the warnings stay as they were. */
export function workOutTheWarnings(host: Host, broadcast: HostBroadcast): void {
  if (broadcast.ending.because !== null) return;
  const facts = factsOf(host, broadcast);
  const warned: Warned = broadcast.warned;
  warned.battery = { onBattery: facts.onBattery, batteryPercent: facts.batteryPercent };
  const warnings = inForce(facts);
  const change = changeBetween(broadcast.warned.warnings, warnings);
  if (change === null) return;
  host.parts.log(change);
  warned.warnings = warnings;
}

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

/** The wait begins with the last answer, so that a disk that gives none is not asked without end. */
export function readTheFreeBytesWhenDue(host: Host, broadcast: HostBroadcast): void {
  const sound: SoundCounted = broadcast.sound;
  sound.ticksSinceTheFreeBytesWereRead += 1;
  if (sound.ticksSinceTheFreeBytesWereRead === STORAGE_LOOKED_AT_EVERY_TICKS) {
    void readTheFreeBytes(host, broadcast);
  }
}

export async function readTheFreeBytes({ parts }: Host, broadcast: HostBroadcast): Promise<void> {
  const sound: SoundCounted = broadcast.sound;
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
