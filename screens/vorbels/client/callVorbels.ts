/**
 * Every request of the screens to vorbels goes through here. It gives a JSON object whose `success`
 * is 1, or fails with a VorbelsError that has a finished sentence. Nothing is tried twice.
 */
import { isARecord } from '../../../tools/records.ts';
import {
  MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT,
  SOMETHING_UNEXPECTED_TEXT,
  VorbelsError,
} from './vorbelsError.ts';
import type { VorbelsSession } from './vorbelsSession.ts';
import { requestAddress } from './address.ts';
import { type JsonAnswer, type JsonRequest, requestJson } from './jsonRequest.ts';
import { withRefusalsInWords } from './refusals.ts';

export type VorbelsRequest = JsonRequest & {
  /** The session whose token is sent. */
  session?: VorbelsSession;
  /** The path, with its variable pieces already encoded. */
  path: string;
  query?: Readonly<Record<string, string>>;
  timeoutMilliseconds?: number;
};
export type VorbelsAnswer = Readonly<Record<string, unknown>>;

export const REQUEST_TIMEOUT_MILLISECONDS = 20_000;
const REACHABILITY_PROBE_TIMEOUT_MILLISECONDS = 5000;
/** Any answer to this request shows that vorbels is there. */
const REACHABILITY_PROBE_PATH = '/info/stats/meetings';

export const MESSAGE_CANNOT_BE_REACHED =
  'Ondraval cannot be reached. Check the connection and try again.';
const MESSAGE_WOULD_NOT_TAKE_THIS =
  'Ondraval is answering, but it would not take this from the app. Try again, and call support if it says this again.';
const MESSAGE_TOO_MANY_ATTEMPTS =
  'Too many attempts from this connection. Wait a minute and try again.';
export const MESSAGE_HAVING_TROUBLE = 'Ondraval is having trouble just now. Try again in a moment.';

export async function callVorbels(request: VorbelsRequest): Promise<VorbelsAnswer> {
  const { ok, status, json } = await send(request);
  const answer = isARecord(json) ? json : null;
  if (ok && answer?.['success'] === 1) return answer;
  throw new VorbelsError(status, messageForStatus(status, answer), answer, json);
}

/**
 * Sends an order about the session's council. The routes for orders refuse an ended session and an
 * unknown meeting with status 200, which this turns into failures like all others.
 */
export function postToVorbels(
  session: VorbelsSession,
  path: string,
  order: Readonly<Record<string, unknown>>,
): Promise<VorbelsAnswer> {
  const body = { account: session.council, ...order };
  return withRefusalsInWords(callVorbels({ method: 'POST', path, session, body }), {
    'Event Not Found': MEETING_NOT_KNOWN_CHOOSE_AGAIN_TEXT,
  });
}

async function send(request: VorbelsRequest): Promise<JsonAnswer> {
  const token = (await request.session?.token()) ?? request.token ?? null;
  const timeout = AbortSignal.timeout(request.timeoutMilliseconds ?? REQUEST_TIMEOUT_MILLISECONDS);
  try {
    return await requestJson(
      requestAddress(request.path, request.query),
      { ...request, token },
      timeout,
    );
  } catch {
    throw new VorbelsError(null, await noAnswerMessage(request.method, timeout.aborted));
  }
}

function messageForStatus(status: number, answer: VorbelsAnswer | null): string {
  if (status >= 500) return MESSAGE_HAVING_TROUBLE;
  const message = answer?.['message'];
  if (status >= 400 && typeof message === 'string' && message.trim() !== '') return message;
  return status === 429 ? MESSAGE_TOO_MANY_ATTEMPTS : SOMETHING_UNEXPECTED_TEXT;
}

/**
 * Some networks let requests that read through, but block PUT. Then telling people to check their
 * connection wouldn't help them.
 */
async function noAnswerMessage(method: string, timedOut: boolean): Promise<string> {
  if (timedOut || method !== 'PUT') return MESSAGE_CANNOT_BE_REACHED;
  try {
    await fetch(requestAddress(REACHABILITY_PROBE_PATH), {
      mode: 'no-cors',
      cache: 'no-store',
      signal: AbortSignal.timeout(REACHABILITY_PROBE_TIMEOUT_MILLISECONDS),
    });
    return MESSAGE_WOULD_NOT_TAKE_THIS;
  } catch {
    return MESSAGE_CANNOT_BE_REACHED;
  }
}
