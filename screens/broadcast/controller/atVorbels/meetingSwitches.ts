/**
 * The two switches that vorbels stores: public broadcast, for the council, and transcription, for a
 * meeting. Reads are numbered, so that an older one never undoes a change.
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
import type { MeetingSwitch, PublicBroadcast } from '../controllerState.ts';
import {
  askForTheTranscription,
  keepTheTranscription,
  leaveOutRowReadsUpTo,
  notePublicBroadcast,
  noteTranscription,
  takeInThePublicBroadcast,
  type SwitchesRead,
} from '../known/switches.ts';
import { isMeetingNotKnown } from '../failures.ts';

/** What the switches need from the broadcast that they belong to. */
export type SwitchesParts = {
  readonly switches: SwitchesRead;
  vorbels: Pick<
    BroadcastCalls,
    'readMeetingsWindow' | 'changePublicBroadcast' | 'changeTranscription'
  >;
  checkSession(): void;
  /** The control row also says whether the broadcast is public. */
  readTheRow(): Promise<unknown>;
  /**
   * The number of the latest row read. Taken right after `readTheRow()` is called, it stands for
   * that read.
   */
  rowReads(): number;
  changed(): void;
  hasEnded(): boolean;
};

/**
 * Holds `changing` until the request is settled. A refusal leaves `on` as it was and only sets a
 * problem, while a lost answer makes `on` unknown.
 */
export async function changeThePublicBroadcast(of: SwitchesParts, on: boolean): Promise<void> {
  const { switches, vorbels } = of;
  const set = (now: Partial<PublicBroadcast>) => {
    notePublicBroadcast(switches, now);
    of.changed();
  };
  set({ changing: true, problem: null });
  try {
    const pushed = await vorbels.changePublicBroadcast(on);
    const notFollowed = on
      ? MESSAGE_PUBLIC_ON_STREAM_NOT_STARTED
      : MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED;
    // Row reads that began before the change was answered may still bring the old value. This has
    // to come before the new `readTheRow()` below, or that read would be left out too.
    leaveOutRowReadsUpTo(switches, of.rowReads());
    set({
      on,
      answerLost: false,
      problem: pushed === false ? notFollowed : null,
      streamNotStopped: !on && pushed === false,
    });
    ignoringFailure(of.readTheRow());
  } catch (failure) {
    if (isSessionLost(failure)) of.checkSession();
    else if (isNotAnswering(failure)) {
      // Without an answer, the change may or may not have been made. So `on` becomes null, and a
      // new row read has to tell.
      leaveOutRowReadsUpTo(switches, of.rowReads());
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
  const { switches, vorbels } = of;
  const set = (now: Partial<MeetingSwitch>) => {
    noteTranscription(switches, now);
    of.changed();
  };
  // Null stands for a lost answer. The value is then unknown, and the list of meetings is read to
  // find it.
  const takeTheAnswer = (answered: boolean | null) => {
    // Another meeting may have been prepared in the meantime.
    if (switches.transcriptionOf && switches.transcriptionOf.meetingId !== meetingId) return;
    keepTheTranscription(switches, meetingId, answered);
    set({ answerLost: answered === null });
    if (answered === null) void readTheTranscriptionOf(of, meetingId, true);
  };
  set({ changing: true, problem: null });
  try {
    takeTheAnswer(await vorbels.changeTranscription(meetingId, on));
  } catch (failure) {
    if (isSessionLost(failure)) of.checkSession();
    else if (isNotAnswering(failure)) takeTheAnswer(null);
    else {
      const isNotKnown = isMeetingNotKnown(failure);
      set({ problem: isNotKnown ? MESSAGE_MEETING_NOT_KNOWN : MESSAGE_NOT_CHANGED });
    }
  }
  set({ changing: false });
}

/** Forgets the last meeting's switches when another one is prepared or handed over. */
export function beginTheSwitchesOf(of: SwitchesParts, meetingId: number): void {
  const { switches } = of;
  notePublicBroadcast(switches, { problem: null, streamNotStopped: false });
  noteTranscription(switches, { problem: null, answerLost: false });
  // Null clears the last meeting's value, so that it isn't shown for this one while the read below
  // is under way.
  keepTheTranscription(switches, meetingId, null);
  void readTheTranscriptionOf(of, meetingId, true);
}

/**
 * Finds the meeting in the window of meetings and keeps its value, unless a later read was taken
 * first. A failed read doesn't reject: it counts as a list of null.
 */
export async function readTheTranscriptionOf(
  of: SwitchesParts,
  meetingId: number,
  showAsking: boolean,
): Promise<void> {
  const { switches, vorbels, changed } = of;
  const read = askForTheTranscription(switches);
  if (showAsking) noteTranscription(switches, { asking: true });
  changed();
  const meetings = await vorbels.readMeetingsWindow().catch(() => null);
  if (of.hasEnded()) return;
  // Only the newest read ends the asking. If read 4 returns while read 5 is under way, `asking`
  // stays true.
  if (read === switches.transcriptionReads) noteTranscription(switches, { asking: false });
  // Reads may return out of order. If read 5 has been taken and read 4 returns after it, 4 > 5 is
  // false and its value is dropped.
  if (read > switches.transcriptionTaken) {
    const on = meetings?.find(({ id }) => id === meetingId)?.transcribed ?? null;
    keepTheTranscription(switches, meetingId, on, read);
    // A meeting that is missing from the list also gives null, but the answer counts as lost only
    // if the list itself couldn't be read.
    noteTranscription(switches, { answerLost: meetings === null });
  }
  changed();
}

export async function readThePublicBroadcast(
  of: SwitchesParts,
  showAsking: boolean,
): Promise<void> {
  const { switches } = of;
  if (showAsking) notePublicBroadcast(switches, { asking: true });
  of.changed();
  const reading = of.readTheRow();
  // Has to follow the call above without an `await` between them, or another read could have begun
  // and the number would be that one's.
  const read = of.rowReads();
  try {
    await reading;
  } catch {
    // Only a failure is noted here, as null under this read's number.
    if (!of.hasEnded()) takeInThePublicBroadcast(switches, read, null);
  }
  if (showAsking) notePublicBroadcast(switches, { asking: false });
  of.changed();
}
