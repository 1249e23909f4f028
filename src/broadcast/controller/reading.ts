/** What the controller reads of vorbels and of this device, again and again. */
import {
  isLiveFor,
  isStreamingOrPaused,
  preparedMeetingId,
  type CtrlState,
} from '../../vorbels/broadcasts/ctrlState.ts';
import { dayInLondon } from '../../words/days.ts';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { ignoringFailure, type Controller } from './controller.ts';
import type { MeetingsRead } from './controllerState.ts';
import { messageOf, StopNotToldError } from './failures.ts';
import { takeInThePublicBroadcast } from './meetingSwitches.ts';
import { recordingsHaveChanged } from './recordings/afterRecordings.ts';

const SESSION_OVER = 401;
const RECORDINGS_AGAIN_AFTER_MILLISECONDS = 2000;

export async function tokenOrSignedOut({ parts }: Controller): Promise<string> {
  const token = await parts.vorbels.currentSessionToken();
  if (token === null) throw new VorbelsError(SESSION_OVER, 'Signed out');
  return token;
}

export async function readTheRow(controller: Controller): Promise<CtrlState> {
  const { held, parts } = controller;
  held.rowReads += 1;
  const read = held.rowReads;
  const generation = held.recordingsGeneration;
  const row = await parts.vorbels.readCtrlState(parts.council);
  if (held.ended || read < held.rowTaken) return row;
  held.rowTaken = read;
  held.row = row;
  held.rowGeneration = generation;
  if (isStreamingOrPaused(row) && row.startedAtMs !== null)
    held.startedAtVorbelsMs = row.startedAtMs;
  takeInThePublicBroadcast(held, read, row);
  controller.changed();
  return row;
}

export function readTheRowQuietly(controller: Controller): void {
  ignoringFailure(readTheRow(controller));
}

/** It has just been changed: until it is read again, and whatever is still on its way, it isn't known. */
export function forgetTheRow({ held }: Controller): void {
  held.row = null;
  held.rowTaken = held.rowReads + 1;
}

export async function refreshTheMeetings(controller: Controller): Promise<void> {
  controller.held.meetings = { read: 'loading' };
  controller.changed();
  readTheRowQuietly(controller);
  await readTheMeetings(controller);
}

/** What is shown of them stays until the new list is there, or for want of one. */
export async function readTheMeetings(controller: Controller): Promise<void> {
  const { held, parts } = controller;
  held.meetingsReads += 1;
  const thisRead = held.meetingsReads;
  const day = dayInLondon(parts.now());
  const read = await parts.vorbels.readTodaysMeetings(parts.council).then(
    (meetings): MeetingsRead => ({ read: 'loaded', meetings }),
    (failure: unknown): MeetingsRead => ({ read: 'failed', message: messageOf(failure) }),
  );
  // They may have been asked for again meanwhile.
  if (thisRead !== held.meetingsReads) return;
  if (read.read === 'failed' && held.meetings.read === 'loaded') return;
  held.meetings = read;
  held.meetingsOf = day;
  controller.changed();
}

/** The page may stay open over night, and yesterday's meetings must not be offered as today's. */
export function leaveTheMeetingsOfAnOldDay(controller: Controller): void {
  const { held, parts } = controller;
  if (held.meetings.read !== 'loaded' || held.meetingsOf === dayInLondon(parts.now())) return;
  void refreshTheMeetings(controller);
}

/** Whoever comes back to the page may have changed them elsewhere. */
export function lookAtTheMeetingsAgain(controller: Controller): void {
  leaveTheMeetingsOfAnOldDay(controller);
  if (controller.held.meetings.read !== 'loading') void readTheMeetings(controller);
}

/** Tried again for as long as it fails. */
export async function readTheRecordings(controller: Controller): Promise<void> {
  const { held, parts } = controller;
  if (parts.capture === null) return;
  held.recordingsReads += 1;
  const read = held.recordingsReads;
  const wasIdle = held.status.phase === 'idle';
  try {
    const recordings = await parts.capture.recordings();
    if (held.ended || read < held.recordingsTaken) return;
    held.recordingsTaken = read;
    held.recordings = recordings;
  } catch {
    if (held.ended || read !== held.recordingsReads) return;
    parts.timers.after(RECORDINGS_AGAIN_AFTER_MILLISECONDS, () => {
      if (!held.ended && read === held.recordingsReads) void readTheRecordings(controller);
    });
    return;
  }
  recordingsHaveChanged(controller);
  if (wasIdle && held.status.phase === 'idle') decideOnThem(controller);
  controller.changed();
}

export async function unprepareIfPrepared(
  controller: Controller,
  meetingId: number,
): Promise<void> {
  const { vorbels, council } = controller.parts;
  if (preparedMeetingId(await readTheRow(controller)) !== meetingId) return;
  await vorbels.unprepareMeeting(await tokenOrSignedOut(controller), council);
}

/** Whether it was live, and has been stopped. */
export async function stopAtVorbelsIfLive(
  controller: Controller,
  meetingId: number,
): Promise<boolean> {
  const { vorbels, council } = controller.parts;
  try {
    if (!isLiveFor(await readTheRow(controller), meetingId)) return false;
    await vorbels.stopMeeting(await tokenOrSignedOut(controller), council, meetingId);
    forgetTheRow(controller);
    return true;
  } catch (failure) {
    throw new StopNotToldError(failure);
  }
}

export function tellVorbelsHasTheStop({ parts }: Controller, recording: string | null): void {
  if (recording !== null) ignoringFailure(parts.capture?.vorbelsHasTheStop(recording));
}

function decideOnThem({ held, parts }: Controller): void {
  const unfinished = held.recordings
    .filter(({ council, over }) => council === parts.council && !over)
    .map(({ id }) => id);
  if (unfinished.some((id) => !held.unfinishedSeen.has(id))) {
    held.recordingsGeneration += 1;
    held.lastDecisionDone = '';
  }
  held.unfinishedSeen = new Set(unfinished);
  held.recordingsToDecideOn = held.recordings;
}
