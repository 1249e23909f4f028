/**
 * The questions that the finishing job puts to vorbels. None ever fails: whatever goes wrong counts
 * as no answer. The job decides when to ask.
 */
import { request as requestByHttp, type IncomingMessage } from 'node:http';
import { request as requestByHttps } from 'node:https';
import type { Socket } from 'node:net';
import type { ControlRow } from '../../../protocol/controlRow.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import { NO_ANSWER, parseControlRow, type RawAnswer } from '../../shared/servers/vorbelsAnswers.ts';
import {
  parseRecordingAnswer,
  parseSignedInAnswer,
  parseStopAnswer,
  parseVersionsAnswer,
  type SignedInPerson,
  type StopAnswer,
} from './finishingAnswers.ts';
import { agentsOfTheirOwn, resetNow } from './ownAgents.ts';
import type { WowzaRecording } from './wowzaRecording.ts';

export type FinishingVorbelsClient = {
  controlRow(council: string): Promise<ControlRow | null>;
  recordingOf(
    council: string,
    meetingId: number,
    askedAtClock: number,
    sessionToken: string,
  ): Promise<WowzaRecording>;
  /** When people made each version of the meeting's recording; null when vorbels does not say. */
  versionsByPeople(
    council: string,
    meetingId: number,
    sessionToken: string,
  ): Promise<readonly number[] | null>;
  whoIsSignedIn(sessionToken: string): Promise<SignedInPerson>;
  /** Ends whatever the council is broadcasting, whichever meeting is named. */
  stop(sessionToken: string, council: string, meetingId: number): Promise<StopAnswer>;
  /** True when the last question did not reach vorbels, or vorbels said nothing for too long. */
  fellSilent(): boolean;
  /** Leaves the question in hand, and every later one, without an answer. */
  cutNow(): void;
};

export type VorbelsTimings = {
  /** The limit for connecting, and for every silence after that. */
  timeoutMilliseconds: number;
  wholeRequestWithinMilliseconds: number;
};

const TIMEOUT_MILLISECONDS = 20_000;
const WHOLE_REQUEST_WITHIN_MILLISECONDS = 60_000;

const THE_JOBS_OWN_TIMINGS: VorbelsTimings = {
  timeoutMilliseconds: TIMEOUT_MILLISECONDS,
  wholeRequestWithinMilliseconds: WHOLE_REQUEST_WITHIN_MILLISECONDS,
};

/** Far longer than any answer that vorbels gives. */
const LARGEST_ANSWER_BYTES = 4 * 1024 * 1024;

type Question = {
  method: 'GET' | 'POST';
  route: string;
  sessionToken?: string;
  body?: string;
};

/** The address is vorbels's without a slash at its end. */
export function createFinishingVorbels(
  vorbelsAddress: string,
  timings: VorbelsTimings = THE_JOBS_OWN_TIMINGS,
  timers: Timers = realTimers,
): FinishingVorbelsClient {
  let isCut = false;
  let connection: Socket | null = null;
  let wasReached = false;
  let fellSilent = false;
  const agents = agentsOfTheirOwn((made) => {
    connection = made;
    made.once('connect', () => (wasReached = true));
    if (isCut) resetNow(made);
  });

  function put({ method, route, sessionToken, body }: Question): Promise<RawAnswer> {
    const { promise, resolve } = Promise.withResolvers<RawAnswer>();
    wasReached = false;
    fellSilent = false;
    const headers = {
      Accept: 'application/json',
      ...(sessionToken !== undefined && { Authorization: `Bearer ${sessionToken}` }),
      ...(body !== undefined && {
        'Content-Type': 'application/json',
        'Content-Length': Buffer.byteLength(body),
      }),
    };
    const options = { method, headers, timeout: timings.timeoutMilliseconds };
    const take = (answer: IncomingMessage) => {
      textOf(answer).then(
        (whole) => resolve({ status: answer.statusCode ?? 0, body: whole }),
        () => resolve(NO_ANSWER),
      );
    };
    const url = new URL(vorbelsAddress + route);
    const request =
      url.protocol === 'https:'
        ? requestByHttps(url, { ...options, agent: agents.https }, take)
        : requestByHttp(url, { ...options, agent: agents.http }, take);
    const leaveIt = () => {
      fellSilent = true;
      // Settled here, as a request without a connection tells of its end only once it would have
      // had one.
      resolve(NO_ANSWER);
      request.destroy();
    };
    const stopWaiting = timers.after(timings.wholeRequestWithinMilliseconds, leaveIt);
    request.on('timeout', leaveIt);
    request.on('error', () => {
      fellSilent ||= !wasReached;
      resolve(NO_ANSWER);
    });
    request.on('close', () => resolve(NO_ANSWER));
    request.end(body);
    return promise.finally(stopWaiting);
  }

  /**
   * A request that can't even be made counts as no answer. The reason is told to nobody, as it may
   * hold the token.
   */
  const ask = async (question: Question) => {
    try {
      return await put(question);
    } catch {
      return NO_ANSWER;
    }
  };

  return {
    async controlRow(council) {
      return parseControlRow(await ask({ method: 'GET', route: `/info/ctrl/${council}` }));
    },
    async recordingOf(council, meetingId, askedAtClock, sessionToken) {
      const route = `/info/event/details/${council}/${meetingId}`;
      return parseRecordingAnswer(await ask({ method: 'GET', route, sessionToken }), askedAtClock);
    },
    async versionsByPeople(council, meetingId, sessionToken) {
      const route = `/editing/versions/${council}/${meetingId}`;
      return parseVersionsAnswer(await ask({ method: 'GET', route, sessionToken }));
    },
    async whoIsSignedIn(sessionToken) {
      return parseSignedInAnswer(
        await ask({ method: 'GET', route: '/auth/session', sessionToken }),
      );
    },
    async stop(sessionToken, council, meetingId) {
      const body = JSON.stringify({ account: council, eventid: meetingId });
      return parseStopAnswer(
        await ask({ method: 'POST', route: '/ctrl/stop', sessionToken, body }),
      );
    },
    fellSilent: () => fellSilent,
    cutNow() {
      isCut = true;
      if (connection !== null) resetNow(connection);
    },
  };
}

/** Fails on an answer that is too long, which closes its connection. */
async function textOf(answer: AsyncIterable<Buffer>): Promise<string> {
  const pieces: Buffer[] = [];
  let bytes = 0;
  for await (const piece of answer) {
    pieces.push(piece);
    bytes += piece.length;
    if (bytes > LARGEST_ANSWER_BYTES) throw new Error('the answer is too long');
  }
  return Buffer.concat(pieces).toString();
}
