/** Answers the main process's calls through the capture host, each as soon as it is done. */
import { messageOf } from '../../shared/errors.ts';
import type { LineToTheMainProcess } from '../../shared/programs/childProcess.ts';
import type { CaptureCall, MessageFromTheCapture } from '../../../protocol/captureMessages.ts';
import type { CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import { isAPress } from '../../../protocol/presses.ts';
import type { Redactor } from '../../shared/redaction.ts';
import { isARecord } from '../../../protocol/records.ts';
import { MESSAGE_NOT_CARRIED_ON_NOW, MESSAGE_NOT_PREPARED } from '../host/answers.ts';
import type { Answered, CaptureHost } from '../host/captureHostParts.ts';
import { shownSafely } from '../rtmp/outsideText.ts';

const MESSAGE_NOT_UNDERSTOOD = "This device's broadcast did not understand what it was asked.";

export type CallAnswersParts = {
  readonly host: CaptureHost;
  /** Given each call's password before anything can log it. */
  readonly redactor: Pick<Redactor, 'keepOut'>;
  readonly line: Pick<LineToTheMainProcess<MessageFromTheCapture>, 'post'>;
  readonly log: (line: string) => void;
};

/** A call that waits holds up none that come after it, so answers can overtake each other. */
export function createCallAnswers({ host, redactor, line, log }: CallAnswersParts) {
  return async function answer(call: CaptureCall): Promise<void> {
    for (const password of passwordsIn(call)) redactor.keepOut(password);
    line.post({ kind: 'answer', id: call.id, ...(await answerTo(call)) });
  };

  // oxlint-disable-next-line typescript/switch-exhaustiveness-check -- the default is for other versions' calls
  function answerTo(call: CaptureCall): Answered {
    if (isAPress(call.call)) return host[call.call]();
    switch (call.call) {
      case 'status':
        return { ok: true, status: host.status() };
      case 'prepare':
        return orElse(MESSAGE_NOT_PREPARED, call, host.prepare(call.broadcast));
      case 'recordOnly':
        return orElse(MESSAGE_NOT_PREPARED, call, host.recordOnly(call.council));
      case 'resume':
        return orElse(MESSAGE_NOT_PREPARED, call, host.resume(call.recording, call.vorbelsAddress));
      case 'sendATest':
        return orElse(MESSAGE_NOT_PREPARED, call, host.sendATest(call.seconds));
      case 'connect':
      case 'carryOnAfterTheQuestion':
        return orElse(MESSAGE_NOT_CARRIED_ON_NOW, call, host[call.call](call.to));
      case 'stop':
        return host.stop(isTrue(call.leavingOutTheUnconfirmed), call.askedFrom);
      case 'endThePause':
        return host.endThePause(isTrue(call.startedAgain));
      case 'chooseInput':
        return host.chooseInput(call.input);
      case 'checkTheNetwork':
        return host.checkTheNetwork(call.what);
      case 'letTheRecordingGo':
        return host.letTheRecordingGo();
      default:
        return notUnderstood(call);
    }
  }

  async function orElse(
    message: string,
    { call }: CaptureCall,
    answer: Answered,
  ): Promise<CaptureAnswer> {
    try {
      return await answer;
    } catch (error) {
      log(`${call} failed: ${messageOf(error)}`);
      return { ok: false, message };
    }
  }

  function notUnderstood(call: { call?: unknown }): CaptureAnswer {
    log(`asked for a call this process does not know: ${shownSafely(String(call.call))}`);
    return { ok: false, message: MESSAGE_NOT_UNDERSTOOD };
  }
}

/** Nothing but the value true counts, whatever a message holds. */
function isTrue(value: unknown): boolean {
  return value === true;
}

/** Those of prepare, connect, the carrying on and the network check. */
function passwordsIn(call: CaptureCall): string[] {
  return Object.values(call)
    .map((given: unknown) => (isARecord(given) ? given['publishPassword'] : null))
    .filter((password) => typeof password === 'string');
}
