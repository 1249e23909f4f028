/** The rows of checks before going live, made from the capture's status. */
import type { CaptureWarning, LinkAsTold } from '../../../protocol/captureProtocol.ts';
import type { DeviceCaptureStatus } from '../../capture/deviceCapture.ts';

export type Check = 'network' | 'publishPassword' | 'microphone' | 'battery' | 'recording';
export type CheckMark = 'tick' | 'warning' | 'none';
export type CheckRow = {
  check: Check;
  mark: CheckMark;
  line: string | null;
  word: string | null;
  /** The warnings are in the same order as in the status. */
  warnings: CaptureWarning[];
};

export const CHECKS_IN_WORDS: Readonly<Record<Check, string>> = {
  network: 'Network',
  publishPassword: 'Publish password',
  microphone: 'Microphone and sound',
  battery: 'Battery',
  recording: 'Recording on this device',
};

const CHECK_NETWORK_LINES: Readonly<Record<LinkAsTold, string>> = {
  connecting: 'Connecting to the broadcast server',
  retrying: 'Cannot reach the broadcast server. This device is trying again.',
  connected: 'Reaches the broadcast server',
};
const MESSAGE_PUBLISH_PASSWORD_ACCEPTED = 'Accepted by the broadcast server';
const MESSAGE_PUBLISH_PASSWORD_WAITING = 'Checked once the broadcast server is reached';
const MESSAGE_RECORDING_KEPT_HERE =
  'The whole meeting is kept on this device as well, to fill any gap.';

/** With any of these warnings, the room can't be heard. */
export const NOTHING_IS_HEARD: readonly CaptureWarning[] = [
  'noInputChosen',
  'inputUnplugged',
  'microphoneBlocked',
  'silenced',
];
/** Warnings that are in none of these groups are shown after the rows. */
const WARNING_GROUPS: Partial<Record<Check, readonly CaptureWarning[]>> = {
  microphone: NOTHING_IS_HEARD,
  battery: ['batteryLow', 'hot'],
  recording: ['storageLow'],
};
const GROUPED = new Set(Object.values(WARNING_GROUPS).flat());

export function checkRows(
  status: DeviceCaptureStatus,
  captureNotAnswering: boolean,
): { rows: CheckRow[]; atTheEnd: CaptureWarning[] } {
  const rows = [
    networkRow(status.link),
    passwordRow(status.link),
    microphoneRow(status),
    batteryRow(status),
    recordingRow(status),
  ];
  return {
    // The last status may be out of date, so no check is ticked.
    rows: captureNotAnswering
      ? rows.map((row) => ({ ...row, mark: 'none', word: 'Not known' }))
      : rows,
    atTheEnd: status.warnings.filter((warning) => !GROUPED.has(warning)),
  };
}

export function batteryLine(onBattery: boolean | null, batteryPercent: number | null): string {
  if (onBattery === null) return 'Not known';
  if (!onBattery) return 'Plugged in';
  return batteryPercent === null ? 'On battery' : `On battery, ${batteryPercent}%`;
}

function networkRow(link: LinkAsTold): CheckRow {
  const said = {
    connected: { mark: 'tick', word: 'OK' },
    retrying: { mark: 'warning', word: 'Trying again' },
    connecting: { mark: 'none', word: 'Checking' },
  } as const;
  return { check: 'network', line: CHECK_NETWORK_LINES[link], warnings: [], ...said[link] };
}

function passwordRow(link: LinkAsTold): CheckRow {
  const isAccepted = link === 'connected';
  return {
    check: 'publishPassword',
    mark: isAccepted ? 'tick' : 'none',
    line: isAccepted ? MESSAGE_PUBLISH_PASSWORD_ACCEPTED : MESSAGE_PUBLISH_PASSWORD_WAITING,
    word: isAccepted ? 'OK' : 'Waiting',
    warnings: [],
  };
}

function microphoneRow(status: DeviceCaptureStatus): CheckRow {
  const row = rowWithWarnings('microphone', null, 'OK', status);
  const nothingIsRead = row.warnings.length === 0 && status.inputInUse === 0;
  return nothingIsRead ? { ...row, mark: 'none', word: null } : row;
}

function batteryRow(status: DeviceCaptureStatus): CheckRow {
  const line = batteryLine(status.onBattery, status.batteryPercent);
  const row = rowWithWarnings('battery', line, 'OK', status);
  const isNotKnown = row.warnings.length === 0 && status.onBattery === null;
  return isNotKnown ? { ...row, mark: 'none', word: null } : row;
}

function recordingRow(status: DeviceCaptureStatus): CheckRow {
  return rowWithWarnings('recording', MESSAGE_RECORDING_KEPT_HERE, 'Ready', status);
}

function rowWithWarnings(
  check: Check,
  line: string | null,
  wordWhenWell: string,
  status: DeviceCaptureStatus,
): CheckRow {
  const group = WARNING_GROUPS[check] ?? [];
  const warnings = status.warnings.filter((warning) => group.includes(warning));
  return warnings.length > 0
    ? { check, mark: 'warning', line, word: 'Check', warnings }
    : { check, mark: 'tick', line, word: wordWhenWell, warnings };
}
