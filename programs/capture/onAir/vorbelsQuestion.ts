/**
 * Asks vorbels one question, within time limits. A question without an answer gives NO_ANSWER and
 * never an error.
 */
import { get as getByHttp, type Agent as HttpAgent, type IncomingMessage } from 'node:http';
import { get as getByHttps, type Agent as HttpsAgent } from 'node:https';
import type { LookupFunction } from 'node:net';
import type { Timers } from '../../../tools/timers.ts';
import { NO_ANSWER, type RawAnswer } from '../../shared/servers/vorbelsAnswers.ts';

export type QuestionSettings = {
  http: HttpAgent;
  https: HttpsAgent;
  lookup: LookupFunction;
  /** How long the connection may take to open, and how long it may then be silent. */
  idleMilliseconds: number;
  headersWithinMilliseconds: number;
  /** Counted from the headers, so that time lost before the body is not charged to it. */
  bodyWithinMilliseconds: number;
  timers: Timers;
};

/** Real answers are a few hundred bytes: anything longer is not one. */
export const LARGEST_ANSWER_BYTES = 64 * 1024;

export function askVorbels(address: string, settings: QuestionSettings): Promise<RawAnswer> {
  const { promise, resolve } = Promise.withResolvers<RawAnswer>();
  const options = {
    headers: { Accept: 'application/json' },
    lookup: settings.lookup,
    timeout: settings.idleMilliseconds,
    // Half of the time, so that a second address of the host gets its turn.
    autoSelectFamilyAttemptTimeout: settings.idleMilliseconds / 2,
  };
  const { timers } = settings;
  let stopWaiting: (() => void) | null = null;
  try {
    const url = new URL(address);
    const request =
      url.protocol === 'https:'
        ? getByHttps(url, { ...options, agent: settings.https })
        : getByHttp(url, { ...options, agent: settings.http });
    // A request that has no connection yet would not say itself that it is over.
    const giveUp = () => {
      request.destroy();
      resolve(NO_ANSWER);
    };
    stopWaiting = timers.after(settings.headersWithinMilliseconds, giveUp);
    request.on('response', (answer) => {
      stopWaiting?.();
      stopWaiting = timers.after(settings.bodyWithinMilliseconds, giveUp);
      readTheBody(answer, giveUp, (body) =>
        resolve({ status: answer.statusCode ?? 0, body: body.toString() }),
      );
    });
    for (const end of ['timeout', 'error', 'close']) request.on(end, giveUp);
  } catch {
    // The answer comes later, as every other does, so that whoever asked has finished its own step.
    setImmediate(resolve, NO_ANSWER);
  }
  return promise.finally(() => stopWaiting?.());
}

function readTheBody(
  answer: IncomingMessage,
  giveUp: () => void,
  whole: (body: Buffer) => void,
): void {
  const pieces: Buffer[] = [];
  let bytes = 0;
  answer.on('data', (piece: Buffer) => {
    bytes += piece.length;
    if (bytes > LARGEST_ANSWER_BYTES) giveUp();
    else pieces.push(piece);
  });
  answer.on('end', () => whole(Buffer.concat(pieces)));
  answer.on('error', () => {});
}
