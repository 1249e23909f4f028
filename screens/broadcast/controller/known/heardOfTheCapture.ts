/** The capture's last status, and whether it still answers. */
import { NOT_CAPTURING } from '../../../../protocol/captureProtocol.ts';
import type { DeviceCaptureStatus } from '../../../capture/deviceCapture.ts';

type Written = {
  status: DeviceCaptureStatus;
  firstStatus: DeviceCaptureStatus | null;
  captureNotAnswering: boolean;
  captureMayBeStartedAgain: boolean;
};

export type HeardOfTheCapture = Readonly<Written>;

export function nothingHeardYet(): HeardOfTheCapture {
  return {
    status: NOT_CAPTURING,
    firstStatus: null,
    captureNotAnswering: false,
    captureMayBeStartedAgain: false,
  };
}

export function hearTheStatus(heard: Written, status: DeviceCaptureStatus): void {
  heard.status = status;
  heard.firstStatus ??= status;
  heard.captureNotAnswering = false;
  heard.captureMayBeStartedAgain = false;
}

export function theCaptureIsSilent(heard: Written): void {
  heard.captureNotAnswering = true;
}

export function theCaptureMayBeStartedAgain(heard: Written): void {
  heard.captureMayBeStartedAgain = true;
}
