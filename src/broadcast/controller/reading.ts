/** What the controller reads of vorbels and of this device, again and again. */
import {
  isLiveFor,
  isStreamingOrPaused,
  preparedMeetingId,
  type CtrlState,
} from '../../vorbels/broadcast/ctrlState.ts';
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

export async function refreshTheMeetings(controller: Controller): Promise<void> {
  const { held, parts } = controller;
  const loading: MeetingsRead = { read: 'loading' };
  held.meetings = loading;
  controller.changed();
  readTheRowQuietly(controller);
  const read = await parts.vorbels.readTodaysMeetings(parts.council).then(
    (meetings): MeetingsRead => ({ read: 'loaded', meetings }),
    (failure: unknown): MeetingsRead => ({ read: 'failed', message: messageOf(failure) }),
  );
  // They may have been asked for again meanwhile.
  if (held.meetings === loading) held.meetings = read;
  controller.changed();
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
