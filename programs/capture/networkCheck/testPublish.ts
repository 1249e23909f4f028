/** A step that publishes the test's own stream as a broadcast would be, with no sound in it. */
import type { NetworkCheckOutcome, PublishCredential } from '../../../protocol/captureProtocol.ts';
import { pause, settledWithin } from '../../../tools/timers.ts';
import type { MakePublisher } from '../sending/publisherThread.ts';
import { publishAddressFrom } from '../sending/publishTo.ts';
import {
  CLOSE_IN_ORDER_MILLISECONDS,
  DEFAULT_STOP_ANSWER_MILLISECONDS,
} from '../rtmp/publisherOptions.ts';
import type { PublishEnding } from '../rtmp/publishing.ts';
import { FAILS_AT_ONCE, type Reaching, type Trying } from './step.ts';

/** Allows for the time that the sending thread's messages take. */
const MOMENT_FOR_THE_THREAD_MILLISECONDS = 100;
const CLOSED_IN_ORDER_WITHIN_MILLISECONDS =
  CLOSE_IN_ORDER_MILLISECONDS + MOMENT_FOR_THE_THREAD_MILLISECONDS;
const PUBLISH_ENDS_WITHIN_MILLISECONDS =
  DEFAULT_STOP_ANSWER_MILLISECONDS + CLOSED_IN_ORDER_WITHIN_MILLISECONDS;

export function publishTheTest(
  testsAddress: string,
  credential: PublishCredential | null,
  { ways, timers, authorities }: Reaching,
  { makePublisher, log }: { makePublisher: MakePublisher; log: (line: string) => void },
): Trying {
  const address = publishAddressFrom(testsAddress);
  if (address === null) return FAILS_AT_ONCE;

  const accepted = Promise.withResolvers<NetworkCheckOutcome>();
  const ended = Promise.withResolvers<PublishEnding>();
  const publisher = makePublisher(
    address,
    credential,
    {
      accepted: () => accepted.resolve('passed'),
      acknowledged() {},
      ended(ending) {
        ended.resolve(ending);
        accepted.resolve(outcomeOf(ending));
      },
      // The publisher's lines are left out, as they name the publish user.
      log() {},
    },
    { ways: ways(address.host, address.port), ...(authorities && { authorities }) },
  );
  publisher.begin();
  return {
    outcome: accepted.promise,
    async letGo() {
      publisher.stop();
      // The ending never comes if the sending thread has died.
      if (!(await settledWithin(timers, PUBLISH_ENDS_WITHIN_MILLISECONDS, ended.promise))) {
        log('network test: the publish had not ended when it was let go of');
        return;
      }
      const ending = await ended.promise;
      // After an answered stop, the publisher is still closing the connection.
      if (ending.how === 'stopped' && ending.wowzaAnsweredTheStop) {
        await pause(timers, CLOSED_IN_ORDER_WITHIN_MILLISECONDS);
      }
    },
  };
}

function outcomeOf(ending: PublishEnding): NetworkCheckOutcome {
  return ending.how === 'refused' && ending.refusal !== 'other' ? 'refused' : 'failed';
}
