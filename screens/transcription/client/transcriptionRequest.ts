/**
 * Every request to the transcription service, a server beside vorbels, goes through here. It gives
 * JSON, or fails with a TranscriptionError. Nothing is tried twice.
 */
import { isARecord, textIn } from '../../../tools/records.ts';
import { SETTINGS } from '../../../protocol/settings.ts';
import {
  MESSAGE_CANNOT_BE_REACHED,
  MESSAGE_HAVING_TROUBLE,
  REQUEST_TIMEOUT_MILLISECONDS,
} from '../../vorbels/client/callVorbels.ts';
import {
  type JsonAnswer,
  type JsonRequest,
  requestJson,
} from '../../vorbels/client/jsonRequest.ts';
import {
  NOT_ACCEPTED_MESSAGE,
  SOMETHING_UNEXPECTED_TEXT,
} from '../../vorbels/client/vorbelsError.ts';
import { isNotAccepted, TranscriptionError } from './transcriptionError.ts';
import type { VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';

/** The address is the same whichever vorbels the application uses. */
const TRANSCRIPTION_BASE_ADDRESS = SETTINGS.transcriptionUrl;

const MESSAGE_SIGN_IN_NOT_CHECKED =
  'Ondraval cannot check your sign-in just now. Try again in a moment.';
const MESSAGE_ANOTHER_COUNCILS = "This transcript is another council's.";
const MESSAGE_NOT_THERE = "That meeting's transcript is not there any more.";

/** `path` has its variable pieces already encoded. */
export async function transcriptionRequest(
  method: JsonRequest['method'],
  path: string,
  session: VorbelsSession,
  body?: Readonly<Record<string, unknown>>,
): Promise<Readonly<Record<string, unknown>>> {
  // The token is awaited before send is called, so a failure to get one is not reported as a
  // server that cannot be reached, and the wait does not use up the request's timeout. Without a
  // body the key is left out altogether.
  const { ok, status, json } = await send(path, {
    method,
    token: await tokenOf(session),
    ...(body && { body }),
  });
  // Success needs JSON too: a 204 with nothing in it fails below. JSON that is not an object
  // becomes an empty one, and the reader decides whether that will do.
  if (ok && json !== null) return isARecord(json) ? json : {};
  throw new TranscriptionError(status, transcriptionFailureInWords(status, json));
}

async function tokenOf(session: VorbelsSession): Promise<string> {
  try {
    return await session.token();
  } catch (failure) {
    // A 401 met while getting the token is turned into this service's own error, so
    // tellingOfTheSession adds its note about unsaved corrections. Other failures pass unchanged.
    throw isNotAccepted(failure) ? new TranscriptionError(401, NOT_ACCEPTED_MESSAGE) : failure;
  }
}

async function send(path: string, request: JsonRequest): Promise<JsonAnswer> {
  const timeout = AbortSignal.timeout(REQUEST_TIMEOUT_MILLISECONDS);
  try {
    return await requestJson(TRANSCRIPTION_BASE_ADDRESS + path, request, timeout);
  } catch {
    // A null status marks that no answer came, whether through the timeout or the connection.
    throw new TranscriptionError(null, MESSAGE_CANNOT_BE_REACHED);
  }
}

/**
 * 503 has to be tested before the wider range from 500 up. Only a 409 shows the service's own
 * sentence; a 400 with an `error` still gets the general one.
 */
function transcriptionFailureInWords(status: number, json: unknown): string {
  if (status === 409)
    return (isARecord(json) && textIn(json, 'error')) || SOMETHING_UNEXPECTED_TEXT;
  if (status === 503) return MESSAGE_SIGN_IN_NOT_CHECKED;
  if (status >= 500) return MESSAGE_HAVING_TROUBLE;
  if (status === 403) return MESSAGE_ANOTHER_COUNCILS;
  return status === 404 ? MESSAGE_NOT_THERE : SOMETHING_UNEXPECTED_TEXT;
}
