/** What the officer can check before a meeting: a test that listeners can hear, and the network. */
import type { CaptureAnswer, NetworkCheckRequest } from '../../../../protocol/captureProtocol.ts';
import {
  MESSAGE_ALREADY_BEING_TESTED,
  MESSAGE_NETWORK_NOT_TESTED,
} from '../../networkCheck/networkCheck.ts';
import {
  TEST_BROADCAST_STREAM_ENDING,
  whereTheTestPublishes,
} from '../../networkCheck/whereTheTestPublishes.ts';
import { publishAddressFrom } from '../../sending/publishTo.ts';
import {
  MESSAGE_NO_TEST_ADDRESS,
  MESSAGE_STOPPED_BEFORE_IT_BEGAN,
  MESSAGE_TEST_ALREADY_BEING_SENT,
  MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE,
  refuse,
  TAKEN,
} from '../answers.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import type { Host } from '../host.ts';
import { tellTheScreens } from '../status.ts';

const TEST_SECONDS_FEWEST = 10;
const TEST_SECONDS_MOST = 60;
const TEST_SECONDS_WHEN_NOT_A_NUMBER = 30;

/** The test goes to a stream beside the meeting's, and none of it is recorded. */
export async function sendATest(
  host: Host,
  broadcast: HostBroadcast,
  seconds: unknown,
): Promise<CaptureAnswer> {
  const { log } = host.parts;
  if (broadcast.start.ticksSinceAsked !== null) {
    const why = 'asked to send a test once the start has been asked for: refused';
    return refuse(log, why, MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE);
  }
  if (host.core.sendsToATest()) {
    const why = 'asked to send a test while one is being sent: refused';
    return refuse(log, why, MESSAGE_TEST_ALREADY_BEING_SENT);
  }
  const test = whereTheTestPublishes(
    broadcast.meeting.publishAddressGiven,
    broadcast.meeting.council,
    TEST_BROADCAST_STREAM_ENDING,
  );
  const address = test && publishAddressFrom(test.address);
  if (address === null) {
    const why =
      "asked to send a test, and the meeting's publish address cannot be made the test's: refused";
    return refuse(log, why, MESSAGE_NO_TEST_ADDRESS);
  }
  if (!(await host.core.sendATest(address, secondsOfATest(seconds)))) {
    const isStillUnderWay = host.broadcast === broadcast;
    return {
      ok: false,
      message: isStillUnderWay
        ? MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE
        : MESSAGE_STOPPED_BEFORE_IT_BEGAN,
    };
  }
  tellTheScreens(host);
  return TAKEN;
}

export function secondsOfATest(given: unknown): number {
  if (!Number.isFinite(given)) return TEST_SECONDS_WHEN_NOT_A_NUMBER;
  return Math.min(Math.max(Math.round(Number(given)), TEST_SECONDS_FEWEST), TEST_SECONDS_MOST);
}

export function endTheTest(host: Host): CaptureAnswer {
  host.core.endTheTest();
  return TAKEN;
}

/** Checks run one at a time and never beside a start, so that two publishes never meet at Wowza. */
export async function checkTheNetwork(
  host: Host,
  what: NetworkCheckRequest,
): Promise<CaptureAnswer> {
  const { log } = host.parts;
  if (host.networkCheckRunning) {
    const why = 'asked to test the network while it is being tested: refused';
    return refuse(log, why, MESSAGE_ALREADY_BEING_TESTED);
  }
  host.networkCheckRunning = true;
  log('testing the network');
  try {
    return { ok: true, results: await host.parts.checkTheNetwork(what) };
  } catch {
    // The error itself is not logged: it could hold the publish address with its credential.
    return refuse(log, 'the network could not be tested', MESSAGE_NETWORK_NOT_TESTED);
  } finally {
    host.networkCheckRunning = false;
  }
}
