/** Turns the failure of a step into the sentence that the officer reads. */
import {
  failureKind,
  isInTrouble,
  MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT,
  messageOf as messageOfVorbels,
  SOMETHING_UNEXPECTED_TEXT,
  VorbelsError,
} from '../../vorbels/client/vorbelsError.ts';
import {
  MESSAGE_BROADCAST_REFUSED,
  MESSAGE_DEVICE_WOULD_NOT_START,
  MESSAGE_MICROPHONE_NOT_OPENED,
  MESSAGE_STOPPED_UNASKED,
  JUDGEMENT_IN_WORDS,
} from '../words/capture.ts';
import { MESSAGE_COUNCIL_ALREADY_BROADCASTING } from '../words/steps.ts';

/** A refusal whose message is shown to the officer as it stands. */
export class OfficerRefusal extends Error {
  override readonly name = 'OfficerRefusal';
}

/** The device has stopped, but vorbels could not be told. */
export class StopNotToldError extends Error {
  override readonly name = 'StopNotToldError';
  constructor(cause: unknown) {
    super('vorbels could not be told the meeting is over', { cause });
  }
}

export function messageOf(failure: unknown): string {
  // Another meeting may go live between reading the row and the request.
  const isAnotherLive =
    failure instanceof VorbelsError && failure.answer?.['message'] === 'Broadcast Running';
  if (isAnotherLive) return MESSAGE_COUNCIL_ALREADY_BROADCASTING;
  return failure instanceof OfficerRefusal ? failure.message : messageOfVorbels(failure);
}

/** Use this to keep a promise's failure as a value, to be looked at later. */
export function asTheFailure(failure: unknown): unknown {
  return failure;
}

export function asAnOfficerRefusal(failure: unknown): OfficerRefusal {
  const message = failure instanceof Error ? failure.message : '';
  return new OfficerRefusal(message || SOMETHING_UNEXPECTED_TEXT);
}

/** For calls to the capture whose refusals are always sentences for the officer. */
export async function refusedInWords<Value>(work: Promise<Value>): Promise<Value> {
  try {
    return await work;
  } catch (failure) {
    throw asAnOfficerRefusal(failure);
  }
}

/** Says why the capture ended a broadcast by itself. */
export function captureRefusalText(ended: string | null): string {
  switch (ended) {
    case 'refused':
      return MESSAGE_BROADCAST_REFUSED;
    case 'noLongerLive':
      return JUDGEMENT_IN_WORDS.noLongerLive;
    case 'noMicrophone':
      return MESSAGE_MICROPHONE_NOT_OPENED;
    case 'notAllowed':
      return MESSAGE_DEVICE_WOULD_NOT_START;
    default:
      return MESSAGE_STOPPED_UNASKED;
  }
}

export function isMeetingNotKnown(failure: unknown): boolean {
  return failure instanceof VorbelsError && failure.message === MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT;
}

export function isNoAnswer(failure: unknown): boolean {
  return failureKind(failure) === 'noAnswer';
}

export function isTroubleAtVorbels(failure: unknown): boolean {
  return isInTrouble(failure) || failureKind(failure) === 'tooManyRequests';
}
