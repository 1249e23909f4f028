/**
 * The two switches that vorbels holds: public broadcast, for the council, and transcription, for a
 * meeting. They may change beside a step. Reads are numbered: an older one never undoes a change.
 */
import {
  isSessionLost,
  MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT,
  VorbelsError,
} from '../../vorbels/vorbelsError.ts';
import type { WindowMeeting } from '../../vorbels/windowMeeting.ts';
import { MESSAGE_MEETING_NOT_KNOWN } from '../words/steps.ts';
import {
  MESSAGE_NOT_CHANGED,
  MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED,
  MESSAGE_PUBLIC_ON_STREAM_NOT_STARTED,
} from '../words/switches.ts';
import { isOursAnd, type Controller } from './controller.ts';
import { isNotAnswering } from './failures.ts';
import { readTheRow, readTheRowQuietly, tokenOrSignedOut } from './reading.ts';

/** This device's meeting while it is prepared, else the one whose sound comes from elsewhere. */
export function meetingOfTheSwitches(controller: Controller): number | null {
  const { held } = controller;
  const isPrepared = isOursAnd(controller, held.status, 'prepared');
  if (isPrepared || held.switchesMeeting === null) return held.status.meetingId || null;
  return held.switchesMeeting.id;
}

export function transcriptionOn(controller: Controller): boolean | null {
  const { held } = controller;
  const meetingId = meetingOfTheSwitches(controller);
  if (meetingId === null) return null;
  if (held.transcriptionOf?.meetingId === meetingId) return held.transcriptionOf.on;
  if (held.meetings.read !== 'loaded') return null;
  return held.meetings.meetings.find(({ id }) => id === meetingId)?.transcribed ?? null;
}

/** A meeting was prepared, or handed over: what was known was of another. */
export function showTheSwitchesOf(controller: Controller, meetingId: number): void {
  const { held } = controller;
  held.publicBroadcast = { ...held.publicBroadcast, problem: null };
  held.transcription = { ...held.transcription, problem: null, answerLost: false };
  held.transcriptionTaken = held.transcriptionReads;
  held.transcriptionOf = { meetingId, on: null };
  void readTheTranscriptionOf(controller, meetingId, true);
}

export function switchesFor(controller: Controller, meeting: WindowMeeting | null): void {
  controller.held.switchesMeeting = meeting;
  if (meeting !== null) showTheSwitchesOf(controller, meeting.id);
  controller.changed();
}

export async function setPublicBroadcast(controller: Controller, on: boolean): Promise<void> {
  const { held, parts, changed } = controller;
  if (held.publicBroadcast.changing || isStartingOrCancelling(controller)) return;
  const set = (now: Partial<typeof held.publicBroadcast>) => {
    held.publicBroadcast = { ...held.publicBroadcast, ...now };
    changed();
  };
  set({ changing: true, problem: null });
  try {
    const token = await tokenOrSignedOut(controller);
    const pushed = await parts.vorbels.changePublicBroadcast(token, parts.council, on);
    const notFollowed = on
      ? MESSAGE_PUBLIC_ON_STREAM_NOT_STARTED
      : MESSAGE_PUBLIC_OFF_STREAM_NOT_STOPPED;
    held.publicTaken = held.rowReads;
    set({ on, answerLost: false, problem: pushed === false ? notFollowed : null });
    readTheRowQuietly(controller);
  } catch (failure) {
    if (isSessionLost(failure)) held.given.checkSession(null);
    else if (isNotAnswering(failure)) {
      held.publicTaken = held.rowReads;
      set({ on: null, answerLost: true });
      readTheRowQuietly(controller);
    } else set({ problem: MESSAGE_NOT_CHANGED });
  }
  set({ changing: false });
}

export async function setTranscription(controller: Controller, on: boolean): Promise<void> {
  const { held, parts, changed } = controller;
  const meetingId = isOursAnd(controller, held.status, 'prepared')
    ? held.status.meetingId
    : (held.switchesMeeting?.id ?? null);
  if (meetingId === null || held.transcription.changing || isStartingOrCancelling(controller))
    return;
  const set = (now: Partial<typeof held.transcription>) => {
    held.transcription = { ...held.transcription, ...now };
    changed();
  };
  const isNow = (answered: boolean | null) => {
    held.transcriptionTaken = held.transcriptionReads;
    held.transcriptionOf = { meetingId, on: answered };
    set({ answerLost: answered === null });
    if (answered === null) void readTheTranscriptionOf(controller, meetingId, true);
  };
  set({ changing: true, problem: null });
  try {
    const token = await tokenOrSignedOut(controller);
    isNow(await parts.vorbels.changeTranscription(token, parts.council, meetingId, on));
  } catch (failure) {
    if (isSessionLost(failure)) held.given.checkSession(null);
    else if (isNotAnswering(failure)) isNow(null);
    else {
      const isNotKnown =
        failure instanceof VorbelsError && failure.message === MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT;
      set({ problem: isNotKnown ? MESSAGE_MEETING_NOT_KNOWN : MESSAGE_NOT_CHANGED });
    }
  }
  set({ changing: false });
}

export function readTheSwitches(controller: Controller, showAsking: boolean): void {
  const { held } = controller;
  const { status, switchesMeeting } = held;
  const isHandedOver = status.phase === 'idle' && switchesMeeting !== null;
  const meetingId = isHandedOver ? switchesMeeting.id : status.meetingId;
  void readThePublicBroadcast(controller, showAsking);
  if (meetingId > 0) void readTheTranscriptionOf(controller, meetingId, showAsking);
}

/** While an answer was lost, what is so at vorbels is asked until it says. */
export function readWhatWasLost(controller: Controller): void {
  const { held } = controller;
  const meetingId = meetingOfTheSwitches(controller);
  if (held.publicBroadcast.answerLost) readTheRowQuietly(controller);
  if (held.transcription.answerLost && meetingId !== null) {
    void readTheTranscriptionOf(controller, meetingId, true);
  }
}

async function readThePublicBroadcast(controller: Controller, showAsking: boolean): Promise<void> {
  const { held, changed } = controller;
  if (showAsking) held.publicBroadcast = { ...held.publicBroadcast, asking: true };
  changed();
  const reading = readTheRow(controller);
  const read = held.rowReads;
  try {
    await reading;
  } catch {
    if (!held.ended && read > held.publicTaken) {
      held.publicTaken = read;
      held.publicBroadcast = { ...held.publicBroadcast, on: null, answerLost: true };
    }
  }
  if (showAsking) held.publicBroadcast = { ...held.publicBroadcast, asking: false };
  changed();
}

async function readTheTranscriptionOf(
  { held, parts, changed }: Controller,
  meetingId: number,
  showAsking: boolean,
): Promise<void> {
  held.transcriptionReads += 1;
  const read = held.transcriptionReads;
  if (showAsking) held.transcription = { ...held.transcription, asking: true };
  changed();
  const meetings = await parts.vorbels.readMeetingsWindow(parts.council).catch(() => null);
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

function isStartingOrCancelling({ held }: Controller): boolean {
  return held.step?.name === 'starting' || held.step?.name === 'cancelling';
}
