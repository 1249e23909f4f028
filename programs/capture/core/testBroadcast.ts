/**
 * A short test of a prepared broadcast: for some seconds the room goes to a stream of its own, and
 * nothing of it is recorded. The test takes the broadcast's one link, which has the meeting's
 * address again once the test is over; until then the meeting cannot go live.
 */
import type {
  PublishAddress,
  PublishCredential,
  TestBroadcast,
  TestEnded,
  TestStage,
} from '../../../protocol/captureProtocol.ts';
import type { SoundFrame } from '../../shared/sound/soundFormat.ts';
import type { SoundPath } from '../sound/soundPath.ts';
import { describeAddress } from '../sending/publishTo.ts';
import type { TestFrames } from './figures.ts';
import { whatIsWrongWith } from '../sending/publishAddressRules.ts';
import type { LinkState, WowzaLink } from '../sending/wowzaLink.ts';

/** Counted from the request, so the time to close the meeting's connection is part of it. */
const TEST_ACCEPTED_WITHIN_TICKS = 10;

/** Where each new try of the link publishes, and as whom. */
export type SendTo = { address: PublishAddress | null; credential: PublishCredential | null };

export type TestBroadcastParts = {
  readonly link: WowzaLink;
  readonly soundPath: Pick<SoundPath, 'openGate' | 'closeGate'>;
  readonly sendTo: SendTo;
  /** False once the broadcast has gone live or is ending. */
  readonly isStillPrepared: () => boolean;
  readonly tell: () => void;
  readonly log: (line: string) => void;
};

export type TestRun = {
  /** True when the test was begun, even if it ended before it could connect. */
  send(address: PublishAddress, meeting: PublishAddress, seconds: number): Promise<boolean>;
  endByTheScreens(): void;
  countATick(): void;
  /** False when the change is one of the meeting's own connection. */
  takeTheLinksChange(state: LinkState): boolean;
  takeARoomFrame(frame: SoundFrame): void;
  frames(): TestFrames;
  holdsTheLink(): boolean;
  /** Null before the first test and once forgotten. */
  told(): TestBroadcast | null;
  forget(): void;
};

type Test = {
  stage: TestStage;
  sendingForSeconds: number;
  ended: TestEnded | null;
  readonly seconds: number;
  ticksConnecting: number;
  /**
   * False while the meeting's connection is being closed: the link's changes are not yet the
   * test's.
   */
  tryIsMade: boolean;
  readonly address: PublishAddress;
  readonly meeting: PublishAddress;
};

export function createTestRun(parts: TestBroadcastParts): TestRun {
  const { link, soundPath, sendTo, isStillPrepared, tell, log } = parts;
  let test: Test | null = null;
  let holdsTheLink = false;
  const frames = { sent: 0, heldBack: 0 };

  function end(ended: TestEnded): void {
    if (test === null || test.stage === 'over') return;
    test.stage = 'over';
    test.ended = ended;
    // The gate closes first, so that no more of the room is sent.
    soundPath.closeGate();
    log(
      `the test is over: ${endedInWords(ended, test.sendingForSeconds)}; the gate is closed, and ` +
        `${describeAddress(test.meeting)} is connected again`,
    );
    tell();
    void giveTheLinkBack(test.meeting);
  }

  async function giveTheLinkBack(meeting: PublishAddress): Promise<void> {
    await link.close();
    if (!isStillPrepared()) return;
    sendTo.address = meeting;
    holdsTheLink = false;
    link.open();
    tell();
  }

  return {
    async send(address, meeting, seconds) {
      if (holdsTheLink) {
        log('asked to send a test while one is being sent: not done');
        return false;
      }
      const fault = whatIsWrongWith(address);
      if (fault !== null) {
        log(`the test cannot be sent: ${fault}`);
        return false;
      }
      const asked: Test = {
        stage: 'connecting',
        sendingForSeconds: 0,
        ended: null,
        seconds,
        ticksConnecting: 0,
        tryIsMade: false,
        address,
        meeting,
      };
      test = asked;
      holdsTheLink = true;
      const credential = sendTo.credential ? "with the meeting's credential" : 'with no credential';
      log(
        `sending a test: ${describeAddress(meeting)} is dropped, and ${describeAddress(address)} ` +
          `is tried once, ${credential}, for ${seconds} s of sending; nothing is recorded`,
      );
      tell();
      // The meeting's connection and the test's are never open together.
      await link.close();
      if (!isStillPrepared()) {
        log(
          "the broadcast ended while the meeting's connection was being dropped for the test: the test is not sent",
        );
        return false;
      }
      // A test that was ended meanwhile gives the link back itself.
      if (asked.stage !== 'connecting') return true;
      sendTo.address = address;
      asked.tryIsMade = true;
      link.open('final', 'one');
      tell();
      return true;
    },

    endByTheScreens() {
      if (test === null || test.stage === 'over') {
        log('asked to end a test with none being sent: nothing to end');
      } else {
        end('endedByTheScreens');
      }
    },

    countATick() {
      if (test?.stage === 'connecting') {
        test.ticksConnecting += 1;
        if (test.ticksConnecting >= TEST_ACCEPTED_WITHIN_TICKS) end('notConnected');
      } else if (test?.stage === 'sending') {
        test.sendingForSeconds += 1;
        if (test.sendingForSeconds >= test.seconds) end('done');
      }
    },

    takeTheLinksChange(state) {
      if (test === null || test.stage === 'over' || !test.tryIsMade) return false;
      if (state === 'connected' && test.stage === 'connecting') {
        test.stage = 'sending';
        soundPath.openGate();
        log(
          `the test is accepted: Wowza took ${describeAddress(test.address)}, and the room goes to ` +
            `it for ${test.seconds} s; nothing is recorded`,
        );
      } else if (state === 'refused') {
        end('refused');
      } else if (state === 'closed') {
        end(test.stage === 'sending' ? 'lost' : 'notConnected');
      }
      return true;
    },

    takeARoomFrame(frame) {
      if (test?.stage === 'sending') {
        frames.sent += 1;
        link.send(frame);
      } else {
        frames.heldBack += 1;
      }
    },

    frames: () => frames,
    holdsTheLink: () => holdsTheLink,
    told() {
      if (test === null) return null;
      const { stage, sendingForSeconds, ended } = test;
      return { stage, sendingForSeconds, ended };
    },
    forget: () => void (test = null),
  };
}

function endedInWords(ended: TestEnded, sendingForSeconds: number): string {
  const words: Record<TestEnded, string> = {
    done: `it sent for ${sendingForSeconds} s, as asked`,
    endedByTheScreens: `the screens ended it after ${sendingForSeconds} s of sending`,
    refused: 'Wowza refused it',
    notConnected: `Wowza did not accept its one connection within ${TEST_ACCEPTED_WITHIN_TICKS} s`,
    lost: `its connection was lost after ${sendingForSeconds} s of sending`,
  };
  return words[ended];
}
