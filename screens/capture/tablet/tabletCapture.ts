/** The tablet app's native capture as this device's capture. Its calls go to the app's plugin. */
import {
  CALLS,
  CAPTURE_CALLS,
  everyCall,
  RECORDING_CALLS,
  whatLeavesThePage,
  type CallName,
} from '../../../protocol/calls.ts';
import { isARecord } from '../../../tools/records.ts';
import { realTimers, settledWithin, type Timers } from '../../../tools/timers.ts';
import type { CapturePlugin, CapturePluginCall } from '../../device/capturePlugin.ts';
import { type DeviceCapture, TEST_SECONDS } from '../deviceCapture.ts';
import {
  readTabletImport,
  readTabletLevel,
  readTabletLogToSupport,
  readTabletNetworkCheckResult,
  readTabletRecording,
  readTabletStatus,
} from './tabletAnswers.ts';

/** Without a limit, an app that hangs would keep a Stop waiting for ever, with the room on air. */
const ANSWERS_WITHIN_MILLISECONDS = 30_000;
const ANSWERS_LATE_WITHIN_MILLISECONDS = 120_000;
/** These calls may ask the officer for the microphone first, or test the network step by step. */
const MAY_ANSWER_LATE: readonly CapturePluginCall[] = [
  'prepare',
  'resume',
  'recordOnly',
  'networkTest',
];

/** On a tablet, the question after a loss is answered by `connect`. */
const {
  carryOnAfterTheQuestion: _lacking,
  stillGoingOn: _lackingToo,
  ...ITS_CAPTURE_CALLS
} = CAPTURE_CALLS;
const { finishWith } = CALLS;
const TABLET_CALLS = { ...ITS_CAPTURE_CALLS, ...RECORDING_CALLS, finishWith };

export function createTabletCapture(
  plugin: CapturePlugin,
  facts: Pick<DeviceCapture, 'sendsOnlyWhileOpen'> = {},
  timers: Timers = realTimers,
): DeviceCapture {
  async function ask(call: CapturePluginCall, given?: Record<string, unknown>): Promise<unknown> {
    const answer = given ? plugin[call](given) : plugin[call]();
    const within = MAY_ANSWER_LATE.includes(call)
      ? ANSWERS_LATE_WITHIN_MILLISECONDS
      : ANSWERS_WITHIN_MILLISECONDS;
    if (await settledWithin(timers, within, answer)) return answer;
    throw new Error(`The tablet's capture gave no answer to ${call}`);
  }
  async function done(...asked: Parameters<typeof ask>): Promise<void> {
    await ask(...asked);
  }
  async function listen(...to: Parameters<CapturePlugin['addListener']>): Promise<() => void> {
    const listening = await plugin.addListener(...to);
    return () => void listening.remove().catch(() => {});
  }

  return {
    sendsATest: true,
    ...facts,

    ...everyCall(
      TABLET_CALLS,
      (call) =>
        (...given: unknown[]) =>
          done(call, inOneRecord(call, given)),
    ),
    stop: (leaveOutTheUnconfirmed = false, askedFrom = 'broadcastPage') =>
      done('stop', { leaveOutTheUnconfirmed, askedFrom }),
    status: async () => readTabletStatus(await ask('status')),
    onStatus: (listener) => listen('status', (told) => listener(readTabletStatus(told))),
    onLevel: (listener) => listen('level', (told) => listener(readTabletLevel(told))),
    onStopAsked: (listener) => listen('stopAsked', () => listener()),

    recordings: async () => listOf('recordings', await ask('recordings')).map(readTabletRecording),
    finish: (recording, why) => done('finish', { recording, why }),
    onRecordingsChanged: (listener) => listen('recordings', () => listener()),
    async checkTheNetwork(what) {
      const asked = inOneRecord('checkTheNetwork', [what]);
      const results = listOf('results', await ask('networkTest', asked));
      return results.map(readTabletNetworkCheckResult).filter((result) => result !== null);
    },
    sendATest: () => done('sendATest', { seconds: TEST_SECONDS }),
    // This has no time limit, as the officer may take long to choose a file.
    importRecording: async (council) => readTabletImport(await plugin.importRecording({ council })),
    logToSupport: async () => readTabletLogToSupport(await ask('logToSupport')),
  };
}

/** Puts all of a call's arguments into one record, as the plugin takes them. */
function inOneRecord(call: CallName, given: unknown[]): Record<string, unknown> | undefined {
  const asks: readonly string[] = CALLS[call];
  if (asks.length === 0) return undefined;
  const fields = whatLeavesThePage(call, given).map((value, place) =>
    isARecord(value) ? value : { [String(asks[place])]: value },
  );
  return Object.assign({}, ...fields) as Record<string, unknown>;
}

export async function tabletScreenReaderOn(plugin: CapturePlugin): Promise<unknown> {
  const answer = await plugin.screenReaderOn();
  return isARecord(answer) ? answer['on'] : null;
}

/**
 * An answer without the list is a failure. An empty list would say that the tablet has no
 * recordings.
 */
function listOf(name: string, answer: unknown): unknown[] {
  const list = isARecord(answer) ? answer[name] : null;
  if (!Array.isArray(list)) throw new Error(`The tablet's capture gave no ${name}`);
  return list;
}
