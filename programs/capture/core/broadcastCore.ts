/**
 * The broadcast core: carries one broadcast at a time from prepare to its end.
 *
 *     idle -> prepared -> live -> stopping -> idle
 *                 \_________________/
 *
 * Prepared, the connection to Wowza is up and silence goes to it. Going live opens the gate, and
 * the room is recorded and sent. A prepared broadcast that Wowza refuses ends by itself.
 */
import { mkdirSync, readdirSync } from 'node:fs';
import type { PublishCredential } from '../../../protocol/captureProtocol.ts';
import { messageOf } from '../../shared/errors.ts';
import { describeSource } from '../sound/soundSource.ts';
import type { SecondTicks } from '../sound/ticks.ts';
import {
  NOT_BROADCASTING,
  type BroadcastCore,
  type BroadcastCoreParts,
  type BroadcastCoreSettings,
  type BroadcastCoreStatus,
  type CorePhase,
} from './broadcastCoreParts.ts';
import { createOneBroadcast, type OneBroadcast } from './oneBroadcast.ts';
import { describeAddress } from '../sending/publishTo.ts';
import { figuresInLines, settingsInWords } from './figures.ts';
import { whatIsWrongWith } from '../sending/publishAddressRules.ts';
import {
  nextBroadcastNumber,
  numberedRecordingFolder,
  numberedSamplesFile,
} from './standAloneFiles.ts';
import type { LinkState } from '../sending/wowzaLink.ts';

const TICKS_BETWEEN_CLOCK_LINES = 60;
const TICKS_BETWEEN_MEMORY_LINES = 600;
const BYTES_IN_A_MEGABYTE = 1024 * 1024;

export function createBroadcastCore(parts: BroadcastCoreParts): BroadcastCore {
  const { runFolder, log } = parts;
  let phase: CorePhase = 'idle';
  let broadcast: OneBroadcast | null = null;
  /** Settles once the stop, or the ending after a refusal, is done; null while there is neither. */
  let ending: Promise<void> | null = null;
  /** The listeners of this broadcast's parts, dropped with it, as they hold its credential. */
  let tickListeners: (() => void)[] = [];
  const broadcastTicks: SecondTicks = {
    onTick: (listener) => void tickListeners.push(listener),
    stop: () => {},
  };

  parts.ticks.onTick(() => {
    // The parts come first, so that what is read of them below includes this tick.
    for (const listener of tickListeners) listener();
    if (broadcast === null) return;
    if (phase !== 'stopping') countATick(broadcast);
    tell();
  });

  function countATick(current: OneBroadcast): void {
    current.secondsUnderWay += 1;
    if (phase === 'live') {
      current.secondsLive += 1;
      current.recorderBegunAtGoLive?.begin();
    }
    if (current.secondsUnderWay % TICKS_BETWEEN_CLOCK_LINES === 0) log(current.clockLine());
    if (current.secondsUnderWay % TICKS_BETWEEN_MEMORY_LINES === 0) {
      const megabytes = parts.memoryInUseBytes() / BYTES_IN_A_MEGABYTE;
      log(`memory in use by the capture process: ${megabytes.toFixed(1)} MB`);
    }
    if (phase === 'prepared') current.test.countATick();
    current.sendingTroubles.judge(current.link.state(), current.link.counts());
  }

  function status(): BroadcastCoreStatus {
    if (broadcast === null) return NOT_BROADCASTING;
    const { link, test, recorder, soundPath } = broadcast;
    const told = test.told();
    // As a test begins or ends, the old connection may still be open, but it is about to close.
    const waitsForAnother = test.holdsTheLink() && told?.stage !== 'sending';
    const linkNow = broadcast.linkIsBeingClosed ? 'closed' : link.state();
    return {
      phase,
      link: waitsForAnother ? 'connecting' : linkNow,
      linkWhy: broadcast.linkWhy,
      wowzaHasAccepted: link.hasBeenAccepted(),
      secondsUnderWay: broadcast.secondsUnderWay,
      secondsLive: broadcast.secondsLive,
      troubles: [...broadcast.troubles],
      sound: soundPath.counts(),
      recording: recorder.counts(),
      sending: link.counts(),
      recordingFolder: broadcast.recordingFolder(),
      ended: null,
      wowzaAnsweredTheStop: false,
      test: told,
    };
  }

  function tell(): void {
    parts.tell(status());
  }

  /** Gives the broadcast if it is in one of the phases; else logs what was not done. */
  function broadcastWhile(phases: readonly CorePhase[], what: string): OneBroadcast | null {
    if (broadcast !== null && phases.includes(phase)) return broadcast;
    log(`asked to ${what} while ${phase}: not done`);
    return null;
  }

  function isStill(current: OneBroadcast, wanted: CorePhase): boolean {
    return broadcast === current && phase === wanted;
  }

  function prepare(settings: BroadcastCoreSettings): void {
    if (phase !== 'idle') {
      log(`asked to prepare a broadcast while one is ${phase}: not done`);
      return;
    }
    const { source, address } = settings;
    const fault = address && whatIsWrongWith(address);
    if (fault !== null) {
      log(`the broadcast cannot be prepared: ${fault}`);
      return;
    }
    let needs: ReturnType<typeof whatItNeeds>;
    try {
      needs = whatItNeeds(settings);
    } catch (error) {
      log(`the broadcast cannot be prepared: ${messageOf(error)}`);
      return;
    }
    const made = createOneBroadcast({
      core: parts,
      settings,
      ...needs,
      ticks: broadcastTicks,
      linkChanged,
      isStillPrepared: () => isStill(made, 'prepared'),
      tell,
    });
    broadcast = made;
    phase = 'prepared';
    log(
      address === null
        ? `prepared to carry a meeting on: ${describeSource(source)}, into ${folderInWords(made)}; nothing is sent until it is told where to`
        : `prepared: ${describeSource(source)} to ${describeAddress(address)}, ${credentialInWords(settings.credential)}; the gate is closed, so silence is sent`,
    );
    log(settingsInWords(settings));
    made.soundPath.start();
    if (address !== null) made.link.open();
    tell();
  }

  /** Throws when the broadcast cannot be had: no ffmpeg, or no folder to write in. */
  function whatItNeeds(settings: BroadcastCoreSettings) {
    const programs = parts.programsFor(settings.source);
    mkdirSync(runFolder, { recursive: true });
    const broadcastNumber = nextBroadcastNumber(readdirSync(runFolder));
    let recordingFolder = settings.recordingFolder ?? parts.recordingFolderAtGoLive;
    if (recordingFolder === undefined) {
      recordingFolder = numberedRecordingFolder(runFolder, broadcastNumber);
      mkdirSync(recordingFolder);
    }
    const samplesFile =
      settings.keepSamplesSeconds > 0 ? numberedSamplesFile(runFolder, broadcastNumber) : null;
    return { programs, recordingFolder, samplesFile };
  }

  function linkChanged(state: LinkState, why: string): void {
    if (broadcast === null) return;
    log(`the connection to Wowza is now ${state}: ${why}`);
    // After a refusal its reason is the one to tell, and not that of the closing which follows.
    if (broadcast.isRefused) return;
    broadcast.linkWhy = why;
    const isTheTests = broadcast.test.takeTheLinksChange(state);
    if (!isTheTests && state === 'refused' && phase === 'prepared') {
      broadcast.isRefused = true;
      void end(endRefused, broadcast);
      return;
    }
    tell();
  }

  function goLive(): void {
    if (broadcast === null || phase !== 'prepared') {
      log(`asked to start the meeting while ${phase}: not done`);
    } else if (broadcast.test.holdsTheLink()) {
      log('asked to start the meeting while a test is being sent: not done');
    } else if (!broadcast.link.hasBeenAccepted()) {
      log('asked to start the meeting before Wowza has accepted the broadcast: not done');
    } else {
      // The recorder begins before the gate opens, so that it gets the room's first frame.
      broadcast.recorderBegunAtGoLive?.begin();
      beLive(broadcast);
      broadcast.test.forget();
      broadcast.soundPath.openGate();
      log(
        `live: the gate is open, the room is sent and recorded; the connection to Wowza is ${broadcast.link.state()}`,
      );
      tell();
    }
  }

  function beLive(current: OneBroadcast): void {
    phase = 'live';
    current.recordsTheRoom = true;
  }

  function stop(): Promise<void> {
    if (ending !== null) return ending;
    if (broadcast === null) {
      log(`asked to stop while ${phase}: nothing to stop`);
      return Promise.resolve();
    }
    return end(stopInOrder, broadcast);
  }

  /** `ending` is set before the ending begins: whoever is told of it may ask to stop again. */
  function end(inOrder: (current: OneBroadcast) => Promise<void>, current: OneBroadcast) {
    const { promise, resolve } = Promise.withResolvers<void>();
    ending = promise;
    phase = 'stopping';
    resolve(inOrder(current));
    return promise;
  }

  /** This order lets the encoder's last frames reach both the part file and Wowza. */
  async function stopInOrder(current: OneBroadcast): Promise<void> {
    // The clock is compared before the stop, as its seconds bring no more sound.
    const clockLine = current.clockLine();
    current.link.makeNoMoreTries();
    log(
      'stopping: the reader is ended, the encoder gives its last frames, and the connection takes what it holds',
    );
    tell();
    await current.soundPath.stop();
    await current.recorder.stop();
    const ended = await current.link.close();
    log(`at the stop, ${clockLine}`);
    const figures = figuresInLines({
      secondsUnderWay: current.secondsUnderWay,
      secondsLive: current.secondsLive,
      sound: current.soundPath.counts(),
      recording: current.recorder.counts(),
      sending: current.link.counts(),
      testFrames: current.test.frames(),
      ending: ended
        ? current.link.describe(ended)
        : 'no try was under way at the stop, or it never said it had ended',
    });
    for (const line of figures) log(line);
    endTheBroadcast({
      wowzaAnsweredTheStop: ended?.how === 'stopped' && ended.wowzaAnsweredTheStop,
    });
  }

  async function endRefused(current: OneBroadcast): Promise<void> {
    await current.soundPath.stop();
    await current.recorder.stop();
    await current.link.close();
    log('the broadcast ended before the meeting started: Wowza refused it');
    endTheBroadcast({ ended: 'refused' });
  }

  function endTheBroadcast(
    outcome: Partial<Pick<BroadcastCoreStatus, 'ended' | 'wowzaAnsweredTheStop'>>,
  ): void {
    const last: BroadcastCoreStatus = { ...status(), ...outcome, phase: 'idle' };
    phase = 'idle';
    broadcast = null;
    ending = null;
    tickListeners = [];
    parts.tell(last);
  }

  function recordTheRoom(): boolean {
    const current = broadcastWhile(['prepared', 'live'], 'record the room');
    if (current === null) return false;
    if (phase === 'live') {
      log('recording the room again');
      current.recordsTheRoom = true;
    } else if (current.recorderBegunAtGoLive !== null || current.sendTo.address !== null) {
      log(
        'asked to record the room of a broadcast that is not a meeting carried on: not done, as only going live does that',
      );
      return false;
    } else {
      beLive(current);
      log(
        `recording the room into ${folderInWords(current)}; nothing is sent until it is told where to`,
      );
    }
    current.soundPath.openGate();
    tell();
    return true;
  }

  return {
    prepare,
    goLive,
    stop,
    status,
    recordTheRoom,
    connectAgain: (why) =>
      broadcastWhile(['prepared', 'live'], 'connect again')?.link.connectAgain(why),
    endThePart: () => broadcastWhile(['live'], "end the recording's part")?.recorder.endThePart(),

    readFrom(source, asASwitch = false) {
      const current = broadcastWhile(['prepared', 'live'], `read ${describeSource(source)}`);
      if (current === null) return;
      log(`reading ${describeSource(source)} from now`);
      current.soundPath.readFrom(source, asASwitch);
    },

    stopRecordingTheRoom() {
      const current = broadcastWhile(['live'], 'stop recording the room');
      if (current === null) return;
      log('no longer recording the room: the gate is closed');
      current.recordsTheRoom = false;
      current.soundPath.closeGate();
      tell();
    },

    replaceTheRoom: (replacement) =>
      broadcastWhile(['prepared', 'live'], 'replace the room')?.soundPath.replaceTheRoom(
        replacement,
      ),

    async stopSending() {
      const current = broadcastWhile(['prepared', 'live'], 'stop sending');
      if (current === null) return;
      log('sending nothing more: the try under way is ended, and no other is made');
      await closeTheLink(current);
    },

    async connectTo(address, credential) {
      const current = broadcastWhile(['live'], 'connect');
      if (current === null) return false;
      const fault = whatIsWrongWith(address);
      if (fault !== null) {
        log(`the broadcast cannot be connected: ${fault}`);
        return false;
      }
      // The old connection is closed first, so that Wowza never sees two publishers of the stream.
      await closeTheLink(current);
      if (!isStill(current, 'live')) {
        log('the broadcast ended while the connection before was being closed: not connected');
        return false;
      }
      current.sendTo.address = address;
      current.sendTo.credential = credential;
      log(
        `connecting to ${describeAddress(address)}, ${credentialInWords(credential)}; every refusal is tried again`,
      );
      current.link.open('triedAgain');
      tell();
      return true;
    },

    async sendATest(address, seconds) {
      const current = broadcastWhile(['prepared'], 'send a test');
      if (current === null) return false;
      const meeting = current.sendTo.address;
      if (current.recorderBegunAtGoLive === null || meeting === null) {
        log('asked to send a test from a broadcast whose recording is already begun: not done');
        return false;
      }
      return current.test.send(address, meeting, seconds);
    },

    endTheTest() {
      if (broadcast !== null && phase === 'prepared') broadcast.test.endByTheScreens();
      else log('asked to end a test with none being sent: nothing to end');
    },

    sendsToATest: () => broadcast?.test.holdsTheLink() ?? false,
  };
}

/** A connection can take seconds to end. The status calls it closed from the start. */
async function closeTheLink(current: OneBroadcast): Promise<void> {
  current.linkIsBeingClosed = true;
  await current.link.close();
  current.linkIsBeingClosed = false;
}

function folderInWords(current: OneBroadcast): string {
  return current.recordingFolder() ?? 'no folder';
}

function credentialInWords(credential: PublishCredential | null): string {
  return credential === null ? 'with no credential' : 'with a credential';
}
