/**
 * The finishing process at work: takes the main process's messages, answers its calls through the
 * host, and sees to it that the session token is in nothing that goes out.
 */
import { join } from 'node:path';
import { messageOf } from '../../shared/errors.ts';
import { createCaptureLog, LOG_FILE_NAME } from '../../shared/files/captureLog.ts';
import type {
  FinishingAnswer,
  FinishingCallMessage,
  MessageFromTheFinishing,
  MessageToTheFinishing,
} from '../../../protocol/finishMessages.ts';
import { isARecord } from '../../../tools/records.ts';
import { holdTheWays, waysInWords } from '../../shared/ways/waysHeld.ts';
import { createFinishingHost } from '../host/finishingHost.ts';
import { createTokenStriker } from './tokenStriker.ts';

export type MessagesTaken = {
  readonly take: (message: unknown) => void;
  readonly log: (line: string) => void;
  readonly ready: (processId: number, ffmpeg: string) => void;
  /** Closes the log: nothing is written after it. */
  readonly close: () => Promise<void>;
  /**
   * Settles once no call is being answered, no join is queued or under way and no run is at work.
   */
  readonly settled: () => Promise<void>;
};

export type MessagesTakenParts = {
  readonly runFolder: string;
  /** Null when none was found. */
  readonly ffmpegPath: string | null;
  readonly post: (message: MessageFromTheFinishing) => void;
};

export const MESSAGE_NOT_UNDERSTOOD =
  "This device's recordings did not understand what they were asked.";
export const MESSAGE_NOT_ANSWERED =
  "Something went wrong with this device's recordings. Try again.";

export function takeMessages(parts: MessagesTakenParts): MessagesTaken {
  const { runFolder, ffmpegPath } = parts;
  const striker = createTokenStriker();
  const beingAnswered = new Set<Promise<void>>();

  const post = (message: MessageFromTheFinishing) => parts.post(striker.strikeIn(message));
  const capturesLog = createCaptureLog(join(runFolder, LOG_FILE_NAME), (line) =>
    post({ kind: 'log', line }),
  );
  const log = (line: string) => capturesLog.line(striker.strikeALine(line));
  const host = createFinishingHost({ runFolder, ffmpegPath, log, tell: post });

  function knowTheToken(token: string | null): void {
    striker.know(token);
    host.tokenChanged(token);
  }

  function take(given: unknown): void {
    const message = (isARecord(given) ? given : {}) as MessageToTheFinishing;
    // oxlint-disable-next-line typescript/switch-exhaustiveness-check -- the default is for other versions' messages
    switch (message.kind) {
      case 'call': {
        // The answer is not waited for: a call that takes long holds up nothing.
        const answering = answer(message).finally(() => beingAnswered.delete(answering));
        beingAnswered.add(answering);
        break;
      }
      case 'setUp':
        knowTheToken(message.token);
        host.takeIn(message);
        // The quit comes first, so that a process started during one begins no run.
        if (message.quitting) host.cut(true);
        host.setUp(message.vorbelsAddress, message.developmentRun);
        break;
      case 'held':
        host.heldChanged(message.held);
        break;
      case 'token':
        knowTheToken(message.token);
        break;
      case 'run':
        knowTheToken(message.token);
        host.takeIn(message);
        host.run(message.because);
        break;
      case 'cut':
        host.cut(message.quitting);
        break;
      case 'quitGivenUp':
        void host.quitGivenUp();
        break;
      case 'ways':
        holdTheWays(message.ways);
        log(`the ways from the main process: ${waysInWords(message.ways)}`);
        break;
      default:
        log('a message of a kind this process does not know was ignored');
    }
  }

  async function answer(call: FinishingCallMessage): Promise<void> {
    const given = await answerTo(call);
    const struck = given.ok ? given : { ok: false, message: striker.strikeALine(given.message) };
    post({ kind: 'answer', id: call.id, ...struck });
  }

  async function answerTo(call: FinishingCallMessage): Promise<FinishingAnswer> {
    try {
      host.takeIn(call);
      if (!Object.hasOwn(host.calls, call.call)) {
        log(`asked for a call this process does not know: ${call.call}`);
        return { ok: false, message: MESSAGE_NOT_UNDERSTOOD };
      }
      return await host.calls[call.call](call);
    } catch (error) {
      log(`a call could not be answered: ${messageOf(error)}`);
      return { ok: false, message: MESSAGE_NOT_ANSWERED };
    }
  }

  return {
    take,
    log,
    ready: (processId, ffmpeg) => post({ kind: 'ready', processId, ffmpeg }),
    close: () => capturesLog.close(),
    async settled() {
      do {
        await Promise.all(beingAnswered);
        await host.runsDone();
        await host.joinsDone();
      } while (beingAnswered.size > 0);
    },
  };
}
