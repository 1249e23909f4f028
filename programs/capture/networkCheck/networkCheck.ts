/**
 * Whether this computer can reach every service that a broadcast depends on: four steps, each as a
 * real broadcast would connect, each with a limit of its own.
 */
import type { LookupFunction } from 'node:net';
import {
  isACouncilName,
  type NetworkCheckRequest,
  type NetworkCheckResult,
} from '../../../protocol/captureProtocol.ts';
import { isARecord, textIn } from '../../../tools/records.ts';
import {
  filesOf,
  vorbelsOf,
  TUS_RESUMABLE,
  TUS_VERSION,
} from '../../shared/servers/finishingAddresses.ts';
import { realTimers } from '../../../tools/timers.ts';
import type { WaysToAHost } from '../../shared/ways/proxyAnswer.ts';
import { waysTo } from '../../shared/ways/waysHeld.ts';
import type { MakePublisher } from '../sending/publisherThread.ts';
import { credentialFrom } from '../sending/publishTo.ts';
import { shakeHands } from './handshake.ts';
import { ask, type Question } from './question.ts';
import {
  FAILS_AT_ONCE,
  nothingFound,
  notTried,
  STEP_LIMIT_MILLISECONDS,
  type StepParts,
  tryAStep,
} from './step.ts';
import { publishTheTest } from './testPublish.ts';
import { NETWORK_CHECK_STREAM_ENDING, whereTheTestPublishes } from './whereTheTestPublishes.ts';

export type NetworkCheckParts = StepParts & {
  makePublisher: MakePublisher;
  /** Kept from one run to the next, so that a name server that never answers is asked once. */
  lookUp: LookupFunction;
  ways?: (host: string, port: number) => WaysToAHost;
  /** Certificate authorities in PEM, in place of those that the process trusts. */
  authorities?: string[];
};

export const MESSAGE_NOT_TESTED_WHILE_BROADCASTING =
  'The network is not tested while this device is broadcasting.';
export const MESSAGE_ALREADY_BEING_TESTED = 'The network is already being tested.';
export const MESSAGE_NETWORK_BEING_TESTED = 'The network is being tested. Try again in a minute.';
export const MESSAGE_NETWORK_NOT_TESTED = 'The network could not be tested.';

const VORBELS_PATH = '/info/ctrl/';

/** A step that fails is a result like any other. */
export async function checkTheNetwork(
  what: NetworkCheckRequest,
  parts: NetworkCheckParts,
): Promise<NetworkCheckResult[]> {
  const asked = readTheRequest(what);
  const reaching = {
    lookup: parts.lookUp,
    ways: parts.ways ?? waysTo,
    waysOpenWithinMilliseconds: STEP_LIMIT_MILLISECONDS,
    timers: parts.timers ?? realTimers,
    authorities: parts.authorities ?? null,
  };

  const vorbels = await tryAStep('vorbels', parts, (found) =>
    ask(theControlRow(asked), reaching, found),
  );
  const upload = await tryAStep('upload', parts, (found) =>
    ask(whereUploadsAreTaken(asked), reaching, found),
  );

  const test = whereTheTestPublishes(
    asked.publishAddress,
    asked.council,
    NETWORK_CHECK_STREAM_ENDING,
  );
  if (test === null) {
    return [vorbels, upload, notTried('ingest', parts), notTried('publish', parts)];
  }
  const foundAtWowza = nothingFound();
  const ingest = await tryAStep(
    'ingest',
    parts,
    (found) => shakeHands(test.host, test.port, reaching, found),
    foundAtWowza,
  );
  if (ingest.outcome !== 'passed') return [vorbels, upload, ingest, notTried('publish', parts)];

  const publish = await tryAStep('publish', parts, (found) => {
    const credential = credentialFrom(asked.publishUser, asked.publishPassword);
    const trying = publishTheTest(test.address, credential, reaching, parts);
    // The publish goes to the same host by the same ways as the handshake.
    if (trying !== FAILS_AT_ONCE) found.way = foundAtWowza.way;
    return trying;
  });
  return [vorbels, upload, ingest, publish];
}

type Asked = { [field in keyof NetworkCheckRequest]: string | null };

/** The request came from another process, so each field counts only when it is text. */
function readTheRequest(what: unknown): Asked {
  const given = isARecord(what) ? what : {};
  return {
    vorbelsAddress: textIn(given, 'vorbelsAddress'),
    uploadAddress: textIn(given, 'uploadAddress'),
    council: textIn(given, 'council'),
    publishAddress: textIn(given, 'publishAddress'),
    publishUser: textIn(given, 'publishUser'),
    publishPassword: textIn(given, 'publishPassword'),
  };
}

function theControlRow({ vorbelsAddress, council }: Asked): Question | null {
  if (vorbelsAddress === null || council === null || !isACouncilName(council)) return null;
  return {
    address: vorbelsOf({ vorbelsAddress, uploadAddress: '' }) + VORBELS_PATH + council,
    method: 'GET',
    headers: {},
    passes: (status) => status === 200,
  };
}

function whereUploadsAreTaken({ uploadAddress }: Asked): Question | null {
  if (uploadAddress === null) return null;
  return {
    address: filesOf({ vorbelsAddress: '', uploadAddress }),
    method: 'OPTIONS',
    headers: { [TUS_RESUMABLE]: TUS_VERSION },
    passes: (status, headers) => status === 204 && TUS_RESUMABLE.toLowerCase() in headers,
  };
}
