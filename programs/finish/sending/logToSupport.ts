/**
 * Sends the log that the officer has asked to be sent to support. A copy without secrets is made
 * once for each request, so that a send carried on after a restart has the same bytes. What is
 * owed, and how far it has gone, is kept in the run folder.
 */
import { createHash } from 'node:crypto';
import { readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { writeWhole } from '../../shared/files/writeWhole.ts';
import { recordFromJson, textIn } from '../../../tools/records.ts';
import { createTurns } from '../../shared/turns.ts';
import type { FinishingVorbelsClient } from '../vorbels/finishingVorbels.ts';
import { theLogToSend } from './scrubbedLog.ts';
import {
  about,
  hasAllOfIt,
  NOT_OF_ITS_KIND,
  TOO_BIG,
  type UploadAnswerWord,
} from './uploadAnswers.ts';
import { isAnUploadOf, uploadUnderWay } from './uploadUnderWay.ts';
import type { TusWire } from './uploadWire.ts';
import { RequestFailed, Stopped, type TusAnswer } from './wireRequest.ts';

export type SupportLogKeeper = {
  /** Notes that the officer asked for the log at this time. */
  owed(atClock: number): Promise<void>;
  /**
   * Since when a log is owed, and when the last one was sent, by the calendar clock. 0 stands for
   * none.
   */
  asked(): Promise<{ owedSince: number; sentAt: number }>;
  /** Sends a log that is owed. True when a run has to come back for it. */
  sendWhatIsOwed(
    vorbels: Pick<FinishingVorbelsClient, 'whoIsSignedIn'>,
    wire: TusWire,
    stopping: () => boolean,
  ): Promise<boolean>;
};

export type SupportLogParts = {
  runFolder: string;
  /** The calendar clock. */
  clock: () => number;
  log: (line: string) => void;
  sessionToken: () => string | null;
  /** Where ve-zevoda takes new uploads, once that is known. */
  filesAddress: () => string | null;
  /** Called when the screens have to be told. */
  changed: () => void;
};

/** Times are by the calendar clock, 0 for none. */
type LogOwed = {
  /** When the log was last asked for; 0 once it has gone. */
  owedSinceClock: number;
  sentAtClock: number;
  /** The SHA-256 of the copy without secrets. */
  sha256: string | null;
  bytes: number;
  /** The upload, once one is begun, and whose it is. */
  address: string | null;
  person: number;
};

export const LOG_TO_SUPPORT_FILE = 'log-to-support.json';
export const STRUCK_COPY_FILE = 'log-to-support.txt';
export const THE_LOG_HAS_BEEN_SENT = "the device's log has been sent to support";

/** After these answers to a new upload, the same log would only be refused again. */
const REFUSED_FOR_GOOD = [400, TOO_BIG, NOT_OF_ITS_KIND];

/** After these, the upload is begun once more, from the first byte. */
const LOST: readonly UploadAnswerWord[] = ['gone', 'startAgainAfterAWrongSha256'];

const NO_COPY = { sha256: null, bytes: 0 };
const NOT_BEGUN = { address: null, person: 0 };

export function logsToSupport(parts: SupportLogParts): SupportLogKeeper {
  const { runFolder, clock, log, sessionToken, filesAddress, changed } = parts;
  const file = join(runFolder, LOG_TO_SUPPORT_FILE);
  const struckCopy = join(runFolder, STRUCK_COPY_FILE);
  const inTurn = createTurns();

  async function read(): Promise<LogOwed> {
    return logOwedIn(recordFromJson(await readFile(file, 'utf8').catch(() => '')) ?? {});
  }

  /**
   * Changes what is kept, one change at a time, so that a request of the officer during a send is
   * never written over.
   */
  function change(to: (now: LogOwed) => Partial<LogOwed> | Promise<Partial<LogOwed>>) {
    return inTurn(async () => {
      const now = await read();
      const next: LogOwed = { ...now, ...(await to(now)) };
      await writeWhole(file, JSON.stringify(next));
      return next;
    });
  }

  /**
   * Uses the copy that is kept, if it is whole, or makes a new one. An upload begun for another
   * copy never carries the new one. It is all one change: an officer who asks again meanwhile finds
   * either no copy, or a whole one that can be removed.
   */
  function withTheStruckCopy(token: string): Promise<LogOwed> {
    return change(async ({ sha256, bytes }) => {
      const size = await stat(struckCopy).then(
        (found) => found.size,
        () => null,
      );
      if (sha256 !== null && size === bytes) return {};
      const copy = await theLogToSend(runFolder, token);
      await writeWhole(struckCopy, copy);
      const ofTheCopy = createHash('sha256').update(copy).digest('hex');
      return { sha256: ofTheCopy, bytes: copy.length, ...NOT_BEGUN };
    });
  }

  /**
   * Notes that the log has gone. True when another is owed, as the officer has asked again since
   * the send began.
   */
  async function noLongerOwed(owedSinceClock: number, sentAtClock?: number): Promise<boolean> {
    const next = await change(async (now) => {
      await rm(struckCopy, { force: true });
      return {
        owedSinceClock: now.owedSinceClock === owedSinceClock ? 0 : now.owedSinceClock,
        sentAtClock: sentAtClock ?? now.sentAtClock,
        ...NO_COPY,
        ...NOT_BEGUN,
      };
    });
    changed();
    return next.owedSinceClock > 0;
  }

  const waitsForASignIn = () => {
    log('finishing: the log to support is owed, and waits for someone to sign in');
    return false;
  };

  const tryLater = (why: string) => {
    log(`finishing: ${why}: trying later`);
    return true;
  };

  return {
    async owed(atClock) {
      await change(async ({ address }) => {
        const files = filesAddress();
        const isBegun = address !== null && (files === null || isAnUploadOf(files, address));
        if (isBegun) return { owedSinceClock: atClock };
        // The copy is made anew, with the lines written since.
        await rm(struckCopy, { force: true });
        return { owedSinceClock: atClock, ...NO_COPY };
      });
    },

    async asked() {
      const { owedSinceClock, sentAtClock } = await read();
      return { owedSince: owedSinceClock, sentAt: sentAtClock };
    },

    async sendWhatIsOwed(vorbels, wire, stopping) {
      const { owedSinceClock } = await read();
      if (owedSinceClock === 0) return false;
      const token = sessionToken();
      const files = filesAddress();
      if (token === null || files === null) return waitsForASignIn();
      const { kind, person, council } = await vorbels.whoIsSignedIn(token);
      if (kind === 'ended') return waitsForASignIn();
      if (kind === 'notSaid' || council === null) {
        const said = 'vorbels did not say who is signed in';
        return tryLater(`${said}, so the log to support is still owed`);
      }
      const copy = await withTheStruckCopy(token);
      const { bytes: length, sha256 } = copy;
      if (length === 0 || sha256 === null) {
        log('finishing: the log is empty, so nothing is sent to support');
        return noLongerOwed(owedSinceClock);
      }
      const who = { token, person, council };
      return sendTheCopy({ ...copy, sha256 }, owedSinceClock, files, who, wire, stopping);
    },
  };

  async function sendTheCopy(
    copy: LogOwed & { sha256: string },
    owedSinceClock: number,
    files: string,
    { token, person, council }: { token: string; person: number; council: string },
    wire: TusWire,
    stopping: () => boolean,
  ): Promise<boolean> {
    const { bytes: length, sha256 } = copy;
    const upload = uploadUnderWay({
      wire,
      filesAddress: files,
      sessionToken: token,
      path: struckCopy,
      length,
      address: copy.person === person ? copy.address : null,
      create: () => wire.createLog(files, token, { length, council, sha256 }),
      stopping,
    });
    let wasBegunAgain = false;

    for (;;) {
      if (stopping()) return true;
      const request = upload.next;
      let answer: TusAnswer;
      try {
        answer = await upload.makeTheRequest();
      } catch (error) {
        if (error instanceof Stopped) return true;
        if (!(error instanceof RequestFailed)) throw error;
        log(`finishing: ve-zevoda could not be reached for the log to support: ${error.message}`);
        return true;
      }
      const { status, location } = answer;
      if (request === 'create' && REFUSED_FOR_GOOD.includes(status)) {
        const refusal = `ve-zevoda will not take the log (it answered ${status})`;
        log(`finishing: ${refusal}, so it is not sent again`);
        return noLongerOwed(owedSinceClock);
      }
      const word = about(request, status);
      if (word === 'carryOn' && request === 'create') {
        if (!upload.beginAt(location)) {
          return tryLater('ve-zevoda gave the log an address that is not its own');
        }
        const kept = await change((now) =>
          now.sha256 === sha256 ? { address: location, person } : {},
        );
        // The log was asked for again meanwhile: the copy is gone, and the run that comes makes a
        // newer one.
        if (kept.sha256 !== sha256) return true;
      } else if (word === 'carryOn' || word === 'askAgainLater') {
        const bytes = word === 'carryOn' ? answer.offset : length;
        if (!upload.advanceTo(bytes)) {
          return tryLater('ve-zevoda did not say how much of the log it holds');
        }
        if (hasAllOfIt(bytes, length)) {
          const isOwedAgain = await noLongerOwed(owedSinceClock, clock());
          log(THE_LOG_HAS_BEEN_SENT);
          return isOwedAgain;
        }
      } else if (word === 'waitForASignIn') {
        const ended = 've-zevoda says the session has ended';
        log(`finishing: ${ended}: the log to support waits for a sign-in`);
        return false;
      } else if (LOST.includes(word) && !wasBegunAgain) {
        wasBegunAgain = true;
        upload.startsAgain();
      } else if (word === 'askHowMuchArrived') {
        upload.askHowMuchArrived();
      } else {
        return tryLater(`ve-zevoda answered ${status} to the log to support`);
      }
      if (upload.stuckAt !== null) {
        return tryLater(`ve-zevoda answered ${status} to the log to support`);
      }
    }
  }
}

function logOwedIn(record: Record<string, unknown>): LogOwed {
  return {
    owedSinceClock: count(record['owedSinceClock']),
    sentAtClock: count(record['sentAtClock']),
    sha256: textIn(record, 'sha256'),
    bytes: count(record['bytes']),
    address: textIn(record, 'address'),
    person: count(record['person']),
  };
}

function count(value: unknown): number {
  return Number.isSafeInteger(value) ? Math.max(0, Number(value)) : 0;
}
