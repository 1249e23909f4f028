/**
 * The meeting's two switches as vorbels has them. Reads are numbered, so that an older one never
 * undoes a change.
 */
import type { MeetingSwitch, PublicBroadcast } from '../controllerState.ts';

type Written = {
  publicBroadcast: PublicBroadcast;
  /** The last read of the control row from which public broadcast was taken. */
  publicTaken: number;
  transcription: MeetingSwitch;
  transcriptionOf: { readonly meetingId: number; readonly on: boolean | null } | null;
  transcriptionReads: number;
  transcriptionTaken: number;
};

export type SwitchesRead = Readonly<Written>;

const NOT_READ: MeetingSwitch = {
  on: null,
  changing: false,
  asking: false,
  problem: null,
  answerLost: false,
};

export function noSwitchesYet(): SwitchesRead {
  return {
    publicBroadcast: { ...NOT_READ, streamNotStopped: false },
    publicTaken: 0,
    transcription: NOT_READ,
    transcriptionOf: null,
    transcriptionReads: 0,
    transcriptionTaken: 0,
  };
}

export function notePublicBroadcast(switches: Written, now: Partial<PublicBroadcast>): void {
  switches.publicBroadcast = { ...switches.publicBroadcast, ...now };
}

/** Ignores what reads of the control row up to this one say about public broadcast. */
export function leaveOutRowReadsUpTo(switches: Written, read: number): void {
  switches.publicTaken = read;
}

/** `read` is the number of the control row's read that says so. */
export function takeInThePublicBroadcast(
  switches: Written,
  read: number,
  on: boolean | null,
): void {
  if (read <= switches.publicTaken) return;
  switches.publicTaken = read;
  notePublicBroadcast(switches, { on, answerLost: on === null });
  if (on) notePublicBroadcast(switches, { streamNotStopped: false });
}

export function noteTranscription(switches: Written, now: Partial<MeetingSwitch>): void {
  switches.transcription = { ...switches.transcription, ...now };
}

/** Gives the new read's number. */
export function askForTheTranscription(switches: Written): number {
  switches.transcriptionReads += 1;
  return switches.transcriptionReads;
}

/** Without a `read`, this is a change, and reads that are under way are ignored. */
export function keepTheTranscription(
  switches: Written,
  meetingId: number,
  on: boolean | null,
  read = switches.transcriptionReads,
): void {
  switches.transcriptionTaken = read;
  switches.transcriptionOf = { meetingId, on };
}
