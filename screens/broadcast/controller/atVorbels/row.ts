/** The council's row at vorbels: what it says is on air, and what is changed there by it. */
import {
  isLiveFor,
  isStreamingOrPaused,
  preparedMeetingId,
  type ControlRow,
} from '../../../../protocol/controlRow.ts';
import { ignoringFailure, type Controller } from '../controller.ts';
import type { HeldRow } from '../known/known.ts';
import { StopNotToldError } from '../failures.ts';
import { takeInThePublicBroadcast } from './meetingSwitches.ts';

export async function readTheRow(controller: Controller): Promise<ControlRow> {
  const { known, parts } = controller;
  const row: HeldRow = known.row;
  row.reads += 1;
  const read = row.reads;
  const { generation } = known.recordings;
  const now = await parts.vorbels.readControlRow();
  if (known.ended || read < row.taken) return now;
  row.taken = read;
  row.now = now;
  row.generation = generation;
  if (isStreamingOrPaused(now) && now.startedAtMs !== null) {
    row.startedAtVorbelsMs = now.startedAtMs;
  }
  takeInThePublicBroadcast(known.switches, read, now);
  controller.changed();
  return now;
}

export function readTheRowQuietly(controller: Controller): void {
  ignoringFailure(readTheRow(controller));
}

/** It has just been changed: until it is read again, and whatever is still on its way, it isn't known. */
export function forgetTheRow({ known }: Controller): void {
  const row: HeldRow = known.row;
  row.now = null;
  row.taken = row.reads + 1;
}

/** A meeting that is only prepared has not started. */
export function forgetWhenItStarted({ known }: Controller): void {
  const row: HeldRow = known.row;
  row.startedAtVorbelsMs = null;
}

/** Public broadcast may be on, and vorbels unable to start the stream to listeners. */
export function noteWhetherListenersCanHear({ known }: Controller, canHear: boolean): void {
  const row: HeldRow = known.row;
  row.listenersCannotHear = !canHear;
}

export async function unprepareIfPrepared(
  controller: Controller,
  meetingId: number,
): Promise<void> {
  if (preparedMeetingId(await readTheRow(controller)) !== meetingId) return;
  await controller.parts.vorbels.unprepareMeeting();
}

/** Whether it was live, and has been stopped. One that began later is somebody else's to stop. */
export async function stopAtVorbelsIfLive(
  controller: Controller,
  meetingId: number,
  begunBefore = Infinity,
): Promise<boolean> {
  try {
    const row = await readTheRow(controller);
    if (!isLiveFor(row, meetingId) || (row.startedAtMs ?? 0) > begunBefore) return false;
    await controller.parts.vorbels.stopMeeting(meetingId);
    forgetTheRow(controller);
    return true;
  } catch (failure) {
    throw new StopNotToldError(failure);
  }
}

export function tellVorbelsHasTheStop({ parts }: Controller, recording: string | null): void {
  if (recording !== null) ignoringFailure(parts.capture?.vorbelsHasTheStop(recording));
}
