/** The tablet app's native capture as this device's capture: a thin layer over its plugin. */
import type { NetworkCheckResult } from '../../../protocol/captureProtocol.ts';
import { everyPress } from '../../../protocol/presses.ts';
import { isARecord } from '../../../protocol/records.ts';
import { realTimers, settledWithin, type Timers } from '../../../protocol/timers.ts';
import type { CapturePlugin, CapturePluginCall } from '../../device/capturePlugin.ts';
import { type DeviceCapture, wholeTestSeconds } from '../deviceCapture.ts';
import {
  readTabletImport,
  readTabletLevel,
  readTabletLogToSupport,
  readTabletRecording,
  readTabletStatus,
} from './tabletAnswers.ts';

/** A native side that hangs would keep a Stop waiting for ever, with the room on air. */
const ANSWERS_WITHIN_MILLISECONDS = 30_000;
const ANSWERS_LATE_WITHIN_MILLISECONDS = 120_000;
/** They may ask the officer for the microphone first, or try the network step by step. */
const MAY_ANSWER_LATE: readonly CapturePluginCall[] = [
  'prepare',
  'resume',
  'recordOnly',
  'networkTest',
];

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

    ...everyPress((press) => done(press)),
    prepare: (broadcast) => done('prepare', broadcast),
    stop: (leaveOutTheUnconfirmed = false, askedFrom = 'broadcastPage') =>
      done('stop', { leaveOutTheUnconfirmed, askedFrom }),
    status: async () => readTabletStatus(await ask('status')),
    onStatus: (listener) => listen('status', (told) => listener(readTabletStatus(told))),
    onLevel: (listener) => listen('level', (told) => listener(readTabletLevel(told))),
    onStopAsked: (listener) => listen('stopAsked', () => listener()),

    recordings: async () => listOf('recordings', await ask('recordings')).map(readTabletRecording),
    resume: (recording, vorbelsAddress) => done('resume', { recording, vorbelsAddress }),
    connect: (to) => done('connect', to),
    finish: (recording, why) => done('finish', { recording, why }),
    onRecordingsChanged: (listener) => listen('recordings', () => listener()),
    finishWith: ({ vorbelsAddress, uploadAddress }) =>
      done('finishWith', { vorbelsAddress, uploadAddress }),
    vorbelsHasTheStop: (recording) => done('vorbelsHasTheStop', { recording }),
    broadcastPressed: () => done('broadcastPressed'),

    chooseInput: (input) => done('chooseInput', { input }),
    endThePause: (startedAgain) => done('endThePause', { startedAgain }),
    async checkTheNetwork(what) {
      const { vorbelsAddress, uploadAddress, council } = what;
      const { publishAddress, publishUser, publishPassword } = what;
      const to = { publishAddress, publishUser, publishPassword };
      const asked = { vorbelsAddress, uploadAddress, council, ...to };
      return listOf('results', await ask('networkTest', asked)) as NetworkCheckResult[];
    },
    sendATest: (seconds) => done('sendATest', { seconds: wholeTestSeconds(seconds) }),
    recordOnly: (council) => done('recordOnly', { council }),

    release: (recording, { person, name }) => done('release', { recording, person, name }),
    setAside: (recording, { person, name }) => done('setAside', { recording, person, name }),
    chooseMeeting: (recording, { meetingId, meetingTitle }, { person, name }, release) =>
      done('chooseMeeting', { recording, meetingId, meetingTitle, person, name, release }),
    chooseCouncil: (recording, council, { person, name }) =>
      done('chooseCouncil', { recording, council, person, name }),
    // The officer takes as long as it takes to choose a file.
    importRecording: async (council) => readTabletImport(await plugin.importRecording({ council })),
    sendTheLog: () => done('sendTheLog'),
    logToSupport: async () => readTabletLogToSupport(await ask('logToSupport')),
  };
}

export async function tabletScreenReaderOn(plugin: CapturePlugin): Promise<unknown> {
  const answer = await plugin.screenReaderOn();
  return isARecord(answer) ? answer['on'] : null;
}

/** An answer without it is a failure: an empty list would say that the tablet holds nothing. */
function listOf(name: string, answer: unknown): unknown[] {
  const list = isARecord(answer) ? answer[name] : null;
  if (!Array.isArray(list)) throw new Error(`The tablet's capture gave no ${name}`);
  return list;
}
