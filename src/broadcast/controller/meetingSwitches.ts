/**
 * The two switches that vorbels holds: public broadcast, for the council, and transcription, for a
 * meeting. Reads are numbered: an older one never undoes a change.
 */
import { isSessionLost } from '../../vorbels/client/vorbelsError.ts';
import { MESSAGE_MEETING_NOT_KNOWN } from '../words/steps.ts';
import {
  MESSAGE_NOT_CHANGED,
  MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED,
  MESSAGE_PUBLIC_ON_STREAM_NOT_STARTED,
} from '../words/switches.ts';
import type { BroadcastCalls } from './controllerParts.ts';
import type { Held } from './controllerState.ts';
import { isMeetingNotKnown, isNotAnswering } from './failures.ts';

export type HeldSwitches = Pick<
  Held,
  | 'ended'
  | 'publicBroadcast'
  | 'publicTaken'
  | 'rowReads'
  | 'transcription'
  | 'transcriptionOf'
  | 'transcriptionReads'
  | 'transcriptionTaken'
>;

/** What the switches need of the broadcast that has them. */
export type SwitchesParts = {
  readonly held: HeldSwitches;
  council: string;
  vorbels: Pick<
    BroadcastCalls,
    'readMeetingsWindow' | 'changePublicBroadcast' | 'changeTranscription'
  >;
  /** Fails as a session that is over. */
  token(): Promise<string>;
  checkSession(): void;
  /** Which says whether the broadcast is public, too. */
  readTheRow(): void;
  changed(): void;
};

/** Of a row at vorbels, by the number of its read. */
export function takeInThePublicBroadcast(
  held: HeldSwitches,
  read: number,
  row: { public: boolean },
): void {
  if (read <= held.publicTaken) return;
  held.publicTaken = read;
  held.publicBroadcast = { ...held.publicBroadcast, on: row.public, answerLost: false };
}

export async function changeThePublicBroadcast(of: SwitchesParts, on: boolean): Promise<void> {
  const { held, council, vorbels } = of;
  const set = (now: Partial<typeof held.publicBroadcast>) => {
    held.publicBroadcast = { ...held.publicBroadcast, ...now };
    of.changed();
  };
  set({ changing: true, problem: null });
  try {
    const pushed = await vorbels.changePublicBroadcast(await of.token(), council, on);
    const notFollowed = on
      ? MESSAGE_PUBLIC_ON_STREAM_NOT_STARTED
      : MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED;
    held.publicTaken = held.rowReads;
    set({ on, answerLost: false, problem: pushed === false ? notFollowed : null });
    of.readTheRow();
  } catch (failure) {
    if (isSessionLost(failure)) of.checkSession();
    else if (isNotAnswering(failure)) {
      held.publicTaken = held.rowReads;
      set({ on: null, answerLost: true });
      of.readTheRow();
    } else set({ problem: MESSAGE_NOT_CHANGED });
  }
  set({ changing: false });
}

export async function changeTheTranscription(
  of: SwitchesParts,
  meetingId: number,
  on: boolean,
): Promise<void> {
  const { held, council, vorbels } = of;
  const set = (now: Partial<typeof held.transcription>) => {
    held.transcription = { ...held.transcription, ...now };
    of.changed();
  };
  const isNow = (answered: boolean | null) => {
    // Another meeting may be prepared by now.
    if (held.transcriptionOf && held.transcriptionOf.meetingId !== meetingId) return;
    held.transcriptionTaken = held.transcriptionReads;
    held.transcriptionOf = { meetingId, on: answered };
    set({ answerLost: answered === null });
    if (answered === null) void readTheTranscriptionOf(of, meetingId, true);
  };
  set({ changing: true, problem: null });
  try {
    isNow(await vorbels.changeTranscription(await of.token(), council, meetingId, on));
  } catch (failure) {
    if (isSessionLost(failure)) of.checkSession();
    else if (isNotAnswering(failure)) isNow(null);
    else {
      const isNotKnown = isMeetingNotKnown(failure);
      set({ problem: isNotKnown ? MESSAGE_MEETING_NOT_KNOWN : MESSAGE_NOT_CHANGED });
    }
  }
  set({ changing: false });
}

/** A meeting was prepared, or handed over: what was known was of another. */
export function beginTheSwitchesOf(of: SwitchesParts, meetingId: number): void {
  const { held } = of;
  held.publicBroadcast = { ...held.publicBroadcast, problem: null };
  held.transcription = { ...held.transcription, problem: null, answerLost: false };
  held.transcriptionTaken = held.transcriptionReads;
  held.transcriptionOf = { meetingId, on: null };
  void readTheTranscriptionOf(of, meetingId, true);
}

export async function readTheTranscriptionOf(
  { held, council, vorbels, changed }: SwitchesParts,
  meetingId: number,
  showAsking: boolean,
): Promise<void> {
  held.transcriptionReads += 1;
  const read = held.transcriptionReads;
  if (showAsking) held.transcription = { ...held.transcription, asking: true };
  changed();
  const meetings = await vorbels.readMeetingsWindow(council).catch(() => null);
  if (held.ended) return;
  if (read === held.transcriptionReads)
    held.transcription = { ...held.transcription, asking: false };
  if (read > held.transcriptionTaken) {
    held.transcriptionTaken = read;
    const on = meetings?.find(({ id }) => id === meetingId)?.transcribed ?? null;
    held.transcriptionOf = { meetingId, on };
    held.transcription = { ...held.transcription, answerLost: meetings === null };
  }
  changed();
}
