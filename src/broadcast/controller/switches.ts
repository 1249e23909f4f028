/** The switches of a meeting that is got ready on this device. They may change beside a step. */
import type { WindowMeeting } from '../../vorbels/meetings/windowMeeting.ts';
import { isOursAnd, type Controller } from './controller.ts';
import {
  changeThePublicBroadcast,
  changeTheTranscription,
  readTheTranscriptionOf,
  beginTheSwitchesOf,
  type SwitchesParts,
} from './meetingSwitches.ts';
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

export function showTheSwitchesOf(controller: Controller, meetingId: number): void {
  beginTheSwitchesOf(switchesOf(controller), meetingId);
}

export function switchesFor(controller: Controller, meeting: WindowMeeting | null): void {
  controller.held.switchesMeeting = meeting;
  if (meeting !== null) showTheSwitchesOf(controller, meeting.id);
  controller.changed();
}

export async function setPublicBroadcast(controller: Controller, on: boolean): Promise<void> {
  if (controller.held.publicBroadcast.changing || isStartingOrCancelling(controller)) return;
  await changeThePublicBroadcast(switchesOf(controller), on);
}

export async function setTranscription(controller: Controller, on: boolean): Promise<void> {
  const { held } = controller;
  const meetingId = isOursAnd(controller, held.status, 'prepared')
    ? held.status.meetingId
    : (held.switchesMeeting?.id ?? null);
  if (meetingId === null || held.transcription.changing || isStartingOrCancelling(controller))
    return;
  await changeTheTranscription(switchesOf(controller), meetingId, on);
}

export function readTheSwitches(controller: Controller, showAsking: boolean): void {
  const { held } = controller;
  const { status, switchesMeeting } = held;
  const isHandedOver = status.phase === 'idle' && switchesMeeting !== null;
  const meetingId = isHandedOver ? switchesMeeting.id : status.meetingId;
  void readThePublicBroadcast(controller, showAsking);
  if (meetingId > 0) void readTheTranscriptionOf(switchesOf(controller), meetingId, showAsking);
}

/** While an answer was lost, what is so at vorbels is asked until it says. */
export function readWhatWasLost(controller: Controller): void {
  const { held } = controller;
  const meetingId = meetingOfTheSwitches(controller);
  if (held.publicBroadcast.answerLost) readTheRowQuietly(controller);
  if (held.transcription.answerLost && meetingId !== null) {
    void readTheTranscriptionOf(switchesOf(controller), meetingId, true);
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

function switchesOf(controller: Controller): SwitchesParts {
  const { held, parts, changed } = controller;
  return {
    held,
    council: parts.council,
    vorbels: parts.vorbels,
    token: () => tokenOrSignedOut(controller),
    checkSession: () => held.given.checkSession(null),
    readTheRow: () => readTheRowQuietly(controller),
    changed,
  };
}

function isStartingOrCancelling({ held }: Controller): boolean {
  return held.step?.name === 'starting' || held.step?.name === 'cancelling';
}
