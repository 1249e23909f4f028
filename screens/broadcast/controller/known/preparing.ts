/**
 * The choices made while a meeting is prepared: the sound format, and whether it replaces another
 * meeting.
 */
import { DEFAULT_CAPTURE_FORMAT, type CaptureFormat } from '../../../capture/deviceCapture.ts';
import type { WindowMeeting } from '../../../vorbels/meetings/windowMeeting.ts';

type Written = {
  format: CaptureFormat;
  /** The meeting that the officer pressed while another one is prepared. */
  askingAbout: WindowMeeting | null;
};

export type Preparing = Readonly<Written>;

export function nothingPreparedYet(): Preparing {
  return { format: DEFAULT_CAPTURE_FORMAT, askingAbout: null };
}

export function prepareItIn(preparing: Written, format: CaptureFormat): void {
  preparing.format = format;
}

/** `meeting` is null once the officer has answered. */
export function askAbout(preparing: Written, meeting: WindowMeeting | null): void {
  preparing.askingAbout = meeting;
}
