/**
 * The one door through which requests from a page come in. Only those of the application's own
 * pages are handed on, so whoever answers one need not ask where it came from.
 */
import type { BridgeReply } from '../../../protocol/bridge.ts';
import { messageOf } from '../../shared/errors.ts';
import type { AnswerRequests } from '../runtime/desktopRuntime.ts';
import { isAppAddress } from '../window/appProtocol.ts';

const NOT_THE_SCREENS = 'Refused: not the Ondraval screens';

/**
 * What an answer throws is thrown again in the page with the same text. The text goes over as a
 * value, as the platform would put words of its own before an error's.
 */
export function answerOnlyTheScreens(answer: AnswerRequests): AnswerRequests {
  return (channel, handle) =>
    answer(channel, async (sender, ...given): Promise<BridgeReply> => {
      if (!isAppAddress(sender.address)) return { failed: NOT_THE_SCREENS };
      try {
        return { value: await handle(sender, ...given) };
      } catch (error) {
        return { failed: messageOf(error) };
      }
    });
}
