/**
 * What vorbels shows of a meeting's recording. `beganAtMs` is by vorbels's clock, `askedAtClock` by
 * this computer's, and the two are never compared.
 */
export type WowzaRecording = {
  readonly askedAtClock: number;
  /** Whether there was an answer that could be read. */
  readonly vorbelsAnswered: boolean;
  readonly shown: boolean;
  /** When its first frame was recorded; 0 when vorbels cannot tell. */
  readonly beganAtMs: number;
  /** True for an upload from a device, and so not Wowza's own recording. */
  readonly devicesCopy: boolean;
  /** The asker is not signed in at the council, and the meeting is not published. */
  readonly withheld?: true;
};

/** Marks a device's copy in the path that vorbels registered a recording under. */
export const A_DEVICES_COPY = '-app_';

export function wowzaRecordingNotRead(askedAtClock: number): WowzaRecording {
  return { ...wowzaRecordingNoneShown(askedAtClock), vorbelsAnswered: false };
}

export function wowzaRecordingWithheld(askedAtClock: number): WowzaRecording {
  return { ...wowzaRecordingNotRead(askedAtClock), withheld: true };
}

export function wowzaRecordingNoneShown(askedAtClock: number): WowzaRecording {
  return { askedAtClock, vorbelsAnswered: true, shown: false, beganAtMs: 0, devicesCopy: false };
}

export function wowzaRecordingShown(
  askedAtClock: number,
  beganAtMs: number,
  devicesCopy = false,
): WowzaRecording {
  return { askedAtClock, vorbelsAnswered: true, shown: true, beganAtMs, devicesCopy };
}
