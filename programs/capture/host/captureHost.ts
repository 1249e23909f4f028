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
 * All that is known of the broadcast is one record, `HostBroadcast`; every module here is rules
 * over that record and keeps nothing of its own. Calls, ticks, and the answers of the core, vorbels
 * and the disk each run in a turn of their own, and no call waits for another. So code that has
 * waited checks afterwards that the same broadcast is still under way, in the phase it expects.
 */
import { NOT_CAPTURING, type CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import type { BroadcastCoreParts } from '../core/broadcastCoreParts.ts';
import { createBroadcastCore } from '../core/broadcastCore.ts';
import type { HostBroadcast } from './broadcast/hostBroadcast.ts';
import type { CaptureHost, CaptureHostParts } from './captureHostParts.ts';
import { checkTheNetwork, endTheTest, sendATest } from './course/checksBeforeAMeeting.ts';
import { stop, stopEverything } from './course/ending.ts';
import { prepare, recordOnly, start } from './course/starting.ts';
import { folderForTheRecording, goLive, startAsked } from './course/takingLive.ts';
import { createHost, type Host } from './host.ts';
import {
  carryOnAfterTheQuestion,
  connect,
  giveUp,
  letTheRecordingGo,
  resume,
  stillGoingOn,
} from './losses/lostMeetings.ts';
import { power } from './losses/sleeps.ts';
import { coreSays, watchingTheAttempt } from './onAir/link.ts';
import { turnedAway, type OperationName } from './operations.ts';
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
import { tellTheLevel } from './sound/soundAndWarnings.ts';
import { statusOf } from './status.ts';
import { beforeTheCoresTick, tick } from './tick.ts';

export function createCaptureHost(parts: CaptureHostParts): CaptureHost {
  const { log, ticks } = parts;
  log(
    `the file of the computer's power events goes up to line ${parts.powerEventsTakenInAtTheStart} from before this capture process started: a meeting it begins is not asked about those`,
  );
  // Listeners are called in the order in which they are added: the core's comes between these two.
  ticks.onTick(() => beforeTheCoresTick(host));
  const host: Host = createHost(parts, createBroadcastCore(partsOfTheCore(parts, () => host)));
  ticks.onTick(() => tick(host));

  /**
   * Runs a call where `operations.ts` lets it act, which is only where it has the broadcast it
   * needs.
   */
  function take<Given extends unknown[], Answer>(
    operation: OperationName,
    act: (host: Host, broadcast: HostBroadcast, ...given: Given) => Answer,
    ...given: Given
  ): Answer | CaptureAnswer {
    return (
      turnedAway(host, operation, given[0]) ?? act(host, host.broadcast as HostBroadcast, ...given)
    );
  }

  return {
    prepare: (asked) => take('prepare', () => start(host, () => prepare(host, asked))),
    startAsked: () => take('startAsked', startAsked),
    goLive: () => take('goLive', goLive),
    stop: (leavingOutTheUnconfirmed, askedFrom) => stop(host, leavingOutTheUnconfirmed, askedFrom),
    status: () => (host.broadcast === null ? NOT_CAPTURING : statusOf(host, host.broadcast)),
    resume: (recording, vorbelsAddress) =>
      take('resume', () => start(host, () => resume(host, recording, vorbelsAddress))),
    connect: (to) => take('connect', connect, to),
    carryOnAfterTheQuestion: (to) => take('carryOnAfterTheQuestion', carryOnAfterTheQuestion, to),
    stillGoingOn: (isEnding) => take('stillGoingOn', stillGoingOn, isEnding),
    giveUp: () => take('giveUp', giveUp),
    letTheRecordingGo: () => take('letTheRecordingGo', letTheRecordingGo),
    chooseInput: (input) => take('chooseInput', chooseInput, input),
    power: (event, atClock, number) => power(host, event, atClock, number),
    stopEverything: (why) => stopEverything(host, why),
    checkTheNetwork: (what) => take('checkTheNetwork', () => checkTheNetwork(host, what)),
    recordOnly: (council) => take('recordOnly', () => start(host, () => recordOnly(host, council))),
    pause: () => take('pause', pause),
    endThePause: (startedAgain) => take('endThePause', endThePause, startedAgain),
    holdMute: () => take('holdMute', holdMute),
    letGoOfMute: () => take('letGoOfMute', letGoOfMute),
    adjournmentSoundOn: () => take('adjournmentSoundOn', adjournmentSoundOn),
    adjournmentSoundOff: () => take('adjournmentSoundOff', adjournmentSoundOff),
    sendATest: (seconds) => take('sendATest', sendATest, seconds),
    endTheTest: () => endTheTest(host),
  };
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
    after: (milliseconds, run) => parts.after(milliseconds, run),
    recordingFolderAtGoLive: () => folderForTheRecording(hostOf()),
    partBegun: (fileName) => partBegun(hostOf(), fileName),
    partSentToWowza: (fileName) => partSentToWowza(hostOf(), fileName),
    readerFailed: (failure) => readerFailed(hostOf(), failure),
    retryWaitIsOver: () => retryWaitIsOver(hostOf()),
    adjournmentSamples: parts.adjournmentSamples,
    ...(parts.recordingFileSystem && { recordingFileSystem: parts.recordingFileSystem }),
  };
}
