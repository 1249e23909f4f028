/** A step that asks a server something harmless over HTTPS, with no token, to see it answer. */
import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import { Agent, request as requestByHttps } from 'node:https';
import type { NetworkCheckOutcome } from '../../../protocol/captureProtocol.ts';
import { holdConnections } from '../onAir/connectionsHeld.ts';
import { throughTheWays } from '../../shared/ways/waysHeld.ts';
import { LARGEST_ANSWER_BYTES } from '../onAir/vorbelsQuestion.ts';
import { becauseOf, FAILS_AT_ONCE, type Found, type Reaching, type Trying } from './step.ts';

export type Question = {
  address: string;
  method: 'GET' | 'OPTIONS';
  headers: Record<string, string>;
  /**
   * The status can be undefined, and Node.js gives the headers' names in lower case, so a name
   * must be lowered before it is looked for.
   */
  passes: (status: number | undefined, headers: IncomingHttpHeaders) => boolean;
};

export function ask(question: Question | null, reaching: Reaching, found: Found): Trying {
  const url = question && URL.parse(question.address);
  // URL.parse gives null for text that is no URL, where the constructor would throw. So a missing
  // question, a malformed address and plain http all fail before anything is opened.
  if (!question || url?.protocol !== 'https:') return FAILS_AT_ONCE;
  const { method, headers, passes } = question;
  const { lookup, ways, waysOpenWithinMilliseconds, timers, authorities } = reaching;

  const { promise: outcome, resolve } = Promise.withResolvers<NetworkCheckOutcome>();
  const connections = holdConnections();
  const agent = throughTheWays(new Agent({ keepAlive: false }), ways, {
    lookup,
    connectionMade: connections.add,
    waysOpenWithinMilliseconds,
    timers,
    wayTaken: (way) => (found.way ??= way),
  });
  const request = requestByHttps(url, {
    method,
    headers,
    agent,
    lookup,
    ...(authorities && { ca: authorities }),
  });
  request.on('response', (answer) => {
    // A whole body is waited for only after the status and headers pass; otherwise the answer is
    // already decided.
    if (passes(answer.statusCode, answer.headers)) readTheBody(answer, resolve);
    else resolve('failed');
  });
  request.on('error', (error) => {
    // The reason must be set before the outcome resolves, as tryAStep reads it once the outcome is
    // known.
    found.because ??= becauseOf(error);
    resolve('failed');
  });
  request.end();
  return {
    outcome,
    letGo() {
      request.destroy();
      agent.destroy();
      connections.closeAll();
    },
  };
}

/** Only whether the answer comes whole counts. */
function readTheBody(
  answer: IncomingMessage,
  decided: (outcome: NetworkCheckOutcome) => void,
): void {
  let bytes = 0;
  answer.on('data', (piece: Buffer) => {
    bytes += piece.length;
    // A promise settles once, so an "end" that follows too many bytes cannot turn this failure
    // into a pass.
    if (bytes > LARGEST_ANSWER_BYTES) decided('failed');
  });
  answer.on('end', () => decided('passed'));
  answer.on('error', () => decided('failed'));
}
