/** Attempts to publish whose outcome the test says. A stop is answered at once. */
import {
  NOTHING_COUNTED,
  type MakePublisher,
} from '../../programs/capture/sending/publisherThread.ts';
import type { PublishCounts, PublisherListener } from '../../programs/capture/rtmp/publishing.ts';

export type ScriptedTry = PublisherListener & {
  readonly streamName: string;
  readonly counts: PublishCounts;
};

export type ScriptedPublishers = {
  readonly tries: readonly ScriptedTry[];
  readonly makePublisher: MakePublisher;
  readonly lastTry: () => ScriptedTry;
};

export function createScriptedPublishers(): ScriptedPublishers {
  const tries: ScriptedTry[] = [];
  return {
    tries,
    // Each try starts from a fresh copy of the zero counts, so one try's frames never show in
    // another's or in NOTHING_COUNTED.
    makePublisher({ streamName }, _credential, listener) {
      const counts: PublishCounts = { ...NOTHING_COUNTED };
      // The listener is spread in so that a test can say the outcome itself, as in
      // lastTry().ended(…). The counts are the same object that send raises: after three sends,
      // lastTry().counts.framesSent is 3.
      tries.push({ ...listener, streamName, counts });
      return {
        begin() {},
        send: () => void (counts.framesSent += 1),
        // The listener hears of the end before stop returns.
        stop: () => listener.ended({ how: 'stopped', wowzaAnsweredTheStop: true }),
        counts: () => counts,
      };
    },
    lastTry() {
      const last = tries.at(-1);
      if (!last) throw new Error('no try has been made');
      return last;
    },
  };
}
