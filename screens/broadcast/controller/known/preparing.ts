/** How a meeting is got ready: the sound's format, and which one the officer is asked about first. */
import { DEFAULT_CAPTURE_FORMAT, type CaptureFormat } from '../../../capture/deviceCapture.ts';
import type { WindowMeeting } from '../../../vorbels/meetings/windowMeeting.ts';

type Written = {
  format: CaptureFormat;
  /** Another meeting is prepared. */
  askingAbout: WindowMeeting | null;
};

export type Preparing = Readonly<Written>;

export function nothingPreparedYet(): Preparing {
  return { format: DEFAULT_CAPTURE_FORMAT, askingAbout: null };
}

export function prepareItIn(preparing: Written, format: CaptureFormat): void {
  preparing.format = format;
}

/** Null once it is answered. */
export function askAbout(preparing: Written, meeting: WindowMeeting | null): void {
  preparing.askingAbout = meeting;
}
