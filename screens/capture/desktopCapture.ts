/** The desktop's capture process as this device's capture. Its calls go over the bridge. */
import type { DesktopCapture } from '../../protocol/bridge.ts';
import { CALLS, everyCall } from '../../protocol/calls.ts';
import {
  type CaptureAnswer,
  type CaptureStatus,
  NOT_CAPTURING,
} from '../../protocol/captureProtocol.ts';
import type { Recording } from '../../protocol/finishProtocol.ts';
import { type DeviceCapture, TEST_SECONDS } from './deviceCapture.ts';

export function createDesktopCapture(capture: DesktopCapture): DeviceCapture {
  return {
    sendsAStatusEverySecond: true,
    testsTheNetwork: true,
    refusalsAreForTheOfficer: true,
    asksToStopBeforeStart: true,
    sendsATest: true,

    ...everyCall(
      CALLS,
      (call) =>
        (...given: unknown[]) =>
          done((capture[call] as (...given: unknown[]) => Promise<Answer>)(...given)),
    ),
    status: async () => desktopCaptureStatus((await capture.status()).status),
    async statusAndAge() {
      const { status, ageMilliseconds } = await capture.status();
      return {
        status: desktopCaptureStatus(status),
        ageMilliseconds: ageMilliseconds > 0 ? ageMilliseconds : 0,
      };
    },
    onStatus: async (listener) =>
      capture.onStatus((status) => listener(desktopCaptureStatus(status))),
    onLevel: async (listener) =>
      capture.onLevel(({ peak, average }) => listener({ peak, average })),
    onStopAsked: async (listener) => capture.onStopAsked(() => listener()),
    stopNotWanted: () => capture.stopNotWanted(),
    stopFinished: () => capture.stopFinished(),

    async recordings() {
      const { recordings } = await answered(capture.recordings());
      return Array.isArray(recordings) ? recordings.map(readDesktopRecording) : [];
    },
    onRecordingsChanged: async (listener) => capture.onRecordingsChanged(() => listener()),
    onWaking: async (listener) => capture.onWaking(() => listener()),
    async checkTheNetwork(what) {
      const { results } = await answered(capture.checkTheNetwork(what));
      return results ?? [];
    },
    tellTheBattery: (percent) => capture.tellTheBattery(percent),
    sendATest: () => done(capture.sendATest(TEST_SECONDS)),
    async importRecording(council) {
      const { recording, refused } = await answered(capture.importRecording(council));
      return { recording, refused };
    },
    async logToSupport() {
      const { owedSince, sentAt } = await answered(capture.logToSupport());
      return { owedSince, sentAt };
    },
  };
}

/** Fills in fields that an older capture process leaves out. */
export function desktopCaptureStatus(given: Partial<CaptureStatus>): CaptureStatus {
  const status = { ...NOT_CAPTURING, ...given };
  return {
    ...status,
    inputs: Array.isArray(status.inputs) ? status.inputs : [],
    warnings: Array.isArray(status.warnings) ? status.warnings : [],
  };
}

/** Fills in fields that an older finishing process leaves out. */
export function readDesktopRecording(given: object): Recording {
  const recording = { ...NOT_SAID, ...withoutNulls(given) } as Recording;
  const { dueBecause, refusedBecause, released, setAside, sentLineShown } = recording as Record<
    keyof Recording,
    unknown
  >;
  return {
    ...recording,
    dueBecause: Array.isArray(dueBecause) ? dueBecause : [],
    refusedBecause: typeof refusedBecause === 'string' && refusedBecause ? refusedBecause : null,
    released: released === true,
    setAside: setAside === true,
    sentLineShown: sentLineShown === true,
  };
}

const NOT_SAID = {
  meetingTitle: null,
  waitingFor: null,
  answerWanted: null,
  heldBecause: null,
  made: 'broadcast',
  beganAt: 0,
  sentAt: 0,
  lengthSeconds: null,
  silenceFilledSeconds: null,
} satisfies Partial<Recording>;

function withoutNulls(given: object): object {
  return Object.fromEntries(Object.entries(given).filter(([, value]) => value !== null));
}

type Answer = { ok: true } | Extract<CaptureAnswer, { ok: false }>;

/** Turns a refusal into a failure with the same sentence. */
async function answered<Given extends Answer>(
  asked: Promise<Given>,
): Promise<Extract<Given, { ok: true }>> {
  const answer = await asked;
  if (!answer.ok) throw new Error(answer.message);
  return answer as Extract<Given, { ok: true }>;
}

async function done(asked: Promise<Answer>): Promise<void> {
  await answered(asked);
}
