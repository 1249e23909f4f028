/** What a window's page finds as `ondravalDesktop`, over whatever carries its requests. */
import {
  CAPTURE_CHANNELS,
  DESKTOP_CHANNELS,
  LISTENING_FOR_STOP_CHANNEL,
  PUSHES,
  type BridgeReply,
  type OndravalDesktop,
  type StopListening,
} from '../../../protocol/bridge.ts';
import type { CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import { BRIDGE_ARGUMENT, type DesktopFacts } from '../../../protocol/desktopFacts.ts';
import type { MeetingChosen, WhoDecided } from '../../../protocol/finishProtocol.ts';
import { everyPress } from '../../../protocol/presses.ts';

export type BridgeParts = {
  /** Those of the page's process. */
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
      ...everyPress((press) => ask<CaptureAnswer>(CAPTURE_CHANNELS[press])),
      prepare: (broadcast) => ask(CAPTURE_CHANNELS.prepare, broadcast),
      stop: (leavingOutTheUnconfirmed, askedFrom) =>
        ask(CAPTURE_CHANNELS.stop, leavingOutTheUnconfirmed, askedFrom),
      status: () => ask(CAPTURE_CHANNELS.status),
      stopNotWanted: () => ask(CAPTURE_CHANNELS.stopNotWanted),
      stopFinished: () => ask(CAPTURE_CHANNELS.stopFinished),
      onStatus: hear(PUSHES.onStatus),
      onLevel: hear(PUSHES.onLevel),
      onStopAsked(listener) {
        const stopListening = listen(PUSHES.onStopAsked, () => listener());
        // One raised while this page was loading is told again.
        request(LISTENING_FOR_STOP_CHANNEL).catch(() => {});
        return stopListening;
      },
      resume: (recording, vorbelsAddress) =>
        ask(CAPTURE_CHANNELS.resume, recording, vorbelsAddress),
      connect: (to) => ask(CAPTURE_CHANNELS.connect, to),
      carryOnAfterTheQuestion: (to) => ask(CAPTURE_CHANNELS.carryOnAfterTheQuestion, to),
      recordings: () => ask(CAPTURE_CHANNELS.recordings),
      finish: (recording, because) => ask(CAPTURE_CHANNELS.finish, recording, because),
      onRecordingsChanged: (listener) => listen(PUSHES.onRecordingsChanged, () => listener()),
      onWaking: (listener) => listen(PUSHES.onWaking, () => listener()),
      startTheCaptureAgain: () => ask(CAPTURE_CHANNELS.startTheCaptureAgain),
      finishWith: ({ vorbelsAddress, uploadAddress }) =>
        ask(CAPTURE_CHANNELS.finishWith, { vorbelsAddress, uploadAddress }),
      vorbelsHasTheStop: (recording) => ask(CAPTURE_CHANNELS.vorbelsHasTheStop, recording),
      chooseInput: (input) => ask(CAPTURE_CHANNELS.chooseInput, input),
      checkTheNetwork: (what) =>
        ask(CAPTURE_CHANNELS.checkTheNetwork, {
          vorbelsAddress: what.vorbelsAddress,
          uploadAddress: what.uploadAddress,
          council: what.council,
          publishAddress: what.publishAddress,
          publishUser: what.publishUser,
          publishPassword: what.publishPassword,
        }),
      tellTheBattery: (percent) => ask(CAPTURE_CHANNELS.tellTheBattery, percent),
      endThePause: (startedAgain) => ask(CAPTURE_CHANNELS.endThePause, startedAgain),
      broadcastPressed: () => ask(CAPTURE_CHANNELS.broadcastPressed),
      recordOnly: (council) => ask(CAPTURE_CHANNELS.recordOnly, council),
      release: (recording, by) => ask(CAPTURE_CHANNELS.release, recording, person(by)),
      chooseMeeting: (recording, meeting, by, release) =>
        ask(CAPTURE_CHANNELS.chooseMeeting, recording, chosen(meeting), person(by), release),
      chooseCouncil: (recording, council, by) =>
        ask(CAPTURE_CHANNELS.chooseCouncil, recording, council, person(by)),
      setAside: (recording, by) => ask(CAPTURE_CHANNELS.setAside, recording, person(by)),
      importRecording: (council) => ask(CAPTURE_CHANNELS.importRecording, council),
      sendTheLog: () => ask(CAPTURE_CHANNELS.sendTheLog),
      logToSupport: () => ask(CAPTURE_CHANNELS.logToSupport),
      sendATest: (seconds) => ask(CAPTURE_CHANNELS.sendATest, seconds),
    },
  };
}

type FactsGiven = Omit<DesktopFacts, 'storePackage'> & { storePackage: unknown };

function factsIn(commandLine: readonly string[]): FactsGiven {
  const given = commandLine.find((argument) => argument.startsWith(BRIDGE_ARGUMENT));
  if (given === undefined) throw new Error(`The main process did not pass ${BRIDGE_ARGUMENT}`);
  return JSON.parse(decodeURIComponent(given.slice(BRIDGE_ARGUMENT.length))) as FactsGiven;
}

/** Whatever else the screens' objects hold stays in the page. */
const person = ({ person, name }: WhoDecided): WhoDecided => ({ person, name });
const chosen = ({ meetingId, meetingTitle }: MeetingChosen): MeetingChosen => ({
  meetingId,
  meetingTitle,
});
