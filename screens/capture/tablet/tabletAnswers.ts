/**
 * Reads the answers and events of the tablet's native capture field by field. The app can be older
 * or newer than this page: fields that are missing are filled in, and unknown words become null.
 */
import {
  CAPTURE_PHASES,
  NETWORK_CHECK_BECAUSE,
  NETWORK_CHECK_OUTCOMES,
  NETWORK_CHECK_STEPS,
  NETWORK_CHECK_WAYS,
  type NetworkCheckResult,
  NOT_CAPTURING,
  ON_AIR_JUDGEMENTS,
  TEST_ENDED,
  TEST_STAGES,
  type TestBroadcast,
} from '../../../protocol/captureProtocol.ts';
import {
  HELD_WORDS,
  IMPORT_REFUSED,
  type Imported,
  type LogToSupport,
  RECORDING_MADE,
  type Recording,
} from '../../../protocol/finishProtocol.ts';
import { isARecord, isOneOf } from '../../../tools/records.ts';
import { numberOrNull, textOrNull } from '../../vorbels/client/values.ts';
import type { DeviceCaptureLevel, DeviceCaptureStatus } from '../deviceCapture.ts';

export function readTabletStatus(given: unknown): DeviceCaptureStatus {
  const status = { ...NOT_CAPTURING, ...recordOrEmpty(given) } as DeviceCaptureStatus;
  const { inputs, warnings, test }: Record<string, unknown> = status;
  return {
    ...status,
    // An unknown phase counts as live, as the officer must always be able to stop what a newer app
    // is doing.
    phase: isOneOf(CAPTURE_PHASES, status.phase) ? status.phase : 'live',
    onAir: isOneOf(ON_AIR_JUDGEMENTS, status.onAir) ? status.onAir : null,
    council: status.council ?? null,
    meetingTitle: status.meetingTitle ?? null,
    ended: status.ended ?? null,
    recording: status.recording ?? null,
    inputs: Array.isArray(inputs) ? inputs.map(readTabletInput) : [],
    inputChosen: status.inputChosen ?? 0,
    inputInUse: status.inputInUse ?? 0,
    liveForSeconds: status.liveForSeconds ?? 0,
    warnings: Array.isArray(warnings) ? warnings : [],
    // A tablet never asks whether the meeting is still going on.
    answerWanted: null,
    sendingToWowza: false,
    test: readTabletTest(test),
  };
}

export function readTabletLevel(given: unknown): DeviceCaptureLevel {
  const { peak, average, peaks, averages } = recordOrEmpty(given);
  const level = { peak, average } as DeviceCaptureLevel;
  return {
    ...level,
    peaks: finiteNumbersIn(peaks) ?? [level.peak],
    averages: finiteNumbersIn(averages) ?? [level.average],
  };
}

export function readTabletRecording(given: unknown): Recording {
  const recording = recordOrEmpty(given);
  const { made, heldBecause, dueBecause } = recording;
  return {
    ...(recording as Recording),
    meetingTitle: (recording['meetingTitle'] ?? null) as Recording['meetingTitle'],
    waitingFor: (recording['waitingFor'] ?? null) as Recording['waitingFor'],
    made: isOneOf(RECORDING_MADE, made) ? made : 'broadcast',
    beganAt: finiteOrZero(recording['beganAt']),
    sentAt: finiteOrZero(recording['sentAt']),
    lengthSeconds: numberOrNull(recording['lengthSeconds']),
    silenceFilledSeconds: numberOrNull(recording['silenceFilledSeconds']),
    heldBecause: isOneOf(HELD_WORDS, heldBecause) ? heldBecause : null,
    dueBecause: Array.isArray(dueBecause)
      ? dueBecause.filter((word) => typeof word === 'string')
      : [],
    released: recording['released'] === true,
    setAside: recording['setAside'] === true,
    sentLineShown: recording['sentLineShown'] === true,
    refusedBecause: textOrNull(recording['refusedBecause']),
  };
}

export function readTabletImport(given: unknown): Imported {
  const { recording, refused = null } = recordOrEmpty(given);
  const word = isOneOf(IMPORT_REFUSED, refused) ? refused : 'notCopied';
  return { recording: textOrNull(recording), refused: refused === null ? null : word };
}

export function readTabletLogToSupport(given: unknown): LogToSupport {
  const { owedSince, sentAt } = recordOrEmpty(given);
  return { owedSince: finiteOrZero(owedSince), sentAt: finiteOrZero(sentAt) };
}

/** Null for a step or an outcome that only a newer app knows. */
export function readTabletNetworkCheckResult(given: unknown): NetworkCheckResult | null {
  const { what, outcome, milliseconds, way, because } = recordOrEmpty(given);
  if (!isOneOf(NETWORK_CHECK_STEPS, what) || !isOneOf(NETWORK_CHECK_OUTCOMES, outcome)) return null;
  return {
    what,
    outcome,
    milliseconds: finiteOrZero(milliseconds),
    ...(isOneOf(NETWORK_CHECK_WAYS, way) && { way }),
    ...(isOneOf(NETWORK_CHECK_BECAUSE, because) && { because }),
  };
}

function readTabletInput(given: unknown): DeviceCaptureStatus['inputs'][number] {
  const input = recordOrEmpty(given);
  const { maxChannels } = input;
  return {
    ...(input as DeviceCaptureStatus['inputs'][number]),
    maxChannels: typeof maxChannels === 'number' && maxChannels >= 1 ? maxChannels : 1,
  };
}

function readTabletTest(given: unknown): TestBroadcast | null {
  const { stage, sendingForSeconds, ended } = recordOrEmpty(given);
  if (!isOneOf(TEST_STAGES, stage)) return null;
  const endedWith = stage === 'over' && isOneOf(TEST_ENDED, ended) ? ended : null;
  if (stage === 'over' && endedWith === null) return null;
  return { stage, sendingForSeconds: finiteOrZero(sendingForSeconds), ended: endedWith };
}

function recordOrEmpty(given: unknown): Record<string, unknown> {
  return isARecord(given) ? given : {};
}

function finiteOrZero(given: unknown): number {
  return numberOrNull(given) ?? 0;
}

/** Null when there are no numbers. */
function finiteNumbersIn(given: unknown): number[] | null {
  const numbers = Array.isArray(given) ? given.filter((one) => Number.isFinite(one)) : [];
  return numbers.length > 0 ? numbers : null;
}
