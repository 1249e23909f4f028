/**
 * Keeps the publish connection to Wowza up while the broadcast wants one: one try at a time, each
 * with a publisher of its own. After a failure the next try waits as the retry schedule says, or
 * begins at once when a network appears. Frames that no accepted try can take are dropped and
 * counted; the recording does not wait for them.
 */
import { messageOf } from '../../shared/errors.ts';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import { realTimers, type Timers } from '../../../tools/timers.ts';
import {
  describeEnding,
  type Publisher,
  type PublishCounts,
  type PublishEnding,
  type PublisherListener,
} from '../rtmp/publishing.ts';
import { ticksBeforeTheNextAttempt } from '../sound/retrySchedule.ts';
import type { SecondTicks } from '../sound/ticks.ts';
import {
  addressesOfThisComputer,
  couldBeAWayToWowza,
  inWords,
  type NetworkAddress,
} from './networkAddresses.ts';

export type LinkState = 'closed' | 'connecting' | 'connected' | 'retrying' | 'refused';

export type WowzaLinkListener = {
  /** Told only when the state is another one; the reason is for the log. */
  changed(state: LinkState, reason: string): void;
  log(line: string): void;
};

export type LinkCounts = {
  attempts: number;
  /** Counts every try, the one under way included. */
  framesSent: number;
  framesNotSent: number;
  /** Frames that came while there was no accepted try to take them. */
  framesWithNoConnection: number;
  /** The try under way, or else the last one that is over. */
  latestAttempt: PublishCounts | null;
};

export type WowzaLink = {
  /**
   * "final": a refusal before any acceptance ends the tries. "one": no other try follows the first.
   */
  open(whenRefused?: 'final' | 'triedAgain', tries?: 'untilWanted' | 'one'): void;
  send(frame: SoundFrame): void;
  sendsFramesNow(): boolean;
  /** Since the last open. */
  hasBeenAccepted(): boolean;
  /** The try under way goes on, and no other follows it. */
  makeNoMoreTries(): void;
  /** Ends the accepted try under way and makes another at once. */
  connectAgain(why: string): void;
  /** Gives how the try under way ended, or null when there was none or it never said. */
  close(): Promise<PublishEnding | null>;
  state(): LinkState;
  counts(): LinkCounts;
  describe(ending: PublishEnding): string;
};

export type WowzaLinkParts = {
  makePublisher: (listener: PublisherListener) => Publisher;
  ticks: Pick<SecondTicks, 'onTick'>;
  listener: WowzaLinkListener;
  closeWaitMilliseconds?: number;
  readNetworkAddresses?: () => NetworkAddress[];
  timers?: Timers;
};

type Try = {
  readonly number: number;
  readonly publisher: Publisher;
  accepted: boolean;
  ticksSinceAccepted: number;
  /** It was asked to stop so that another can be made. */
  replaced: boolean;
};

/** How long a try may take to say that it has ended before it is let go. */
const CLOSE_WAIT_MILLISECONDS = 6000;
/**
 * A connection that lasted less than this counts as one more failure in a row. So a server that
 * accepts everything and drops it at once is tried less and less often.
 */
const TICKS_THAT_MAKE_A_CONNECTION_STEADY = 10;

export function createWowzaLink({
  makePublisher,
  ticks,
  listener,
  closeWaitMilliseconds = CLOSE_WAIT_MILLISECONDS,
  readNetworkAddresses = addressesOfThisComputer,
  timers = realTimers,
}: WowzaLinkParts): WowzaLink {
  let state: LinkState = 'closed';
  let triesAreWanted = false;
  let refusalIsFinal = true;
  let onlyOneTry = false;
  let acceptedSinceOpened = false;

  /** Never two at once: both would claim the same stream at Wowza. */
  let current: Try | null = null;
  let failuresInARow = 0;
  /** Set while the next try waits. */
  let waiting: { ticksLeft: number; addresses: Set<string> | null } | null = null;
  let readingHasFailed = false;
  let stopWaitingForTheReplaced: (() => void) | null = null;

  let closing: Promise<PublishEnding | null> | null = null;
  let tellTheClose: ((ending: PublishEnding) => void) | null = null;

  let attempts = 0;
  let framesWithNoConnection = 0;
  const before = { framesSent: 0, framesNotSent: 0 };
  let latestCounts: PublishCounts | null = null;

  function moveTo(next: LinkState, reason: string): void {
    if (next === state) return;
    state = next;
    listener.changed(next, reason);
  }

  function makeATry(): void {
    waiting = null;
    attempts += 1;
    const number = attempts;
    const ifUnderWay = (act: (attempt: Try) => void) => {
      if (current?.number === number) act(current);
    };
    const publisher = makePublisher({
      accepted: () => ifUnderWay(accepted),
      acknowledged: () => {},
      ended: (ending) => ifUnderWay((attempt) => ended(attempt, ending)),
      log: (line) => listener.log(`try ${number}: ${line}`),
    });
    current = { number, publisher, accepted: false, ticksSinceAccepted: 0, replaced: false };
    moveTo('connecting', `try ${number}`);
    publisher.begin();
  }

  function accepted(attempt: Try): void {
    if (closing) return;
    attempt.accepted = true;
    acceptedSinceOpened = true;
    moveTo('connected', `Wowza accepted try ${attempt.number}`);
  }

  function ended(attempt: Try, ending: PublishEnding): void {
    letGoOf(attempt);
    if (tellTheClose) {
      tellTheClose(ending);
      return;
    }
    const { number, replaced, ticksSinceAccepted } = attempt;
    const how = describe(ending);
    if (!triesAreWanted) {
      moveTo('closed', `${how}; no more tries are being made`);
    } else if (replaced) {
      listener.log(`try ${number} ended as asked (${how}); the next is made at once`);
      startAfresh();
    } else if (onlyOneTry) {
      triesAreWanted = false;
      moveTo(ending.how === 'refused' ? 'refused' : 'closed', `${how}; it was the one try`);
    } else if (ending.how === 'refused' && refusalIsFinal && !acceptedSinceOpened) {
      triesAreWanted = false;
      moveTo('refused', how);
    } else {
      if (ticksSinceAccepted >= TICKS_THAT_MAKE_A_CONNECTION_STEADY) failuresInARow = 0;
      failuresInARow += 1;
      tryAgainAfter(ticksBeforeTheNextAttempt(failuresInARow), number, how);
    }
  }

  function tryAgainAfter(ticksLeft: number, number: number, how: string): void {
    if (ticksLeft === 0) {
      listener.log(`try ${number} ended (${how}); trying again at once`);
      makeATry();
      return;
    }
    waiting = { ticksLeft, addresses: readTheNetwork() };
    moveTo('retrying', `${how}; trying again in ${ticksLeft} s`);
  }

  function startAfresh(): void {
    failuresInARow = 0;
    makeATry();
  }

  /** What the publisher still says is ignored from now on. */
  function letGoOf({ publisher }: Try): void {
    stopWaitingForTheReplaced?.();
    latestCounts = publisher.counts();
    before.framesSent += latestCounts.framesSent;
    before.framesNotSent += latestCounts.framesNotSent;
    current = null;
  }

  function readTheNetwork(): Set<string> | null {
    try {
      return new Set(readNetworkAddresses().filter(couldBeAWayToWowza).map(inWords));
    } catch (error) {
      if (!readingHasFailed) {
        listener.log(`the computer's network addresses could not be read: ${messageOf(error)}`);
      }
      readingHasFailed = true;
      return null;
    }
  }

  ticks.onTick(() => {
    if (current?.accepted) current.ticksSinceAccepted += 1;
    if (!waiting) return;
    waiting.ticksLeft -= 1;
    if (waiting.ticksLeft <= 0) {
      makeATry();
      return;
    }
    const { addresses: last, ticksLeft } = waiting;
    const addresses = readTheNetwork();
    waiting.addresses = addresses;
    const appeared = last && addresses && [...addresses].find((address) => !last.has(address));
    if (!appeared) return;
    listener.log(`a network has appeared (${appeared}): trying again now, not in ${ticksLeft} s`);
    makeATry();
  });

  function letTheReplacedGo(attempt: Try): void {
    letGoOf(attempt);
    listener.log(
      `try ${attempt.number} did not say it had ended within ${closeWaitMilliseconds} ms of being asked to: it is let go`,
    );
    if (triesAreWanted) startAfresh();
    else moveTo('closed', "let go without the publisher's word; no more tries are being made");
  }

  function endTheTry(finish: (reason: string, ending: PublishEnding | null) => void): void {
    const attempt = current;
    if (!attempt) {
      finish('closed', null);
      return;
    }
    const stopWaiting = timers.after(closeWaitMilliseconds, () => {
      letGoOf(attempt);
      listener.log(
        `try ${attempt.number} did not say it had ended within ${closeWaitMilliseconds} ms of the close`,
      );
      finish("closed without the publisher's word", null);
    });
    tellTheClose = (ending) => {
      stopWaiting();
      finish(describe(ending), ending);
    };
    attempt.publisher.stop();
  }

  return {
    open(whenRefused = 'final', tries = 'untilWanted') {
      if (closing) {
        listener.log('asked to open while a close is under way: not done');
      } else if (triesAreWanted) {
        return;
      } else if (current) {
        listener.log(
          'asked to open while a try is still at work after no more tries were asked for: not done',
        );
      } else {
        triesAreWanted = true;
        refusalIsFinal = whenRefused === 'final';
        onlyOneTry = tries === 'one';
        acceptedSinceOpened = false;
        startAfresh();
      }
    },
    send(frame) {
      if (current && sendsFramesNow()) current.publisher.send(frame);
      else framesWithNoConnection += 1;
    },
    sendsFramesNow,
    hasBeenAccepted: () => acceptedSinceOpened,
    makeNoMoreTries() {
      triesAreWanted = false;
      if (!waiting) return;
      waiting = null;
      moveTo('closed', 'the try that was due will not be made: no more tries are being made');
    },
    connectAgain(why) {
      const attempt = current;
      if (!attempt || !triesAreWanted || !sendsFramesNow()) {
        listener.log(`asked to connect again (${why}) with no accepted try under way: not done`);
        return;
      }
      attempt.replaced = true;
      listener.log(`try ${attempt.number} is ended, and another made once it has: ${why}`);
      stopWaitingForTheReplaced = timers.after(closeWaitMilliseconds, () =>
        letTheReplacedGo(attempt),
      );
      moveTo('connecting', why);
      attempt.publisher.stop();
    },
    close() {
      if (closing) return closing;
      const { promise, resolve } = Promise.withResolvers<PublishEnding | null>();
      // `closing` stays set until the result is known, so that nothing is opened from within the
      // change.
      const closed = promise.finally(() => (closing = null));
      closing = closed;
      triesAreWanted = false;
      waiting = null;
      stopWaitingForTheReplaced?.();
      endTheTry((reason, ending) => {
        tellTheClose = null;
        moveTo('closed', reason);
        resolve(ending);
      });
      return closed;
    },
    state: () => state,
    counts() {
      const underWay = current?.publisher.counts() ?? null;
      return {
        attempts,
        framesSent: before.framesSent + (underWay?.framesSent ?? 0),
        framesNotSent: before.framesNotSent + (underWay?.framesNotSent ?? 0),
        framesWithNoConnection,
        latestAttempt: underWay ?? latestCounts,
      };
    },
    describe,
  };

  function sendsFramesNow(): boolean {
    return current !== null && current.accepted && !current.replaced && !closing;
  }
}

function describe(ending: PublishEnding): string {
  if (ending.how === 'refused') return `Wowza refused (${ending.refusal}): ${ending.wowzaSaid}`;
  if (ending.how === 'notReached') return `Wowza was not reached: ${ending.why}`;
  if (ending.how === 'lost') return `the connection was lost: ${ending.why}`;
  return describeEnding(ending);
}
