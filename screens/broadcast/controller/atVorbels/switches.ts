/** The switches of a meeting that is got ready on this device. They may change beside a step. */
import { isOursAnd, type Controller } from '../controller.ts';
import {
  changeThePublicBroadcast,
  changeTheTranscription,
  readThePublicBroadcast,
  readTheTranscriptionOf,
  beginTheSwitchesOf,
  type SwitchesParts,
} from './meetingSwitches.ts';
import { readTheRow, readTheRowQuietly, tokenOrSignedOut } from './row.ts';

/** This device's meeting while it is prepared, else the one whose sound comes from elsewhere. */
export function meetingOfTheSwitches(controller: Controller): number | null {
  const { held } = controller;
  const isPrepared = isOursAnd(controller, held.status, 'prepared');
  if (isPrepared || held.anotherSystem.meeting === null) return held.status.meetingId || null;
  return held.anotherSystem.meeting.id;
}

export function transcriptionOn(controller: Controller): boolean | null {
  const { held } = controller;
  const meetingId = meetingOfTheSwitches(controller);
  if (meetingId === null) return null;
  if (held.switches.transcriptionOf?.meetingId === meetingId)
    return held.switches.transcriptionOf.on;
  if (held.meetings.list.read !== 'loaded') return null;
  return held.meetings.list.meetings.find(({ id }) => id === meetingId)?.transcribed ?? null;
}

export function showTheSwitchesOf(controller: Controller, meetingId: number): void {
  beginTheSwitchesOf(switchesOf(controller), meetingId);
}

export async function setPublicBroadcast(controller: Controller, on: boolean): Promise<void> {
  if (controller.held.switches.publicBroadcast.changing || isStartingOrCancelling(controller))
    return;
  await changeThePublicBroadcast(switchesOf(controller), on);
}

export async function setTranscription(controller: Controller, on: boolean): Promise<void> {
  const { held } = controller;
  const meetingId = isOursAnd(controller, held.status, 'prepared')
    ? held.status.meetingId
    : (held.anotherSystem.meeting?.id ?? null);
  if (
    meetingId === null ||
    held.switches.transcription.changing ||
    isStartingOrCancelling(controller)
  )
    return;
  await changeTheTranscription(switchesOf(controller), meetingId, on);
}

export function readTheSwitches(controller: Controller, showAsking: boolean): void {
  const { held } = controller;
  const { status, anotherSystem } = held;
  const isHandedOver = status.phase === 'idle' && anotherSystem.meeting !== null;
  const meetingId = isHandedOver ? anotherSystem.meeting.id : status.meetingId;
  void readThePublicBroadcast(switchesOf(controller), showAsking);
  if (meetingId > 0) void readTheTranscriptionOf(switchesOf(controller), meetingId, showAsking);
}

/** While an answer was lost, what is so at vorbels is asked until it says. */
export function readWhatWasLost(controller: Controller): void {
  const { held } = controller;
  const meetingId = meetingOfTheSwitches(controller);
  if (held.switches.publicBroadcast.answerLost) readTheRowQuietly(controller);
  if (held.switches.transcription.answerLost && meetingId !== null) {
    void readTheTranscriptionOf(switchesOf(controller), meetingId, true);
  }
}

function switchesOf(controller: Controller): SwitchesParts {
  const { held, parts, changed } = controller;
  return {
    switches: held.switches,
    council: parts.council,
    vorbels: parts.vorbels,
    token: () => tokenOrSignedOut(controller),
    checkSession: () => held.given.checkSession(null),
    readTheRow: () => readTheRow(controller),
    rowReads: () => held.row.reads,
    changed,
    hasEnded: () => held.ended,
  };
}

function isStartingOrCancelling({ held }: Controller): boolean {
  return held.steps.now?.name === 'starting' || held.steps.now?.name === 'cancelling';
}
