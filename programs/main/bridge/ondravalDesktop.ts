/** What a window's page finds as `ondravalDesktop`, over whatever carries its requests. */
import {
  channelOf,
  DESKTOP_CHANNELS,
  LISTENING_FOR_STOP_CHANNEL,
  PUSHES,
  BRIDGE_ARGUMENT,
  type BridgeReply,
  type DesktopCapture,
  type OndravalDesktop,
  type StopListening,
  type DesktopFacts,
} from '../../../protocol/bridge.ts';
import { CALLS, everyCall, whatLeavesThePage, type CallName } from '../../../protocol/calls.ts';

export type BridgeParts = {
  /** The arguments of the page's process. */
  readonly commandLine: readonly string[];
  readonly request: (channel: string, ...given: unknown[]) => Promise<unknown>;
  readonly listen: (channel: string, listener: (value: unknown) => void) => StopListening;
};

export function createOndravalDesktop({
  commandLine,
  request,
  listen,
}: BridgeParts): OndravalDesktop {
  const { platform, device, vorbelsUrl, storePackage } = factsIn(commandLine);

  /** The main process answers each channel with what the bridge promises. */
  async function ask<Answer>(channel: string, ...given: unknown[]): Promise<Answer> {
    const reply = (await request(channel, ...given)) as BridgeReply;
    if ('failed' in reply) throw new Error(reply.failed);
    return reply.value as Answer;
  }
  const hear =
    <Value>(channel: string) =>
    (listener: (value: Value) => void): StopListening =>
      listen(channel, (value) => listener(value as Value));

  return {
    platform,
    device,
    vorbelsUrl,
    storePackage: storePackage === true,
    readSessionToken: () => ask(DESKTOP_CHANNELS.readSessionToken),
    keepSessionToken: (token) => ask(DESKTOP_CHANNELS.keepSessionToken, token),
    forgetSessionToken: () => ask(DESKTOP_CHANNELS.forgetSessionToken),
    listenForMicrosoft: () => ask(DESKTOP_CHANNELS.listenForMicrosoft),
    askMicrosoft: (address) => ask(DESKTOP_CHANNELS.askMicrosoft, address),
    cancelMicrosoft: () => ask(DESKTOP_CHANNELS.cancelMicrosoft),
    postToMicrosoft: (address, form) => ask(DESKTOP_CHANNELS.postToMicrosoft, address, form),
    screenReaderOn: () => ask(DESKTOP_CHANNELS.screenReaderOn),
    capture: {
      ...(everyCall(
        CALLS,
        (call) =>
          (...given: unknown[]) =>
            ask(channelOf(call), ...whatLeavesThePage(call, given)),
      ) as Pick<DesktopCapture, CallName>),
      onStatus: hear(PUSHES.onStatus),
      onLevel: hear(PUSHES.onLevel),
      onStopAsked(listener) {
        const stopListening = listen(PUSHES.onStopAsked, () => listener());
        // A Stop that was asked for while this page was loading is told again.
        request(LISTENING_FOR_STOP_CHANNEL).catch(() => {});
        return stopListening;
      },
      onRecordingsChanged: (listener) => listen(PUSHES.onRecordingsChanged, () => listener()),
      onWaking: (listener) => listen(PUSHES.onWaking, () => listener()),
    },
  };
}

type FactsGiven = Omit<DesktopFacts, 'storePackage'> & { storePackage: unknown };

function factsIn(commandLine: readonly string[]): FactsGiven {
  const given = commandLine.find((argument) => argument.startsWith(BRIDGE_ARGUMENT));
  if (given === undefined) throw new Error(`The main process did not pass ${BRIDGE_ARGUMENT}`);
  return JSON.parse(decodeURIComponent(given.slice(BRIDGE_ARGUMENT.length))) as FactsGiven;
}
