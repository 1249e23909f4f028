/** Answers what the screens ask of the capture. */
import { LISTENING_FOR_STOP_CHANNEL, PUSHES } from '../../../protocol/bridge.ts';
import {
  CAPTURE_CALLS,
  everyCall,
  type Call,
  type CaptureCallName,
} from '../../../protocol/calls.ts';
import type { CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import type { CaptureWatch } from '../children/captureWatch.ts';
import type { ConditionFollower } from '../computer/computerCondition.ts';
import type { AnswerRequests } from '../runtime/desktopRuntime.ts';
import { answerEach } from './answerEach.ts';
import { networkCheckAsked, readTheCall, type NetworkCheckRules } from './callReaders.ts';

export type CaptureRequestsParts = {
  readonly watch: Pick<CaptureWatch, 'ask' | 'latestStatusAndAge' | 'startAgain'>;
  readonly shell: {
    /** The capture has taken a Stop. */
    readonly stopTaken: () => void;
    readonly stopNotWanted: () => void;
    readonly stopFinished: () => void;
    /** Whether a Stop was asked for outside the page, and the page has not yet heard of it. */
    readonly stopAskedOwed: () => boolean;
  };
  /** Null, or a sentence for the officer that says why no room may be recorded. */
  readonly beforePreparing: () => Promise<string | null>;
  readonly networkCheck: NetworkCheckRules;
  readonly condition: ConditionFollower;
  readonly log: (line: string) => void;
};

export const MESSAGE_NOT_SAID_WHAT_TO_REACH =
  'The network could not be tested: the app did not say what to reach.';

export function answerCaptureRequests(
  answer: AnswerRequests,
  { watch, shell, beforePreparing, networkCheck, condition, log }: CaptureRequestsParts,
): void {
  async function passOn(call: Call<CaptureCallName>): Promise<CaptureAnswer> {
    if (call.call === 'prepare' || call.call === 'recordOnly') {
      const message = await beforePreparing();
      if (message !== null) return { ok: false, message };
    }
    const answer = await watch.ask(call);
    if (call.call === 'stop' && answer.ok) shell.stopTaken();
    return answer;
  }

  answerEach(answer, {
    ...everyCall(
      CAPTURE_CALLS,
      (call) =>
        async (...given: unknown[]) =>
          passOn(readTheCall(call as Exclude<CaptureCallName, 'checkTheNetwork'>, given)),
    ),
    async checkTheNetwork(given) {
      const asked = networkCheckAsked(given, networkCheck);
      if (asked.ok) return watch.ask({ call: 'checkTheNetwork', what: asked.what });
      log(`the network test is not passed on: ${asked.why}`);
      return { ok: false, message: MESSAGE_NOT_SAID_WHAT_TO_REACH };
    },
    status: () => watch.latestStatusAndAge(),
    stopNotWanted: () => shell.stopNotWanted(),
    stopFinished: () => shell.stopFinished(),
    startTheCaptureAgain: () => watch.startAgain(),
    tellTheBattery: (...given) =>
      condition.batteryFromTheScreens(readTheCall('tellTheBattery', given).percent),
  });
  // The screens may have been loading, or have crashed, when the Stop was asked for.
  answer(LISTENING_FOR_STOP_CHANNEL, (sender) => {
    if (shell.stopAskedOwed()) sender.push(PUSHES.onStopAsked, null);
  });
}
