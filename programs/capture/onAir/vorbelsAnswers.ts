/**
 * vorbels's two public answers about a council. The control row says which meeting vorbels counts
 * as being broadcast, and nothing of sound arriving; the stream answer holds the figures that
 * vorbels last had from Wowza.
 */
import { recordFromJson } from '../../../protocol/records.ts';
import {
  ACTION_STREAMING,
  isBroadcasting,
  meetingNamed,
  type ControlRow,
} from '../../../protocol/controlRow.ts';
import {
  isMissingOrNull,
  objectOrNull,
  saysSuccess,
  text,
  trueOrFalse,
  wholeNumber,
  wholeNumberOrNull,
} from './vorbelsJson.ts';

export type VorbelsControlRow = ControlRow;

export type VorbelsStreamAnswer = {
  /** STATE_LIVE and STATE_INTERRUPTED are the words that count. */
  state: string;
  /** Names vorbels's check of Wowza; only ever compared for equality. */
  checkedAt: string | null;
  /** What Wowza receives, in bytes a second. */
  bytesInRate: number | null;
  /** Whether Wowza's push to listeners is up. */
  pushConnected: boolean | null;
};

/** No start time is known, as for a meeting begun before vorbels kept them. Never used as a time. */
export const NO_START_ANCHOR = 0;

export const STATE_LIVE = 'live';
export const STATE_INTERRUPTED = 'interrupted';

const HTTP_OK = 200;

/** Null for any answer that is not a control row. */
export function parseControlRow(httpStatus: number, body: string): VorbelsControlRow | null {
  return readWhole(httpStatus, body, (answer) => {
    const row = objectOrNull(answer, 'ctrl');
    if (row === null || isMissingOrNull(row, 'action')) return null;
    return {
      action: text(row['action']),
      eventId: isMissingOrNull(row, 'eventid') ? null : wholeNumber(row['eventid']),
      lastBroadcastEventId: isMissingOrNull(row, 'lastbroadcasteventid')
        ? null
        : wholeNumber(row['lastbroadcasteventid']),
      startedAtMs: Math.max(wholeNumberOrNull(row['startedatms']) ?? 0, NO_START_ANCHOR),
    };
  });
}

/** Null for any answer that tells nothing of the stream. */
export function parseStreamAnswer(httpStatus: number, body: string): VorbelsStreamAnswer | null {
  return readWhole(httpStatus, body, (answer) => {
    if (isMissingOrNull(answer, 'state')) return null;
    const ingest = objectOrNull(answer, 'ingest') ?? {};
    const push = objectOrNull(answer, 'push') ?? {};
    return {
      state: text(answer['state']),
      checkedAt: isMissingOrNull(answer, 'checkedAt') ? null : text(answer['checkedAt']),
      bytesInRate: isMissingOrNull(ingest, 'bytesInRate')
        ? null
        : wholeNumber(ingest['bytesInRate']),
      pushConnected: isMissingOrNull(push, 'connected') ? null : trueOrFalse(push['connected']),
    };
  });
}

function readWhole<Answer>(
  httpStatus: number,
  body: string,
  read: (answer: Record<string, unknown>) => Answer | null,
): Answer | null {
  const answer = httpStatus === HTTP_OK ? recordFromJson(body) : null;
  if (answer === null || !saysSuccess(answer)) return null;
  try {
    return read(answer);
  } catch {
    // Not of the readers' own alone: lists nested by the thousand end in an error of the engine's own.
    return null;
  }
}

export function isForMeeting(row: VorbelsControlRow, meetingId: number): boolean {
  return meetingNamed(row) === meetingId;
}

/** A paused meeting is not streaming: nothing of it reaches listeners. */
export function isStreamingMeeting(row: VorbelsControlRow, meetingId: number): boolean {
  return row.action === ACTION_STREAMING && isForMeeting(row, meetingId);
}

export function isBroadcastingMeeting(row: VorbelsControlRow, meetingId: number): boolean {
  return isBroadcasting(row) && isForMeeting(row, meetingId);
}

/** Only then do the answer's figures describe a meeting in progress. */
export function isForARunningMeeting(answer: VorbelsStreamAnswer): boolean {
  return answer.state === STATE_LIVE || answer.state === STATE_INTERRUPTED;
}
