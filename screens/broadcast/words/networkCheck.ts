/** Sentences for the results of the network check. */
import type {
  NetworkCheckBecause,
  NetworkCheckOutcome,
  NetworkCheckResult,
  NetworkCheckStep,
} from '../../../protocol/captureProtocol.ts';
import { londonClock, whenSaid } from '../../words/times.ts';

/** Why the broadcast server could not be tested. */
export type NoAddressBecause = 'meetingUnderWay' | 'rowNotRead' | 'noCredential';

export const LABEL_TEST_THE_NETWORK = 'Test the network';

const CHECK_AGAIN =
  'Check that the device is connected to the internet, and test again. If it fails again, call support.';

const NETWORK_CHECK_WORDS: Readonly<
  Record<NetworkCheckStep, Partial<Record<NetworkCheckOutcome, string>>>
> = {
  vorbels: {
    passed: 'Ondraval was reached',
    failed: 'Ondraval did not answer as it should. ' + CHECK_AGAIN,
  },
  upload: {
    passed: 'The upload service was reached',
    failed:
      'The upload service did not answer as it should. It is where the device sends its own recording of a meeting when that is needed. ' +
      CHECK_AGAIN,
  },
  ingest: {
    passed: 'A secure connection to the broadcast server was made',
    failed:
      'A secure connection to the broadcast server could not be made, so this device may not be able to broadcast a meeting now. The network it is on may not allow it. Try another network, or call support.',
  },
  publish: {
    passed: 'The broadcast server accepted a test broadcast from this council, with no sound sent,',
    failed:
      'The broadcast server did not accept a test broadcast from this council, so this device may not be able to broadcast a meeting now. Test again, and call support if it fails again.',
    refused:
      'The broadcast server refused a test broadcast from this council, so a meeting cannot be broadcast for this council until that is put right. Call support.',
  },
};

const NETWORK_CHECK_STEP_NAMES: Readonly<Record<NetworkCheckStep, string>> = {
  vorbels: 'Ondraval',
  upload: 'The upload service',
  ingest: 'The broadcast server',
  publish: 'The broadcast server',
};

const NETWORK_CHECK_CAUSES: Readonly<Record<NetworkCheckBecause, (step: string) => string>> = {
  proxySignIn: (step) =>
    `${step} could not be reached, because the network's proxy asks for a sign-in, which this device cannot give. Ask the council's IT to let Ondraval through the proxy without one, or call support.`,
  proxyRefused: (step) =>
    `${step} could not be reached, because the network's proxy would not let this device through to it. Ask the council's IT to let Ondraval through the proxy, or call support.`,
  authorityNotTrusted: (step) =>
    `${step} could not be reached securely, because something on the network answered with a certificate this device does not trust. If the council's IT checks secure connections, ask them to install their certificate on this device and test again. Otherwise, call support.`,
};

const NOT_TRIED: Readonly<
  Record<NoAddressBecause | 'noUsableAddress', { ingest: string; publish: string }>
> = {
  meetingUnderWay: {
    ingest:
      'This council has a meeting prepared or being broadcast, so the broadcast server was not tried, to leave that broadcast alone.',
    publish:
      'A test broadcast was not tried, because this council has a meeting prepared or being broadcast.',
  },
  rowNotRead: {
    ingest:
      'The broadcast server was not tried, because Ondraval did not say what this council is doing. Test again, and call support if this does not change.',
    publish:
      'A test broadcast was not tried, because Ondraval did not say what this council is doing.',
  },
  noCredential: {
    ingest:
      'The broadcast server was not tried, because Ondraval did not say how this council sends its broadcasts. Test again, and call support if this does not change.',
    publish:
      'A test broadcast was not tried, because Ondraval did not say how this council sends its broadcasts.',
  },
  noUsableAddress: {
    ingest:
      "The broadcast server was not tried, because the address Ondraval holds for this council's broadcasts is not one the test can use. Call support.",
    publish:
      "A test broadcast was not tried, because the address Ondraval holds for this council's broadcasts is not one the test can use. Call support.",
  },
};
const MESSAGE_INGEST_NOT_REACHED =
  'A test broadcast was not tried, because the broadcast server was not reached.';

/** Gives one sentence for each result, in the same order. */
export function networkCheckLines(
  results: readonly NetworkCheckResult[],
  noAddressBecause: NoAddressBecause | null,
): (string | null)[] {
  const ingestOutcome = results.find(({ what }) => what === 'ingest')?.outcome ?? null;
  return results.map((result) => networkCheckLine(result, noAddressBecause, ingestOutcome));
}

export function networkCheckLine(
  { what, outcome, milliseconds, way, because }: NetworkCheckResult,
  noAddressBecause: NoAddressBecause | null,
  ingestOutcome: NetworkCheckOutcome | null,
): string | null {
  if (outcome === 'notTried' && (what === 'ingest' || what === 'publish')) {
    if (noAddressBecause === null && what === 'publish' && ingestOutcome === 'failed') {
      return MESSAGE_INGEST_NOT_REACHED;
    }
    return NOT_TRIED[noAddressBecause ?? 'noUsableAddress'][what];
  }
  const text = NETWORK_CHECK_WORDS[what][outcome];
  if (text === undefined) return null;
  const byProxy = way === 'proxy';
  if (outcome === 'passed') {
    const comma = text.endsWith(',') ? ',' : '';
    return `${text}${byProxy ? " through the network's proxy" + comma : ''} ${tookInWords(milliseconds)}.`;
  }
  if (outcome === 'refused') return text;
  if (because !== undefined) return NETWORK_CHECK_CAUSES[because](NETWORK_CHECK_STEP_NAMES[what]);
  return byProxy ? text + " This device reaches it through the network's proxy." : text;
}

export function testedAtLine(testedAt: number, now: number): string {
  return `Tested${whenSaid(testedAt, now) || ` at ${londonClock(testedAt)}`}.`;
}

/** Rounds to a tenth of a second, and never down to zero. */
function tookInWords(milliseconds: number): string {
  const t = Math.max(1, Math.round(milliseconds / 100)) / 10;
  return t === 1 ? `in ${t} second` : `in ${t} seconds`;
}
