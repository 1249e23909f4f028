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
  /** The stop, or a refusal's ending, while it is under way. */
  let ending: Promise<void> | null = null;
  /** Of the broadcast's parts alone, so that none outlives it: they hold its credential. */
  let tickListeners: (() => void)[] = [];
  const broadcastTicks: SecondTicks = {
    onTick: (listener) => void tickListeners.push(listener),
    stop: () => {},
  };

  parts.ticks.onTick(() => {
    // First, so that what is read below has had this tick.
    for (const listener of tickListeners) listener();
    if (broadcast === null) return;
    if (phase !== 'stopping') countATick(broadcast);
    tell();
  });

  function countATick(held: OneBroadcast): void {
    held.secondsUnderWay += 1;
    if (phase === 'live') {
      held.secondsLive += 1;
      held.recorderBegunAtGoLive?.begin();
    }
    if (held.secondsUnderWay % TICKS_BETWEEN_CLOCK_LINES === 0) log(held.clockLine());
    if (held.secondsUnderWay % TICKS_BETWEEN_MEMORY_LINES === 0) {
      const megabytes = parts.memoryInUseBytes() / BYTES_IN_A_MEGABYTE;
      log(`memory in use by the capture process: ${megabytes.toFixed(1)} MB`);
    }
    if (phase === 'prepared') held.test.countATick();
    held.sendingTroubles.judge(held.link.state(), held.link.counts());
  }

  function status(): BroadcastCoreStatus {
    if (broadcast === null) return NOT_BROADCASTING;
    const { link, test, recorder, soundPath } = broadcast;
    const told = test.told();
    // The connection that may still be open then is on its way out: the meeting's as a test begins,
    // the test's once it is over.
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

  /** The broadcast when it is in one of the phases; else says what was not done. */
  function heldWhile(phases: readonly CorePhase[], what: string): OneBroadcast | null {
    if (broadcast !== null && phases.includes(phase)) return broadcast;
    log(`asked to ${what} while ${phase}: not done`);
    return null;
  }

  function isStill(held: OneBroadcast, wanted: CorePhase): boolean {
    return broadcast === held && phase === wanted;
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
    // The refusal's own reason is the one to tell.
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
      // Before the gate opens, so that the recorder is there for the first room frame.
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

  function beLive(held: OneBroadcast): void {
    phase = 'live';
    held.hasBeenLive = true;
  }

  function stop(): Promise<void> {
    if (ending !== null) return ending;
    if (broadcast === null) {
      log(`asked to stop while ${phase}: nothing to stop`);
      return Promise.resolve();
    }
    return end(stopInOrder, broadcast);
  }

  /** Held as under way before it begins, as whoever is told of it may ask to stop again. */
  function end(inOrder: (held: OneBroadcast) => Promise<void>, held: OneBroadcast) {
    const { promise, resolve } = Promise.withResolvers<void>();
    ending = promise;
    phase = 'stopping';
    resolve(inOrder(held));
    return promise;
  }

  /** In this order the encoder's last frames reach both the part file and Wowza. */
  async function stopInOrder(held: OneBroadcast): Promise<void> {
    // Now, so that the time which the stop takes is not set against the sound.
    const clockLine = held.clockLine();
    held.link.makeNoMoreTries();
    log(
      'stopping: the reader is ended, the encoder gives its last frames, and the connection takes what it holds',
    );
    tell();
    await held.soundPath.stop();
    await held.recorder.stop();
    const ended = await held.link.close();
    log(`at the stop, ${clockLine}`);
    const figures = figuresInLines({
      secondsUnderWay: held.secondsUnderWay,
      secondsLive: held.secondsLive,
      sound: held.soundPath.counts(),
      recording: held.recorder.counts(),
      sending: held.link.counts(),
      trialFrames: held.test.frames(),
      ending: ended
        ? held.link.describe(ended)
        : 'no try was under way at the stop, or it never said it had ended',
    });
    for (const line of figures) log(line);
    endTheBroadcast({
      wowzaAnsweredTheStop: ended?.how === 'stopped' && ended.wowzaAnsweredTheStop,
    });
  }

  async function endRefused(held: OneBroadcast): Promise<void> {
    await held.soundPath.stop();
    await held.recorder.stop();
    await held.link.close();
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
    const held = heldWhile(['prepared', 'live'], 'record the room');
    if (held === null) return false;
    if (phase === 'live') {
      log('recording the room again');
    } else if (held.recorderBegunAtGoLive !== null || held.sendTo.address !== null) {
      log(
        'asked to record the room of a broadcast that is not a meeting carried on: not done, as only going live does that',
      );
      return false;
    } else {
      beLive(held);
      log(
        `recording the room into ${folderInWords(held)}; nothing is sent until it is told where to`,
      );
    }
    held.soundPath.openGate();
    tell();
    return true;
  }

  return {
    prepare,
    goLive,
    stop,
    status,
    recordTheRoom,
    connectAgain: (why) => heldWhile(['prepared', 'live'], 'connect again')?.link.connectAgain(why),
    endThePart: () => heldWhile(['live'], "end the recording's part")?.recorder.endThePart(),

    readFrom(source, asASwitch = false) {
      const held = heldWhile(['prepared', 'live'], `read ${describeSource(source)}`);
      if (held === null) return;
      log(`reading ${describeSource(source)} from now`);
      held.soundPath.readFrom(source, asASwitch);
    },

    stopRecordingTheRoom() {
      const held = heldWhile(['live'], 'stop recording the room');
      if (held === null) return;
      log('no longer recording the room: the gate is closed');
      held.soundPath.closeGate();
      tell();
    },

    replaceTheRoom: (replacement) =>
      heldWhile(['prepared', 'live'], 'replace the room')?.soundPath.replaceTheRoom(replacement),

    async stopSending() {
      const held = heldWhile(['prepared', 'live'], 'stop sending');
      if (held === null) return;
      log('sending nothing more: the try under way is ended, and no other is made');
      await closeTheLink(held);
    },

    async connectTo(address, credential) {
      const held = heldWhile(['live'], 'connect');
      if (held === null) return false;
      const fault = whatIsWrongWith(address);
      if (fault !== null) {
        log(`the broadcast cannot be connected: ${fault}`);
        return false;
      }
      // First, so that Wowza never sees two publishers of the stream.
      await closeTheLink(held);
      if (!isStill(held, 'live')) {
        log('the broadcast ended while the connection before was being closed: not connected');
        return false;
      }
      held.sendTo.address = address;
      held.sendTo.credential = credential;
      log(
        `connecting to ${describeAddress(address)}, ${credentialInWords(credential)}; every refusal is tried again`,
      );
      held.link.open('triedAgain');
      tell();
      return true;
    },

    async sendATest(address, seconds) {
      const held = heldWhile(['prepared'], 'send a test');
      if (held === null) return false;
      const meeting = held.sendTo.address;
      if (held.recorderBegunAtGoLive === null || meeting === null) {
        log('asked to send a test from a broadcast whose recording is already begun: not done');
        return false;
      }
      return held.test.send(address, meeting, seconds);
    },

    endTheTest() {
      if (broadcast !== null && phase === 'prepared') broadcast.test.endByTheScreens();
      else log('asked to end a test with none being sent: nothing to end');
    },

    sendsToATest: () => broadcast?.test.holdsTheLink() ?? false,
  };
}

/** Its connection can take seconds to end, and counts as closed from the start. */
async function closeTheLink(held: OneBroadcast): Promise<void> {
  held.linkIsBeingClosed = true;
  await held.link.close();
  held.linkIsBeingClosed = false;
}

function folderInWords(held: OneBroadcast): string {
  return held.recordingFolder() ?? 'no folder';
}

function credentialInWords(credential: PublishCredential | null): string {
  return credential === null ? 'with no credential' : 'with a credential';
}
