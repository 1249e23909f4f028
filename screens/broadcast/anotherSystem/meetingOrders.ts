/**
 * Takes a meeting on and off the air whose sound comes to vorbels from elsewhere, a step at a time.
 * Before each order vorbels is asked what the council is doing; where an answer was lost, what it does
 * then tells whether the order was carried out.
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
  /** Fails as a session that is over, once the person has left. */
  checkThatItMayBegin(): void;
};

export type MeetingOrders = {
  /** Refused while the council is on air. */
  isOnePrepared(row: ControlRow): boolean;
  prepare(meetingId: number): Promise<void>;
  /** Refused once it is on air. */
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
