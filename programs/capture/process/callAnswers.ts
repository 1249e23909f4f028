/** Answers the main process's calls through the capture host, each as soon as it is done. */
import { messageOf } from '../../shared/errors.ts';
import type { LineToTheMainProcess } from '../../shared/processes/childProcess.ts';
import { CAPTURE_CALLS, type Asked, type CaptureCallName } from '../../../protocol/calls.ts';
import type { CaptureCall, MessageFromTheCapture } from '../../../protocol/captureMessages.ts';
import type { CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import type { Redactor } from './redaction.ts';
import { isARecord } from '../../../tools/records.ts';
import { MESSAGE_NOT_CARRIED_ON_NOW, MESSAGE_NOT_PREPARED } from '../host/answers.ts';
import type { Answered, CaptureHost } from '../host/captureHostParts.ts';
import { shownSafely } from '../rtmp/outsideText.ts';

const MESSAGE_NOT_UNDERSTOOD = "This device's broadcast did not understand what it was asked.";

/** For the calls that can fail. */
const SENTENCES: { readonly [Name in CaptureCallName]?: string } = {
  prepare: MESSAGE_NOT_PREPARED,
  recordOnly: MESSAGE_NOT_PREPARED,
  resume: MESSAGE_NOT_PREPARED,
  sendATest: MESSAGE_NOT_PREPARED,
  connect: MESSAGE_NOT_CARRIED_ON_NOW,
  carryOnAfterTheQuestion: MESSAGE_NOT_CARRIED_ON_NOW,
};

type AskedOfTheCapture = (typeof CAPTURE_CALLS)[CaptureCallName][number];
type YesOrNo = {
  [Name in AskedOfTheCapture]: Asked[Name] extends boolean ? Name : never;
}[AskedOfTheCapture];
const YES_OR_NO: Readonly<Record<YesOrNo, true>> = {
  leavingOutTheUnconfirmed: true,
  startedAgain: true,
  isEnding: true,
};

export type CallAnswersParts = {
  readonly host: CaptureHost;
  /** Given each call's password before anything can log it. */
  readonly redactor: Pick<Redactor, 'keepOut'>;
  readonly line: Pick<LineToTheMainProcess<MessageFromTheCapture>, 'post'>;
  readonly log: (line: string) => void;
};

/** A call that takes long holds up none that come after it, so answers can overtake each other. */
export function createCallAnswers({ host, redactor, line, log }: CallAnswersParts) {
  return async function answer(call: CaptureCall): Promise<void> {
    for (const password of passwordsIn(call)) redactor.keepOut(password);
    line.post({ kind: 'answer', id: call.id, ...(await answerTo(call)) });
  };

  function answerTo(asked: CaptureCall): Answered {
    const { call } = asked;
    if (call === 'status') return { ok: true, status: host.status() };
    if (call === 'letTheRecordingGo') return host.letTheRecordingGo();
    if (!Object.hasOwn(CAPTURE_CALLS, call)) return notUnderstood(asked);
    const make = host[call] as (...given: unknown[]) => Answered;
    const answer = make(...CAPTURE_CALLS[call].map((name: keyof Asked) => read(name, asked)));
    const message = SENTENCES[call];
    return message === undefined ? answer : orElse(message, asked, answer);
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

/** A yes is the value true and nothing else. The rest is read where the host acts on it. */
function read(name: keyof Asked, asked: object): unknown {
  const given = (asked as Record<string, unknown>)[name];
  return name in YES_OR_NO ? given === true : given;
}

/** The publish passwords that prepare, connect, carrying on and the network check are given. */
function passwordsIn(call: CaptureCall): string[] {
  return Object.values(call)
    .map((given: unknown) => (isARecord(given) ? given['publishPassword'] : null))
    .filter((password) => typeof password === 'string');
}
