/** Answers calls of the screens, each over its own channel. */
import { channelOf, type AnswerTo } from '../../../protocol/bridge.ts';
import type { CallName } from '../../../protocol/calls.ts';
import type { AnswerRequests } from '../runtime/desktopRuntime.ts';

/**
 * Operations that give what the bridge promises to the page, from arguments that they have yet to
 * check.
 */
export type AnswersOf<Name extends CallName> = {
  readonly [Each in Name]: (...given: unknown[]) => AnswerTo<Each> | Promise<AnswerTo<Each>>;
};

export function answerEach<Name extends CallName>(
  answer: AnswerRequests,
  answers: AnswersOf<Name>,
): void {
  for (const name of Object.keys(answers) as Name[]) {
    answer(channelOf(name), (_sender, ...given) => answers[name](...given));
  }
}
