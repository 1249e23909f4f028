/** Answers what the screens ask of the broadcast itself. */
import { LISTENING_FOR_STOP_CHANNEL, PUSHES } from '../../../protocol/bridge.ts';
import type { WhatACallAsks } from '../../../protocol/captureMessages.ts';
import type { CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import { everyPress } from '../../../protocol/presses.ts';
import type { CaptureWatch } from '../children/captureWatch.ts';
import type { ConditionFollower } from '../children/computerCondition.ts';
import type { AnswerRequests } from '../runtime/desktopRuntime.ts';
import { answerEach } from './answerEach.ts';
import {
  batteryPercentGiven,
  broadcastToPrepare,
  councilGiven,
  inputGiven,
  networkCheckAsked,
  secondsGiven,
  stopAsGiven,
  type NetworkCheckRules,
} from './given.ts';

export type CaptureRequestsParts = {
  readonly watch: Pick<CaptureWatch, 'ask' | 'latestStatusAndAge'>;
  readonly shell: {
    /** The capture has taken a Stop. */
    readonly stopTaken: () => void;
    readonly stopNotWanted: () => void;
    readonly stopFinished: () => void;
    /** A Stop raised outside the page waits for the page to hear of it. */
    readonly stopAskedOwed: () => boolean;
  };
  /** Null, or why no room may be recorded, in a sentence for the officer. */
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
  async function askOnceTheMicrophoneIsAllowed(call: WhatACallAsks): Promise<CaptureAnswer> {
    const message = await beforePreparing();
    return message === null ? watch.ask(call) : { ok: false, message };
  }

  answerEach(answer, {
    ...everyPress((press) => watch.ask({ call: press })),
    prepare: async (given) =>
      askOnceTheMicrophoneIsAllowed({ call: 'prepare', broadcast: broadcastToPrepare(given) }),
    recordOnly: async (given) =>
      askOnceTheMicrophoneIsAllowed({ call: 'recordOnly', council: councilGiven(given) }),
    async stop(leavingOutTheUnconfirmed, askedFrom) {
      const stop = stopAsGiven(leavingOutTheUnconfirmed, askedFrom);
      const taken = await watch.ask({ call: 'stop', ...stop });
      if (taken.ok) shell.stopTaken();
      return taken;
    },
    status: () => watch.latestStatusAndAge(),
    stopNotWanted: () => shell.stopNotWanted(),
    stopFinished: () => shell.stopFinished(),
    chooseInput: (given) => watch.ask({ call: 'chooseInput', input: inputGiven(given) }),
    endThePause: (startedAgain) =>
      watch.ask({ call: 'endThePause', startedAgain: startedAgain === true }),
    async checkTheNetwork(given) {
      const asked = networkCheckAsked(given, networkCheck);
      if (asked.ok) return watch.ask({ call: 'checkTheNetwork', what: asked.what });
      log(`the network test is not passed on: ${asked.why}`);
      return { ok: false, message: MESSAGE_NOT_SAID_WHAT_TO_REACH };
    },
    sendATest: (given) => watch.ask({ call: 'sendATest', seconds: secondsGiven(given) }),
    tellTheBattery: (given) => condition.batteryFromTheScreens(batteryPercentGiven(given)),
  });
  // The screens were loading, or had crashed, as the Stop was raised.
  answer(LISTENING_FOR_STOP_CHANNEL, (sender) => {
    if (shell.stopAskedOwed()) sender.push(PUSHES.onStopAsked, null);
  });
}
