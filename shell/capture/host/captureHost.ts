/**
 * The capture host carries one broadcast at a time, from the officer's "Broadcast this meeting" to
 * its end, over the broadcast core that runs the sound, the recorder and the link to Wowza.
 *
 * A start first chooses what to read. Then the broadcast is `prepared` (silence is sent, nothing is
 * recorded), `live` (the room is recorded and sent), `resuming` (a meeting lost to a crash or a
 * sleep: nothing is sent until it is known to be going on) or `recordingOnly` (the room alone, with
 * no meeting and no server). Whatever ends it, it is ending for the seconds that the core takes to
 * stop, and then the host is idle again.
 *
 *     prepare     prepared -> live <-> resuming
 *     resume      resuming -> live
 *     recordOnly  recordingOnly
 *
 * All that is known of the broadcast is one record, `BroadcastUnderWay`; every module here is rules
 * over that record and keeps nothing of its own. Calls, ticks, and the answers of the core, vorbels
 * and the disk each run in a turn of their own, and no call waits for another. So whoever waits
 * looks again afterwards whether it is still the same broadcast, in the phase it expects.
 */
import { NOT_CAPTURING, type CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import type { BroadcastCoreParts } from '../core/broadcastCoreParts.ts';
import { createBroadcastCore } from '../core/broadcastCore.ts';
import {
  MESSAGE_NETWORK_BEING_TESTED,
  MESSAGE_NOT_TESTED_WHILE_BROADCASTING,
} from '../networkTest/networkTest.ts';
import {
  MESSAGE_ALREADY_AT_WORK,
  MESSAGE_ALREADY_BROADCASTING,
  MESSAGE_NOT_LIVE_NOW,
  MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE,
  TAKEN,
  refuse,
} from './answers.ts';
import type { BroadcastUnderWay } from './broadcastUnderWay.ts';
import type { CaptureHost, CaptureHostParts } from './captureHostParts.ts';
import { stop, stopEverything } from './ending.ts';
import { folderForTheRecording, goLive, startAsked } from './goingLive.ts';
import { createHost, stateInWords, type Host } from './host.ts';
import {
  carryOnAfterTheQuestion,
  connect,
  giveUp,
  letTheRecordingGo,
  resume,
  whyItIsNotLetGo,
} from './losses/carryingOn.ts';
import { power } from './losses/sleeps.ts';
import { coreSays, watchingTheAttempt } from './onAir/link.ts';
import { chooseInput } from './sound/inputs.ts';
import { partBegun, partSentToWowza } from './sound/notedParts.ts';
import { readerFailed, retryWaitIsOver } from './sound/readerFailures.ts';
import {
  adjournmentSoundOff,
  adjournmentSoundOn,
  endThePause,
  holdMute,
  letGoOfMute,
  pause,
} from './sound/replacingTheRoom.ts';
import { powerToldWhileStarting, prepare, recordOnly } from './starting.ts';
import { statusOf, tellTheLevel } from './status.ts';
import { endTheTest, sendATest, testTheNetwork } from './testsBeforeAMeeting.ts';
import { beforeTheCoresTick, tick } from './tick.ts';

/**
 * Which operation is taken in which state: it acts, it is taken and does nothing ("-"), or it is
 * refused ("no") with the sentence at the end of its row. The others, stop, status, power,
 * stopEverything and endTheTest, are taken in every state.
 */
// oxfmt-ignore
const OPERATIONS = {
  //                        idle    choosing  prepared  live    resuming  recordingOnly  ending
  prepare:                 ['acts', 'no',     'no',     'no',   'no',     'no',          'no',  MESSAGE_ALREADY_BROADCASTING],
  recordOnly:              ['acts', 'no',     'no',     'no',   'no',     'no',          'no',  MESSAGE_ALREADY_AT_WORK],
  resume:                  ['acts', 'no',     'no',     'no',   'no',     'no',          'no',  MESSAGE_ALREADY_BROADCASTING],
  testTheNetwork:          ['acts', 'no',     'no',     'no',   'no',     'no',          'no',  MESSAGE_NOT_TESTED_WHILE_BROADCASTING],
  sendATest:               ['no',   'no',     'acts',   'no',   'no',     'no',          'no',  MESSAGE_TEST_ONLY_BEFORE_GOING_LIVE],
  startAsked:              ['-',    '-',      'acts',   '-',    '-',      'no',          '-',   MESSAGE_NOT_LIVE_NOW],
  goLive:                  ['-',    '-',      'acts',   '-',    '-',      'no',          '-',   MESSAGE_NOT_LIVE_NOW],
  connect:                 ['-',    '-',      '-',      '-',    'acts',   'no',          '-',   MESSAGE_NOT_LIVE_NOW],
  carryOnAfterTheQuestion: ['-',    '-',      '-',      '-',    'acts',   '-',           '-',   ''],
  giveUp:                  ['-',    '-',      '-',      '-',    'acts',   'no',          '-',   MESSAGE_NOT_LIVE_NOW],
  letTheRecordingGo:       ['-',    '-',      '-',      '-',    'acts',   '-',           '-',   ''],
  chooseInput:             ['-',    '-',      'acts',   'acts', 'acts',   'acts',        '-',   ''],
  pause:                   ['no',   'no',     'no',     'acts', 'no',     'no',          'no',  MESSAGE_NOT_LIVE_NOW],
  endThePause:             ['no',   'no',     'no',     'acts', 'no',     'no',          'no',  MESSAGE_NOT_LIVE_NOW],
  holdMute:                ['no',   'no',     'no',     'acts', 'no',     'no',          'no',  MESSAGE_NOT_LIVE_NOW],
  letGoOfMute:             ['-',    '-',      '-',      'acts', 'acts',   'no',          '-',   MESSAGE_NOT_LIVE_NOW],
  adjournmentSoundOn:      ['no',   'no',     'no',     'acts', 'no',     'no',          'no',  MESSAGE_NOT_LIVE_NOW],
  adjournmentSoundOff:     ['-',    '-',      '-',      'acts', '-',      'no',          '-',   MESSAGE_NOT_LIVE_NOW],
} as const;
type Operation = keyof typeof OPERATIONS;

const COLUMNS = ['idle', 'choosing', 'prepared', 'live', 'resuming', 'recordingOnly', 'ending'];

const LOGGED_WHEN_IT_DOES_NOT_ACT: Record<Operation, string> = {
  prepare: 'asked to prepare a broadcast while one is under way: refused',
  recordOnly: 'asked to record the room only while <state>: refused',
  resume: 'asked to carry a meeting on while a broadcast is under way: refused',
  testTheNetwork: 'asked to test the network while <state>: refused',
  sendATest: 'asked to send a test while <state>: refused',
  startAsked: 'asked to watch for the start while <state>: nothing done',
  goLive: 'asked to go live while <state>: nothing done',
  connect: 'asked to connect while <state>: nothing done',
  carryOnAfterTheQuestion: "the officer's Carry on broadcasting came while <state>: nothing done",
  giveUp: 'asked to give up while <state>: nothing done',
  letTheRecordingGo: 'asked to let the recording go while <state><why>: nothing done',
  chooseInput: 'asked to choose the input <given> while <state>: nothing done',
  pause: 'asked to pause while <state>: nothing done',
  endThePause: 'asked to end the pause while <state>: nothing done',
  holdMute: 'asked to hold Mute while <state>: nothing done',
  letGoOfMute: 'asked to let go of Mute while <state>: nothing done',
  adjournmentSoundOn: 'asked to play the adjournment sound while <state>: nothing done',
  adjournmentSoundOff: 'asked to switch the adjournment sound off while <state>: nothing done',
};

export function createCaptureHost(parts: CaptureHostParts): CaptureHost {
  const { log, ticks } = parts;
  log(
    `the file of the computer's power events goes up to line ${parts.powerEventsTakenInAtTheStart} from before this capture process started: a meeting it begins is not asked about those`,
  );
  // Listeners are called in the order in which they are added: the core's comes between these two.
  ticks.onTick(() => beforeTheCoresTick(host));
  const host: Host = createHost(parts, createBroadcastCore(partsOfTheCore(parts, () => host)));
  ticks.onTick(() => tick(host));

  /** What acts on a broadcast acts only in states that have one. */
  const underWay = () => host.broadcast as BroadcastUnderWay;

  const on =
    <Given extends unknown[]>(
      operation: Operation,
      act: (host: Host, broadcast: BroadcastUnderWay, ...given: Given) => CaptureAnswer,
    ) =>
    (...given: Given) =>
      turnedAway(host, operation, given[0]) ?? act(host, underWay(), ...given);

  const onInTime =
    <Given extends unknown[]>(
      operation: Operation,
      act: (host: Host, broadcast: BroadcastUnderWay, ...given: Given) => Promise<CaptureAnswer>,
    ) =>
    async (...given: Given) =>
      turnedAway(host, operation, given[0]) ?? act(host, underWay(), ...given);

  /** Power events told while a start chose what to read are for whatever it has made. */
  const start =
    <Given extends unknown[]>(
      operation: 'prepare' | 'recordOnly' | 'resume',
      begin: (host: Host, ...given: Given) => Promise<CaptureAnswer>,
    ) =>
    async (...given: Given) => {
      const heldBack = heldBackByTheNetworkTest(host, operation);
      if (heldBack !== null) return heldBack;
      try {
        return turnedAway(host, operation) ?? (await begin(host, ...given));
      } finally {
        powerToldWhileStarting(host);
      }
    };

  return {
    prepare: start('prepare', prepare),
    startAsked: on('startAsked', startAsked),
    goLive: on('goLive', goLive),
    stop: (leavingOutTheUnconfirmed, askedFrom) => stop(host, leavingOutTheUnconfirmed, askedFrom),
    status: () => (host.broadcast === null ? NOT_CAPTURING : statusOf(host, host.broadcast)),
    resume: start('resume', resume),
    connect: onInTime('connect', connect),
    carryOnAfterTheQuestion: onInTime('carryOnAfterTheQuestion', carryOnAfterTheQuestion),
    giveUp: on('giveUp', giveUp),
    letTheRecordingGo: on('letTheRecordingGo', letTheRecordingGo),
    chooseInput: on('chooseInput', chooseInput),
    power: (event, atClock, number) => power(host, event, atClock, number),
    stopEverything: (why) => stopEverything(host, why),
    testTheNetwork: async (what) =>
      turnedAway(host, 'testTheNetwork') ?? testTheNetwork(host, what),
    recordOnly: start('recordOnly', recordOnly),
    pause: on('pause', pause),
    endThePause: on('endThePause', endThePause),
    holdMute: on('holdMute', holdMute),
    letGoOfMute: on('letGoOfMute', letGoOfMute),
    adjournmentSoundOn: on('adjournmentSoundOn', adjournmentSoundOn),
    adjournmentSoundOff: on('adjournmentSoundOff', adjournmentSoundOff),
    sendATest: onInTime('sendATest', sendATest),
    endTheTest: () => endTheTest(host),
  };
}

/** The answer of an operation that does not act now, or null for one that does. */
function turnedAway(host: Host, operation: Operation, given?: unknown): CaptureAnswer | null {
  const row = OPERATIONS[operation];
  const { broadcast, choosingTheSource } = host;
  const cellOf = (state: string) => row[COLUMNS.indexOf(state)];
  let taken = cellOf(broadcast?.phase ?? (choosingTheSource ? 'choosing' : 'idle'));
  // The room recorded alone is never a live meeting, and its ending doesn't make it one.
  if (broadcast?.endingBecause && !(broadcast.phase === 'recordingOnly' && taken === 'no')) {
    taken = cellOf('ending');
  }
  if (taken === 'acts') return null;

  host.parts.log(
    LOGGED_WHEN_IT_DOES_NOT_ACT[operation]
      .replace('<state>', stateInWords(host))
      .replace('<why>', () => whyItIsNotLetGo(host))
      .replace('<given>', () => JSON.stringify(given)),
  );
  return taken === 'no' ? { ok: false, message: row[COLUMNS.length] ?? '' } : TAKEN;
}

/** Two publishes must never meet at Wowza. A meeting lost is carried on whatever is running. */
function heldBackByTheNetworkTest(host: Host, operation: Operation): CaptureAnswer | null {
  if (!host.networkTestRunning || operation === 'resume') return null;
  const asked = operation === 'prepare' ? 'prepare a broadcast' : 'record the room only';
  const why = `asked to ${asked} while the network is being tested: refused`;
  return refuse(host.parts.log, why, MESSAGE_NETWORK_BEING_TESTED);
}

/** What the core says reaches the broadcast under way at that moment, and no other. */
function partsOfTheCore(parts: CaptureHostParts, hostOf: () => Host): BroadcastCoreParts {
  return {
    runFolder: parts.runFolder,
    ticks: parts.ticks,
    programsFor: (source) =>
      parts.programsFor(source, (line) => hostOf().repeatedFailures.line(line)),
    makePublisher: (address, credential, listener, options) =>
      parts.makePublisher(address, credential, watchingTheAttempt(hostOf(), listener), options),
    log(line) {
      const host = hostOf();
      if (host.coreLinesAreARestarts) host.repeatedFailures.line(line);
      else parts.log(line);
    },
    tell: (status) => coreSays(hostOf(), status),
    tellLevel: (level) => tellTheLevel(hostOf(), level),
    monotonicMilliseconds: () => parts.monotonicMilliseconds(),
    memoryInUseBytes: () => parts.memoryInUseBytes(),
    recordingFolderAtGoLive: () => folderForTheRecording(hostOf()),
    partBegun: (fileName) => partBegun(hostOf(), fileName),
    partSentToWowza: (fileName) => partSentToWowza(hostOf(), fileName),
    readerFailed: (failure) => readerFailed(hostOf(), failure),
    retryWaitIsOver: () => retryWaitIsOver(hostOf()),
    adjournmentSamples: parts.adjournmentSamples,
    ...(parts.recordingFileSystem && { recordingFileSystem: parts.recordingFileSystem }),
  };
}
