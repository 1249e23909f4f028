/**
 * Microsoft sign-in on a computer: the computer's own browser asks Microsoft, and the main process
 * hears the answer.
 */
import type { OndravalDesktop } from '../../protocol/bridge.ts';
import type { MicrosoftTransport } from './microsoftTransport.ts';

export function desktopTransport(desktop: OndravalDesktop): MicrosoftTransport {
  return {
    leavesThePage: false,
    returnMode: 'query',
    redirectAddress: desktop.listenForMicrosoft,
    ask: (address) => desktop.askMicrosoft(address),
    cancel: desktop.cancelMicrosoft,
    post: desktop.postToMicrosoft,
  };
}
