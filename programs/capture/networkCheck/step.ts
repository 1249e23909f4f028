/** One step of the network check, held to its limit, timed, and told to the log. */
import type { LookupFunction } from 'node:net';
import { codeOf } from '../../shared/errors.ts';
import type {
  NetworkCheckBecause,
  NetworkCheckOutcome,
  NetworkCheckResult,
  NetworkCheckStep,
} from '../../../protocol/captureProtocol.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import { wayInWords, type Way, type WaysToAHost } from '../../shared/ways/proxyAnswer.ts';
import { WayNotOpened } from '../../shared/ways/proxyWays.ts';

/** A step under way. */
export type Trying = {
  /** A promise that fails counts as "failed". */
  outcome: Promise<NetworkCheckOutcome>;
  /** Closes whatever the step opened. The next step waits for it. */
  letGo(): Promise<void> | void;
};

export const FAILS_AT_ONCE: Trying = { outcome: Promise.resolve('failed'), letGo() {} };

/** What a step finds out on its way. Only the first reason counts: a failure can bring on others. */
export type Found = { way: Way | null; because: NetworkCheckBecause | null };

/** How a step reaches a server, which is how a broadcast does. */
export type Reaching = {
  lookup: LookupFunction;
  ways: (host: string, port: number) => WaysToAHost;
  waysOpenWithinMilliseconds: number;
  timers: Timers;
  /** Certificate authorities in PEM; null for those that the process trusts. */
  authorities: string[] | null;
};

export type StepParts = { log: (line: string) => void; timers?: Timers };

/** For a whole step. */
export const STEP_LIMIT_MILLISECONDS = 10_000;
const NOT_TRIED_TAKES_NO_TIME = 0;

/** No authority that this computer trusts vouches for the certificate, in OpenSSL's words. */
const AUTHORITY_NOT_TRUSTED = [
  'DEPTH_ZERO_SELF_SIGNED_CERT',
  'SELF_SIGNED_CERT_IN_CHAIN',
  'UNABLE_TO_GET_ISSUER_CERT',
  'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
  'CERT_UNTRUSTED',
];

const BECAUSE_IN_THE_LOG: Record<NetworkCheckBecause, string> = {
  proxyRefused: 'the proxy would not let it through',
  proxySignIn: 'the proxy asks for a sign-in',
  authorityNotTrusted: "the certificate's authority is not trusted",
};

export const nothingFound = (): Found => ({ way: null, because: null });

export async function tryAStep(
  what: NetworkCheckStep,
  { log, timers = realTimers }: StepParts,
  begin: (found: Found) => Trying,
  found: Found = nothingFound(),
): Promise<NetworkCheckResult> {
  const beganAt = performance.now();
  const trying = beginOrFail(begin, found);
  const limit = Promise.withResolvers<NetworkCheckOutcome>();
  const stopWaiting = timers.after(STEP_LIMIT_MILLISECONDS, () => limit.resolve('failed'));
  const outcome = await Promise.race([
    trying.outcome.catch(() => 'failed' as const),
    limit.promise,
  ]);
  stopWaiting();
  const milliseconds = Math.round(performance.now() - beganAt);
  // Taken before the step lets go, which can raise errors that say nothing of the network.
  const { way, because } = found;
  try {
    await trying.letGo();
  } catch {
    // Nothing is left to close.
  }

  const hasAReason = outcome === 'failed' && because !== null;
  log(
    `network test: ${what} ${outcome} in ${milliseconds} ms` +
      (way ? `, ${wayInWords(way)}` : '') +
      (hasAReason ? `, because ${BECAUSE_IN_THE_LOG[because]}` : ''),
  );
  return {
    what,
    outcome,
    milliseconds,
    ...(way && { way: way.kind }),
    ...(hasAReason && { because }),
  };
}

function beginOrFail(begin: (found: Found) => Trying, found: Found): Trying {
  try {
    return begin(found);
  } catch {
    return FAILS_AT_ONCE;
  }
}

export function notTried(what: NetworkCheckStep, { log }: StepParts): NetworkCheckResult {
  log(`network test: ${what} not tried`);
  return { what, outcome: 'notTried', milliseconds: NOT_TRIED_TAKES_NO_TIME };
}

/** Null when the computer cannot tell. */
export function becauseOf(error: unknown): NetworkCheckBecause | null {
  if (error instanceof WayNotOpened) {
    if (error.aProxyAskedForASignIn) return 'proxySignIn';
    return error.aProxyWasTried ? 'proxyRefused' : null;
  }
  return AUTHORITY_NOT_TRUSTED.includes(codeOf(error) ?? '') ? 'authorityNotTrusted' : null;
}
