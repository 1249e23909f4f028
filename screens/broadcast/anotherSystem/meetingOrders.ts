/**
 * Takes a meeting that another system streams on and off the air. Before each request, vorbels is
 * asked what the council is doing. If the answer to a request is lost, vorbels is asked again to
 * see whether it was carried out.
 */
import {
  isLiveFor,
  isStreamingOrPaused,
  preparedMeetingId,
  type ControlRow,
} from '../../../protocol/controlRow.ts';
import { isSessionLost, isNotAnswering } from '../../vorbels/client/vorbelsError.ts';
import type { BroadcastCalls } from '../controller/controllerParts.ts';
import { isNoAnswer, OfficerRefusal } from '../controller/failures.ts';
import {
  MESSAGE_NOT_GOT_READY,
  MESSAGE_READINESS_NOT_KNOWN,
  MESSAGE_STOP_NOT_CONFIRMED,
} from '../words/anotherSystem.ts';
import {
  MESSAGE_COUNCIL_ALREADY_BROADCASTING,
  MESSAGE_COUNCIL_NOW_BROADCASTING_ANOTHER,
  MESSAGE_NOT_REACHED_TO_START,
} from '../words/steps.ts';

export type MeetingOrdersParts = {
  vorbels: Pick<
    BroadcastCalls,
    'prepareMeeting' | 'unprepareMeeting' | 'startMeeting' | 'stopMeeting'
  >;
  readTheRow(): Promise<ControlRow>;
  /** Throws the failure of a lost session if the person has left. */
  checkThatItMayBegin(): void;
};

export type MeetingOrders = {
  /** Throws if the council is on air. */
  isOnePrepared(row: ControlRow): boolean;
  prepare(meetingId: number): Promise<void>;
  /** Throws if the meeting is on air by now. */
  unprepare(meetingId: number): Promise<void>;
  start(
    meetingId: number,
    options: Parameters<BroadcastCalls['startMeeting']>[1],
  ): Promise<{ reachesListeners: boolean }>;
  stop(meetingId: number): Promise<void>;
};

export function createMeetingOrders(parts: MeetingOrdersParts): MeetingOrders {
  const { vorbels, readTheRow, checkThatItMayBegin } = parts;
  return {
    isOnePrepared(row) {
      if (isStreamingOrPaused(row)) throw new OfficerRefusal(MESSAGE_COUNCIL_ALREADY_BROADCASTING);
      return preparedMeetingId(row) !== null;
    },
    async prepare(meetingId) {
      try {
        checkThatItMayBegin();
        await vorbels.prepareMeeting(meetingId);
      } catch (failure) {
        if (!isNotAnswering(failure)) throw failure;
        const now = await readTheRow().catch(() => null);
        if (now === null) throw new OfficerRefusal(MESSAGE_READINESS_NOT_KNOWN);
        if (preparedMeetingId(now) !== meetingId) throw new OfficerRefusal(MESSAGE_NOT_GOT_READY);
      }
    },
    async unprepare(meetingId) {
      const row = await readTheRow();
      if (isLiveFor(row, meetingId)) throw new OfficerRefusal(MESSAGE_COUNCIL_ALREADY_BROADCASTING);
      if (preparedMeetingId(row) !== meetingId) return;
      await vorbels.unprepareMeeting();
    },
    async start(meetingId, options) {
      const row = await readTheRow();
      if (isStreamingOrPaused(row) && !isLiveFor(row, meetingId)) {
        throw new OfficerRefusal(MESSAGE_COUNCIL_NOW_BROADCASTING_ANOTHER);
      }
      try {
        checkThatItMayBegin();
        return await vorbels.startMeeting(meetingId, options);
      } catch (failure) {
        throw isNoAnswer(failure) ? new OfficerRefusal(MESSAGE_NOT_REACHED_TO_START) : failure;
      }
    },
    async stop(meetingId) {
      try {
        if (!isLiveFor(await readTheRow(), meetingId)) return;
        await vorbels.stopMeeting(meetingId);
      } catch (failure) {
        throw isSessionLost(failure) ? failure : new OfficerRefusal(MESSAGE_STOP_NOT_CONFIRMED);
      }
    },
  };
}
