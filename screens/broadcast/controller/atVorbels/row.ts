/**
 * Reads the council's control row at vorbels, which says what is on air, and ends the meeting that
 * it shows.
 */
import { isLiveFor, preparedMeetingId, type ControlRow } from '../../../../protocol/controlRow.ts';
import { isAnswerLost } from '../../../vorbels/client/vorbelsError.ts';
import { MESSAGE_STOP_NOT_TOLD } from '../../words/stopping.ts';
import { ignoringFailure, type Controller } from '../controller.ts';
import { askForTheRow, forgetTheRow, keepTheRow } from '../known/row.ts';
import { theProblemIsOver } from '../known/steps.ts';
import { takeInThePublicBroadcast } from '../known/switches.ts';
import { StopNotToldError } from '../failures.ts';
import { noStopIsOwed, oweTheStop, theStopOwed } from '../owedStop.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';
import { every } from '../../../../tools/timers.ts';

const READ_WHILE_IDLE_EVERY_MILLISECONDS = 10_000;
/** How long ago vorbels's last look at the stream can be. */
const LOOKS_AT_THE_STREAM_EVERY_MILLISECONDS = 5000;
/** Long enough for a Stop that nothing holds up. */
const LATE_AFTER_MILLISECONDS = 10_000;

export async function readTheRow(controller: Controller): Promise<ControlRow> {
  const { known, parts } = controller;
  const read = askForTheRow(known.row);
  const { generation } = known.recordings;
  const now = await parts.vorbels.readControlRow();
  if (known.ended || read < known.row.taken) return now;
  keepTheRow(known.row, read, now, generation);
  const owed = theStopOwed(controller);
  if (owed !== null && !isLiveFor(now, owed.meetingId)) vorbelsHasTheStop(controller);
  takeInThePublicBroadcast(known.switches, read, now.public);
  controller.changed();
  return now;
}

export function readTheRowQuietly(controller: Controller): void {
  ignoringFailure(readTheRow(controller));
}

/**
 * Reads the row while this device is idle, so that the page can say whether another device
 * broadcasts.
 */
export function watchForOtherDevices(controller: Controller): Watch {
  const { known, parts } = controller;
  return {
    key: () => whileSo(known.status.phase === 'idle' && !known.anotherSystem.holds),
    begin: () =>
      every(parts.timers, READ_WHILE_IDLE_EVERY_MILLISECONDS, () => readTheRowQuietly(controller)),
  };
}

export async function unprepareIfPrepared(
  controller: Controller,
  meetingId: number,
): Promise<void> {
  if (preparedMeetingId(await readTheRow(controller)) !== meetingId) return;
  await controller.parts.vorbels.unprepareMeeting();
}

/**
 * Gives whether the meeting was live and has been stopped. When the Stop comes late, a broadcast
 * that began after it belongs to somebody else and is left alone.
 */
export async function stopAtVorbelsIfLive(
  controller: Controller,
  meetingId: number,
  pressedAt = controller.parts.now(),
): Promise<boolean> {
  const { council, memory, now } = controller.parts;
  try {
    const row = await readTheRow(controller);
    if (!isLiveFor(row, meetingId)) return false;
    const isLate = now() - pressedAt >= LATE_AFTER_MILLISECONDS;
    if (isLate && (await hasBegunSince(controller, row, pressedAt))) {
      vorbelsHasTheStop(controller);
      return false;
    }
    await stopAtVorbels(controller, meetingId);
    return true;
  } catch (failure) {
    oweTheStop(memory, { council, meetingId, pressedAt });
    throw new StopNotToldError(failure);
  }
}

function vorbelsHasTheStop(controller: Controller): void {
  noStopIsOwed(controller);
  theProblemIsOver(controller.known.steps, MESSAGE_STOP_NOT_TOLD);
}

/**
 * Whether the broadcast has begun, or was resumed, since this time of this device's. It is compared
 * by vorbels's own clock, which its last look at the stream tells, as a device's can be an hour
 * wrong. The meeting would then stay on air, or somebody else's would be stopped.
 */
export async function hasBegunSince(
  { parts }: Controller,
  { startedAtMs }: ControlRow,
  time: number,
): Promise<boolean> {
  if (startedAtMs === null) return false;
  // Taken before the question: a slow answer would let a start just before `time` count as later.
  const ago = parts.now() - time;
  const stream = await parts.vorbels.readStreamHealth();
  const lookedAt = Date.parse(stream?.checkedAt ?? '');
  const nowAtVorbels = lookedAt + LOOKS_AT_THE_STREAM_EVERY_MILLISECONDS;
  return startedAtMs > (Number.isNaN(lookedAt) ? time : nowAtVorbels - ago);
}

/** If the answer to the stop is lost, the row tells whether the meeting was stopped. */
export async function stopAtVorbels(controller: Controller, meetingId: number): Promise<void> {
  try {
    await controller.parts.vorbels.stopMeeting(meetingId);
  } catch (failure) {
    const row = isAnswerLost(failure) ? await readTheRow(controller).catch(() => null) : null;
    if (row === null || isLiveFor(row, meetingId)) throw failure;
  }
  vorbelsHasTheStop(controller);
  forgetTheRow(controller.known.row);
}

export function tellVorbelsHasTheStop({ parts }: Controller, recording: string | null): void {
  if (recording !== null) ignoringFailure(parts.capture?.vorbelsHasTheStop(recording));
}
