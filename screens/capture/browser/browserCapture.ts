/**
 * A web browser that broadcasts a meeting by itself: it records the room's sound and sends it to
 * the relay. The pages use it like any other capture, and it refuses what only a computer or a
 * tablet can do.
 *
 * There is at most one broadcast at a time. It ends when it is stopped or when the relay refuses
 * it. It outlives a reload of the page, as the next page takes it up from what this one has stored
 * for the tab.
 */
import type { StopListening } from '../../../protocol/bridge.ts';
import { NOT_CAPTURING, NO_INPUT } from '../../../protocol/captureProtocol.ts';
import type { QuietTexts } from '../../device/storage/quietTexts.ts';
import { type Timers, every, settledWithin } from '../../../tools/timers.ts';
import type { DeviceCapture, DeviceCaptureLevel, DeviceCaptureStatus } from '../deviceCapture.ts';
import { A_STOPS_LAST_CHUNKS, type RelayLink, type RelayListener } from '../relay/relayLink.ts';
import type { RelayHello } from '../relay/relayMessages.ts';
import type { RoomSound } from '../roomSound/roomSound.ts';
import {
  type RelayedBroadcast,
  type Clocks,
  newRelayedBroadcast,
  notSentSeconds,
  noteTheTick,
  tellOf,
} from './relayedBroadcast.ts';
import {
  BROWSER_CAPTURE_MESSAGES as MESSAGES,
  relayRefusalInWords,
  soundFailureInWords,
} from './browserWords.ts';
import {
  type KeptBroadcast,
  forgetKeptBroadcast,
  keepBroadcast,
  readKeptBroadcast,
} from './keptBroadcast.ts';
import { type MicrophoneKeeper, createMicrophoneKeeper } from './microphoneKeeper.ts';

export type BrowserCaptureParts = Clocks & {
  timers: Timers;
  createRoomSound(): RoomSound;
  createLink(hello: RelayHello, listener: RelayListener): RelayLink;
  newBroadcastId(): string;
  /**
   * Stores that last: `preferences` for all of the browser's tabs, and `tab` for this one alone.
   */
  preferences: QuietTexts;
  tab: QuietTexts;
  /** Has the browser ask before the page is left, until the function that this gives is called. */
  askBeforeThePageIsLeft(): StopListening;
  /** Null when another tab already has the name. */
  claimForThisTab(name: string): Promise<StopListening | null>;
};

const TICK_MILLISECONDS = 1000;
/**
 * How long a new page waits for a microphone before it takes the meeting up without one. The
 * browser may be asking the person for it, or its sound service may not answer.
 */
const MICROPHONE_WAITED_FOR_MILLISECONDS = 3000;
const LEVEL_EVERY_MILLISECONDS = 200;
/**
 * How long Mute lasts after the last call. It is called again and again while the button is held.
 */
const MUTE_LET_GO_AFTER_MILLISECONDS = 1500;
const FIRST_RECORDER = 1;
/**
 * How long the device or its page may be away before the room is heard again without a press. After
 * a longer absence, the meeting may be over and the microphone in somebody's home, so the officer
 * must first resume.
 */
const HEARD_AGAIN_WITHIN_MILLISECONDS = 600_000;

type Ended = 'stopped' | 'refused' | 'noLongerLive';

export function createBrowserCapture(parts: BrowserCaptureParts): DeviceCapture {
  const { timers, tab } = parts;
  const statusListeners = new Set<(status: DeviceCaptureStatus) => void>();
  const levelListeners = new Set<(level: DeviceCaptureLevel) => void>();
  const wakingListeners = new Set<() => void>();
  /** The numbers by which the pages know the microphones, by the browser's ids. */
  const numbers = new Map<string, number>();
  let underWay: RelayedBroadcast | null = null;
  let isStarting = false;
  let token: string | null = null;
  let lastTold: DeviceCaptureStatus = NOT_CAPTURING;
  let isStopKept: boolean | null = null;
  let hasCopyStopped = false;
  let lostSeconds = 0;
  let stopFollowing: StopListening[] = [];
  let letThePageGo: StopListening | null = null;
  let cancelLettingGoOfMute: StopListening | null = null;

  function numberOf(deviceId: string): number {
    const number = numbers.get(deviceId) ?? numbers.size + 1;
    numbers.set(deviceId, number);
    return number;
  }

  function tell(status: DeviceCaptureStatus): void {
    lastTold = status;
    for (const listener of statusListeners) listener(status);
  }

  function changed(): void {
    if (underWay) tell(tellOf(underWay, parts, numberOf));
  }

  async function start(kept: KeptBroadcast, as: string): Promise<RelayedBroadcast> {
    isStarting = true;
    isStopKept = null;
    hasCopyStopped = false;
    lostSeconds = 0;
    const letGo = await parts.claimForThisTab(`ondraval-broadcast-${kept.broadcast}`);
    if (letGo === null) {
      isStarting = false;
      throw new Error(MESSAGES.alreadyBroadcasting);
    }
    const sound = parts.createRoomSound();
    const microphone = createMicrophoneKeeper({
      sound,
      preferences: parts.preferences,
      changed: () => {
        if (underWay?.sound === sound) changed();
      },
    });
    try {
      await openTheMicrophone(microphone, kept);
      const link = await inWords(openTheLink(kept, as, sound), relayRefusalInWords);
      underWay = newRelayedBroadcast({ kept, sound, microphone, link }, parts);
      follow(underWay);
      stopFollowing.push(letGo);
      return underWay;
    } catch (failure) {
      letGo();
      await sound.finish();
      throw failure;
    } finally {
      isStarting = false;
    }
  }

  async function openTheMicrophone(
    microphone: MicrophoneKeeper,
    { live, isStopped }: KeptBroadcast,
  ): Promise<void> {
    if (isStopped) return;
    if (!live) await inWords(microphone.open(), soundFailureInWords);
    else await settledWithin(timers, MICROPHONE_WAITED_FOR_MILLISECONDS, microphone.openAgain());
  }

  async function openTheLink(
    kept: KeptBroadcast,
    as: string,
    sound: RoomSound,
  ): Promise<RelayLink> {
    const { broadcast, council, meetingId, recorder } = kept;
    const hello = { broadcast, council, meetingId, recorder, token: as };
    const link = parts.createLink(hello, listenerFor(sound));
    await (recorder === FIRST_RECORDER ? link.open() : link.openAgain());
    try {
      sound.startRecording((chunk) => link.send(chunk));
    } catch (failure) {
      link.close();
      throw failure;
    }
    return link;
  }

  function follow({ kept, sound, microphone }: RelayedBroadcast): void {
    keepBroadcast(tab, kept);
    letThePageGo = parts.askBeforeThePageIsLeft();
    microphone.follow();
    stopFollowing = [
      () => letThePageGo?.(),
      () => microphone.end(),
      every(timers, TICK_MILLISECONDS, tick),
      every(timers, LEVEL_EVERY_MILLISECONDS, () => {
        const level = sound.level();
        for (const listener of levelListeners) listener(level);
      }),
    ];
    changed();
  }

  function tick(): void {
    if (!underWay) return;
    const { lastTickAt, liveAt, pausedSince, stopping } = underWay;
    noteTheTick(underWay, parts.now());
    const isToBeHeard = liveAt !== null && pausedSince === null && !stopping;
    const wasAway = parts.now() - lastTickAt > HEARD_AGAIN_WITHIN_MILLISECONDS;
    if (isToBeHeard && wasAway) pauseSince(underWay, lastTickAt);
    if (!underWay.stopping) underWay.microphone.look();
    keepForTheNextPage(underWay);
    changed();
    if (wasAway) for (const listener of wakingListeners) listener();
  }

  /**
   * Stores how much sound has not been sent. It is lost with this page, and the next one has to say
   * so.
   */
  function keepForTheNextPage(broadcast: RelayedBroadcast): void {
    const { liveAt, stopping } = broadcast;
    if (liveAt === null && stopping) return;
    const seenAt = parts.now();
    const now =
      liveAt === null ? { seenAt } : { seenAt, notSentSeconds: notSentSeconds(broadcast) };
    broadcast.kept = { ...broadcast.kept, ...now };
    keepBroadcast(tab, broadcast.kept);
  }

  /**
   * Whether the last page was left long ago, as when the browser opens yesterday's pages again. What
   * counts is when this one was opened: an officer who has since waited for vorbels was there all
   * the time.
   */
  function wasLeftLongAgo({ seenAt }: KeptBroadcast): boolean {
    const openedAt = parts.now() - parts.monotonicNow();
    return seenAt !== undefined && openedAt - seenAt > HEARD_AGAIN_WITHIN_MILLISECONDS;
  }

  /** Passes on what the relay says about the broadcast, once that is under way. */
  function listenerFor(sound: RoomSound): RelayListener {
    const about = (note: (broadcast: RelayedBroadcast) => void) => {
      if (underWay?.sound !== sound) return;
      note(underWay);
      changed();
    };
    return {
      connectedChanged: (isConnected) =>
        about((broadcast) => void (broadcast.isConnected = isConnected)),
      status: (status) =>
        about((broadcast) => {
          broadcast.isNewsOld = false;
          broadcast.relay = { ...status, link: status.link ?? broadcast.relay.link };
          if (!status.copyKept) hasCopyStopped = true;
        }),
      wowzaLink: (link) =>
        about((broadcast) => void (broadcast.relay = { ...broadcast.relay, link })),
      refused(why) {
        const refused = underWay;
        if (refused?.sound !== sound || refused.stopping) return;
        void sound.finish().catch(() => {});
        end(refused, why === 'noLongerLive' ? why : 'refused');
      },
    };
  }

  function end({ kept }: RelayedBroadcast, ended: Ended): void {
    underWay = null;
    cancelLettingGoOfMute?.();
    for (const stop of stopFollowing) stop();
    stopFollowing = [];
    forgetKeptBroadcast(tab);
    tell({ ...NOT_CAPTURING, ...meetingOf(kept), ended });
    tell(NOT_CAPTURING);
  }

  /**
   * Reports the broadcast as ended, so that the officer hears of it: vorbels goes on showing a
   * meeting that is live and silent.
   */
  function tellThatItIsNotTakenUp(kept: KeptBroadcast, { cause }: Error): void {
    const isOver = cause instanceof Error && cause.message === 'noLongerLive';
    tell({ ...NOT_CAPTURING, ...meetingOf(kept), phase: 'live' });
    tell({ ...NOT_CAPTURING, ...meetingOf(kept), ended: isOver ? 'noLongerLive' : 'refused' });
    tell(NOT_CAPTURING);
  }

  async function stop(stopped: RelayedBroadcast): Promise<void> {
    const { sound, link, liveAt } = stopped;
    const wasStoppedBefore = stopped.kept.isStopped === true;
    cancelLettingGoOfMute?.();
    // The microphone is no longer followed, as its end would look as if it had been unplugged.
    stopped.microphone.end();
    // If the page is now loaded again, the next one must not put the meeting back on air, but tell
    // the relay of the stop.
    if (liveAt === null) forgetKeptBroadcast(tab);
    else {
      stopped.kept = { ...stopped.kept, isStopped: true };
      keepBroadcast(tab, stopped.kept);
    }
    await sound.finish();
    keepForTheNextPage(stopped);
    stopped.isSendingAfterTheStop =
      liveAt !== null && (wasStoppedBefore || link.chunksWaiting() > A_STOPS_LAST_CHUNKS);
    changed();
    const kept = await link.finish();
    // If the relay lacks any sound, the officer must not be told that it has everything up to the
    // stop.
    const hasAll = kept !== null && kept >= link.chunksNumbered() && (kept > 0 || wasStoppedBefore);
    lostSeconds = hasAll ? stopped.lostBeforeSeconds : notSentSeconds(stopped);
    isStopKept = hasAll && lostSeconds === 0;
    end(stopped, 'stopped');
  }

  /** Stores the pause and the adjournment sound for the next page. */
  function store(broadcast: RelayedBroadcast): void {
    if (broadcast.stopping) return;
    const { pausedSince: _paused, adjournmentSound: _playing, ...kept } = broadcast.kept;
    const { pausedSince, adjournmentSound } = broadcast;
    broadcast.kept = {
      ...kept,
      ...(pausedSince !== null && { pausedSince }),
      ...(adjournmentSound && { adjournmentSound }),
    };
    keepBroadcast(tab, broadcast.kept);
  }

  function goLive(broadcast: RelayedBroadcast): void {
    // The meeting may have been stopped meanwhile, and must not go on air again.
    if (broadcast.stopping) return;
    const since = broadcast.kept.liveSince ?? parts.now();
    broadcast.liveAt = since;
    broadcast.kept = { ...broadcast.kept, live: true, liveSince: since };
    store(broadcast);
    passOn(broadcast);
    broadcast.link.goLive();
    if (broadcast.pausedSince !== null) broadcast.link.paused(true);
    changed();
  }

  function live(): RelayedBroadcast {
    if (underWay === null || underWay.liveAt === null) throw new Error(MESSAGES.notBroadcasting);
    return underWay;
  }

  function pauseSince(broadcast: RelayedBroadcast, since: number | null): void {
    broadcast.pausedSince = since;
    passOn(broadcast);
    broadcast.link.paused(since !== null);
    store(broadcast);
    changed();
  }

  function mute(broadcast: RelayedBroadcast, isMuted: boolean): void {
    if (broadcast.isMuted === isMuted) return;
    broadcast.isMuted = isMuted;
    passOn(broadcast);
    changed();
  }

  function playTheAdjournmentSound(broadcast: RelayedBroadcast, isPlaying: boolean): void {
    if (broadcast.adjournmentSound === isPlaying) return;
    broadcast.adjournmentSound = isPlaying;
    passOn(broadcast);
    store(broadcast);
    changed();
  }

  return {
    refusalsAreForTheOfficer: true,
    relayHoldsTheCredential: true,
    testsTheNetwork: false,
    sendsATest: false,

    useSession: (given) => void (token = given),
    async prepare({ council, meetingId, meetingTitle }) {
      if (underWay || isStarting) throw new Error(MESSAGES.alreadyBroadcasting);
      if (token === null) throw new Error(MESSAGES.couldNotStart);
      const broadcast = parts.newBroadcastId();
      const meeting = { council, meetingId, meetingTitle };
      await start({ broadcast, ...meeting, recorder: FIRST_RECORDER, live: false }, token);
    },
    startAsked: nothing,
    async goLive() {
      if (underWay && underWay.liveAt === null) goLive(underWay);
    },
    async stop() {
      if (underWay) await (underWay.stopping ??= stop(underWay));
    },
    status: async () => lastTold,
    onStatus: async (listener) => listenIn(statusListeners, listener),
    onLevel: async (listener) => listenIn(levelListeners, listener),
    onStopAsked: neverTold,
    onWaking: async (listener) => listenIn(wakingListeners, listener),

    async rejoin(given, council) {
      const left = underWay || isStarting ? null : readKeptBroadcast(tab);
      if (left?.council !== council) return;
      if (!left.live && wasLeftLongAgo(left)) {
        // Whoever goes live now means another meeting. The broadcast controller cancels this one,
        // and says so.
        forgetKeptBroadcast(tab);
        tell({ ...NOT_CAPTURING, ...meetingOf(left), phase: 'prepared' });
        for (const listener of wakingListeners) listener();
        tell(NOT_CAPTURING);
        return;
      }
      token = given;
      const pausedSince = left.pausedSince ?? (wasLeftLongAgo(left) ? left.seenAt : undefined);
      const kept = {
        ...left,
        recorder: left.recorder + 1,
        ...(pausedSince !== undefined && { pausedSince }),
      };
      keepBroadcast(tab, kept);
      const rejoined = await start(kept, given).catch(asTheError);
      if (rejoined instanceof Error) {
        forgetKeptBroadcast(tab);
        // In a duplicate of the tab, the meeting still belongs to the first one.
        const isAnotherTabs = rejoined.message === MESSAGES.alreadyBroadcasting;
        if (kept.live && !isAnotherTabs) tellThatItIsNotTakenUp(kept, rejoined);
        return;
      }
      if (!kept.live) return;
      if (kept.isStopped) {
        rejoined.liveAt = kept.liveSince ?? parts.now();
        await (rejoined.stopping ??= stop(rejoined));
        return;
      }
      if (kept.adjournmentSound) await rejoined.sound.adjournmentSoundReady();
      if (underWay === rejoined) goLive(rejoined);
    },
    hasOneToRejoin: () => underWay === null && readKeptBroadcast(tab) !== null,
    letAReloadThrough: () => letThePageGo?.(),
    stopKeptByTheRelay: () => isStopKept,
    relayCopyStopped: () => hasCopyStopped,
    lostSeconds: () => lostSeconds,

    async chooseInput(input) {
      const broadcast = underWay;
      if (!broadcast) return;
      const { offered } = broadcast.microphone.now();
      const chosen = offered.find(({ deviceId }) => numberOf(deviceId) === input);
      if (!chosen && input !== NO_INPUT) return;
      await inWords(broadcast.microphone.choose(chosen?.deviceId ?? null), soundFailureInWords);
      if (underWay === broadcast) changed();
    },
    async pause() {
      const broadcast = live();
      if (!broadcast.link.takesPause()) throw new Error(MESSAGES.notInABrowser);
      if (broadcast.pausedSince === null) pauseSince(broadcast, parts.now());
    },
    async endThePause() {
      const broadcast = live();
      if (broadcast.pausedSince !== null) pauseSince(broadcast, null);
    },
    async holdMute() {
      const broadcast = live();
      cancelLettingGoOfMute?.();
      cancelLettingGoOfMute = timers.after(MUTE_LET_GO_AFTER_MILLISECONDS, () =>
        mute(broadcast, false),
      );
      mute(broadcast, true);
    },
    async letGoOfMute() {
      cancelLettingGoOfMute?.();
      if (underWay) mute(underWay, false);
    },
    async adjournmentSoundOn() {
      const broadcast = live();
      if (broadcast.adjournmentSound) return;
      const isReady = await broadcast.sound.adjournmentSoundReady();
      if (!isReady) throw new Error(MESSAGES.noAdjournmentSound);
      if (underWay === broadcast) playTheAdjournmentSound(broadcast, true);
    },
    async adjournmentSoundOff() {
      if (underWay) playTheAdjournmentSound(underWay, false);
    },

    checkTheNetwork: refuse,
    sendATest: refuse,
    resume: refuse,
    connect: refuse,
    recordOnly: refuse,
    release: refuse,
    chooseMeeting: refuse,
    chooseCouncil: refuse,
    setAside: refuse,
    sendTheLog: refuse,
    endTheTest: nothing,
    giveUp: nothing,
    finish: nothing,
    finishWith: nothing,
    vorbelsHasTheStop: nothing,
    broadcastPressed: nothing,
    recordings: async () => [],
    onRecordingsChanged: neverTold,
    importRecording: async () => ({ recording: null, refused: 'notCopied' }),
    logToSupport: async () => ({ owedSince: 0, sentAt: 0 }),
  };
}

function passOn({ sound, liveAt, pausedSince, isMuted, adjournmentSound }: RelayedBroadcast): void {
  const gateOpen = liveAt !== null && pausedSince === null && !isMuted;
  sound.passOn({ gateOpen, adjournmentSound });
}

function meetingOf({ council, meetingId, meetingTitle }: KeptBroadcast) {
  return { council, meetingId, meetingTitle };
}

async function refuse(): Promise<never> {
  throw new Error(MESSAGES.notInABrowser);
}

async function nothing(): Promise<void> {}

async function neverTold(): Promise<StopListening> {
  return () => {};
}

function listenIn<Told>(
  listeners: Set<(told: Told) => void>,
  listener: (told: Told) => void,
): StopListening {
  // A wrapper for each caller, so that a listener that is given twice is called twice.
  const own = (told: Told) => listener(told);
  listeners.add(own);
  return () => void listeners.delete(own);
}

function asTheError(failure: unknown): Error {
  return failure instanceof Error ? failure : new Error(String(failure));
}

async function inWords<Value>(
  work: Promise<Value>,
  words: (failure: unknown) => string,
): Promise<Value> {
  try {
    return await work;
  } catch (failure) {
    throw new Error(words(failure), { cause: failure });
  }
}
