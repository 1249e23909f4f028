/**
 * The two switches that vorbels holds: public broadcast, for the council, and transcription, for a
 * meeting. Reads are numbered: an older one never undoes a change.
 */
import { isSessionLost, isNotAnswering } from '../../../vorbels/client/vorbelsError.ts';
import { MESSAGE_MEETING_NOT_KNOWN } from '../../words/steps.ts';
import {
  MESSAGE_NOT_CHANGED,
  MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED,
  MESSAGE_PUBLIC_ON_STREAM_NOT_STARTED,
} from '../../words/switches.ts';
import type { BroadcastCalls } from '../controllerParts.ts';
import { ignoringFailure } from '../controller.ts';
import type { HeldSwitches } from '../known/known.ts';
import { isMeetingNotKnown } from '../failures.ts';

/** What the switches need of the broadcast that has them. */
export type SwitchesParts = {
  readonly switches: Readonly<HeldSwitches>;
  vorbels: Pick<
    BroadcastCalls,
    'readMeetingsWindow' | 'changePublicBroadcast' | 'changeTranscription'
  >;
  checkSession(): void;
  /** Which says whether the broadcast is public, too. */
  readTheRow(): Promise<unknown>;
  rowReads(): number;
  changed(): void;
  hasEnded(): boolean;
};

/** Of a row at vorbels, by the number of its read. */
export function takeInThePublicBroadcast(
  known: Readonly<HeldSwitches>,
  read: number,
  row: { public: boolean },
): void {
  const switches: HeldSwitches = known;
  if (read <= switches.publicTaken) return;
  switches.publicTaken = read;
  switches.publicBroadcast = { ...switches.publicBroadcast, on: row.public, answerLost: false };
}

export async function changeThePublicBroadcast(of: SwitchesParts, on: boolean): Promise<void> {
  const { vorbels } = of;
  const switches: HeldSwitches = of.switches;
  const set = (now: Partial<typeof switches.publicBroadcast>) => {
    switches.publicBroadcast = { ...switches.publicBroadcast, ...now };
    of.changed();
  };
  set({ changing: true, problem: null });
  try {
    const pushed = await vorbels.changePublicBroadcast(on);
    const notFollowed = on
      ? MESSAGE_PUBLIC_ON_STREAM_NOT_STARTED
      : MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED;
    switches.publicTaken = of.rowReads();
    set({ on, answerLost: false, problem: pushed === false ? notFollowed : null });
    ignoringFailure(of.readTheRow());
  } catch (failure) {
    if (isSessionLost(failure)) of.checkSession();
    else if (isNotAnswering(failure)) {
      switches.publicTaken = of.rowReads();
      set({ on: null, answerLost: true });
      ignoringFailure(of.readTheRow());
    } else set({ problem: MESSAGE_NOT_CHANGED });
  }
  set({ changing: false });
}

export async function changeTheTranscription(
  of: SwitchesParts,
  meetingId: number,
  on: boolean,
): Promise<void> {
  const { vorbels } = of;
  const switches: HeldSwitches = of.switches;
  const set = (now: Partial<typeof switches.transcription>) => {
    switches.transcription = { ...switches.transcription, ...now };
    of.changed();
  };
  const isNow = (answered: boolean | null) => {
    // Another meeting may be prepared by now.
    if (switches.transcriptionOf && switches.transcriptionOf.meetingId !== meetingId) return;
    switches.transcriptionTaken = switches.transcriptionReads;
    switches.transcriptionOf = { meetingId, on: answered };
    set({ answerLost: answered === null });
    if (answered === null) void readTheTranscriptionOf(of, meetingId, true);
  };
  set({ changing: true, problem: null });
  try {
    isNow(await vorbels.changeTranscription(meetingId, on));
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
  const switches: HeldSwitches = of.switches;
  switches.publicBroadcast = { ...switches.publicBroadcast, problem: null };
  switches.transcription = { ...switches.transcription, problem: null, answerLost: false };
  switches.transcriptionTaken = switches.transcriptionReads;
  switches.transcriptionOf = { meetingId, on: null };
  void readTheTranscriptionOf(of, meetingId, true);
}

export async function readTheTranscriptionOf(
  of: SwitchesParts,
  meetingId: number,
  showAsking: boolean,
): Promise<void> {
  const { vorbels, changed } = of;
  const switches: HeldSwitches = of.switches;
  switches.transcriptionReads += 1;
  const read = switches.transcriptionReads;
  if (showAsking) switches.transcription = { ...switches.transcription, asking: true };
  changed();
  const meetings = await vorbels.readMeetingsWindow().catch(() => null);
  if (of.hasEnded()) return;
  if (read === switches.transcriptionReads)
    switches.transcription = { ...switches.transcription, asking: false };
  if (read > switches.transcriptionTaken) {
    switches.transcriptionTaken = read;
    const on = meetings?.find(({ id }) => id === meetingId)?.transcribed ?? null;
    switches.transcriptionOf = { meetingId, on };
    switches.transcription = { ...switches.transcription, answerLost: meetings === null };
  }
  changed();
}

export async function readThePublicBroadcast(
  of: SwitchesParts,
  showAsking: boolean,
): Promise<void> {
  const switches: HeldSwitches = of.switches;
  const set = (now: Partial<typeof switches.publicBroadcast>) => {
    switches.publicBroadcast = { ...switches.publicBroadcast, ...now };
  };
  if (showAsking) set({ asking: true });
  of.changed();
  const reading = of.readTheRow();
  const read = of.rowReads();
  try {
    await reading;
  } catch {
    if (!of.hasEnded() && read > switches.publicTaken) {
      switches.publicTaken = read;
      set({ on: null, answerLost: true });
    }
  }
  if (showAsking) set({ asking: false });
  of.changed();
}
