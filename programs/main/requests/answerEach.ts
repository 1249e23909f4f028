/** Answers requests of the capture's part of the bridge, each over its own channel. */
import {
  CAPTURE_CHANNELS,
  type CaptureOperation,
  type DesktopCapture,
} from '../../../protocol/bridge.ts';
import type { AnswerRequests } from '../runtime/desktopRuntime.ts';

/** What the bridge promises to the page, from arguments that are still to be read. */
export type AnswersOf<Operation extends CaptureOperation> = {
  readonly [Name in Operation]: (
    ...given: unknown[]
  ) => ReturnType<DesktopCapture[Name]> | Awaited<ReturnType<DesktopCapture[Name]>>;
};

export function answerEach<Operation extends CaptureOperation>(
  answer: AnswerRequests,
  answers: AnswersOf<Operation>,
): void {
  for (const name of Object.keys(answers) as Operation[]) {
    answer(CAPTURE_CHANNELS[name], (_sender, ...given) => answers[name](...given));
  }
}
