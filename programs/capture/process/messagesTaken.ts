/** Takes the main process's messages, in the order in which they arrive. */
import type { CaptureCall } from '../../../protocol/captureMessages.ts';
import { POWER_EVENTS } from '../../../protocol/captureProtocol.ts';
import { isARecord, isOneOf } from '../../../tools/records.ts';
import { holdTheWays, waysInWords } from '../../shared/ways/waysHeld.ts';
import type { ConditionKeeper } from './computersCondition.ts';
import type { CaptureHost } from '../host/captureHostParts.ts';

export type MessagesTakenParts = {
  readonly host: Pick<CaptureHost, 'power'>;
  readonly answer: (call: CaptureCall) => Promise<void>;
  readonly condition: Pick<ConditionKeeper, 'take'>;
  readonly log: (line: string) => void;
};

export function takeMessages({ answer, host, condition, log }: MessagesTakenParts) {
  return (message: unknown): void => {
    if (!isARecord(message)) {
      log('a message that is not one was ignored');
      return;
    }
    switch (message['kind']) {
      case 'note':
        log(`the main process says: ${String(message['text'])}`);
        break;
      case 'call':
        // The answer is not waited for: a call that takes long holds up nothing.
        void answer(message as CaptureCall);
        break;
      case 'power':
        takePower(message);
        break;
      case 'condition':
        condition.take(message);
        break;
      case 'ways':
        holdTheWays(message['ways']);
        log(`the ways from the main process: ${waysInWords(message['ways'])}`);
        break;
      default:
        log('a message of a kind this process does not know was ignored');
    }
  };

  function takePower({ event, atClock, number }: Record<string, unknown>): void {
    const isOne =
      isOneOf(POWER_EVENTS, event) &&
      typeof atClock === 'number' &&
      Number.isFinite(atClock) &&
      typeof number === 'number' &&
      Number.isSafeInteger(number) &&
      number > 0;
    if (isOne) host.power(event, atClock, number);
    else log('a power message that is not one was ignored');
  }
}
