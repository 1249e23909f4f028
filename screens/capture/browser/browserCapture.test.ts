/*
 * Tests broadcasting from a browser page through reloads, pauses, sleeps, lost connections and
 * missing microphones. `openBrowser` holds what outlives a page: the clock, the storages, the room
 * and the relay. Each `loadPage` makes a new capture over them, so a reload is simply a second
 * call. A test sets the fields of `room` and `relay`, moves the clock with `pass`, and then looks
 * at `did` for the order of effects and at `told` for the statuses. `did` is shared by the pages,
 * so it is emptied before the part that matters.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { createHandTimers } from '../../../testing/handTimers.ts';
import { createQuietTexts } from '../../device/storage/quietTexts.ts';
import type { DeviceCaptureStatus } from '../deviceCapture.ts';
import type { RelayLink, RelayListener } from '../relay/relayLink.ts';
import type { RelayHello, RelayStatus } from '../relay/relayMessages.ts';
import type { MicrophoneState, RoomSound } from '../roomSound/roomSound.ts';
import { createBrowserCapture } from './browserCapture.ts';

const MEETING = { council: 'abc', meetingId: 7, meetingTitle: 'Full Council' };
const TO_PREPARE = {
  ...MEETING,
  vorbelsAddress: '',
  publishAddress: '',
  publishUser: null,
  publishPassword: null,
};
/**
 * Inputs are numbered from 1 in the order offered, so with both present the mixer is 1 and the
 * webcam 2. The number 0 leaves the choice open.
 */
const MIXER = { deviceId: 'mixer', name: 'Chamber mixer' };
const WEBCAM = { deviceId: 'webcam', name: 'Webcam' };
const WELL: RelayStatus = { link: 'connected', onAir: 'onAir', copyKept: true, soundTaken: true };

/**
 * The capture gets `texts`, while tests use `kept` to count what is stored or to put an earlier
 * state back.
 */
function storage() {
  const kept = new Map<string, string>();
  const texts = createQuietTexts(() => ({
    getItem: (name) => kept.get(name) ?? null,
    setItem: (name, text) => void kept.set(name, text),
    removeItem: (name) => void kept.delete(name),
  }));
  return { kept, texts };
}

/** A browser whose page can be loaded again. What it stores outlives each page. */
function openBrowser() {
  const timers = createHandTimers();
  const preferences = storage();
  const tab = storage();
  const room = {
    offered: [MIXER, WEBCAM],
    inUse: 'mixer',
    state: 'open' as MicrophoneState,
    adjournmentSound: Promise.resolve(true),
    givesAMicrophone: Promise.resolve(),
  };
  const otherTab = { hasTheBroadcast: false };
  const relay = {
    refuses: null as string | null,
    answers: true,
    takesPause: true,
    kept: 5 as number | null,
    numbered: 5,
    waiting: 0,
    hasTheStop: Promise.resolve(),
  };
  /** What the room's sound and the link were asked to do, in order. */
  const did: unknown[] = [];
  let time = 1_000_000;

  // Nothing takes the earlier page down. Its capture stays on the same timers and storage, and
  // goes on working when time passes. Tests that need the storage as it was when the page was left
  // must copy it and write it back.
  function loadPage() {
    const loadedAt = time;
    let listener: RelayListener | null = null;
    let devicesChanged: (() => void) | null = null;
    const createRoomSound = () =>
      ({
        open: async (microphone) => void did.push(['open', microphone]),
        openWithoutAMicrophone: () => void did.push('open without'),
        startRecording: () => did.push('record'),
        passOn: (settings) => void did.push(settings),
        adjournmentSoundReady: () => room.adjournmentSound,
        useInput: async (microphone) => {
          // Noted before the wait, so a test sees the attempt even while permission is pending.
          // `inUse` changes only if the microphone is given.
          did.push(['use', microphone]);
          await room.givesAMicrophone;
          room.inUse = microphone ?? 'mixer';
        },
        inputs: async () => room.offered,
        microphone: () => room.state,
        inputInUse: async () => room.inUse,
        onInputsChange(changed) {
          devicesChanged = changed;
          return () => {};
        },
        level: () => ({ peak: -20, average: -30 }),
        finish: async () => void did.push('finish'),
      }) satisfies RoomSound;
    const createLink = (hello: RelayHello, told: RelayListener) => {
      listener = told;
      const open = async () => {
        did.push(['hello', hello.recorder]);
        // The hello is noted before the refusal is thrown, and the word in `refuses` becomes the
        // error's message. `openAgain` is the same function, so it behaves alike.
        if (relay.refuses !== null) throw new Error(relay.refuses);
      };
      return {
        open,
        openAgain: open,
        isConnected: () => relay.answers,
        send() {},
        goLive: () => void did.push('goLive'),
        paused: (isPaused) => void did.push(['paused', isPaused]),
        takesPause: () => relay.takesPause,
        finish: async () => {
          // `kept` is looked at only after this wait. A promise that never resolves makes a relay
          // that hasn't taken the stop.
          await relay.hasTheStop;
          return relay.kept;
        },
        close() {},
        chunksNumbered: () => relay.numbered,
        chunksWaiting: () => relay.waiting,
      } satisfies RelayLink;
    };
    const capture = createBrowserCapture({
      timers,
      now: () => time,
      // Starts at 0 with each page, whereas `now` runs on across reloads. Times that must survive
      // a reload can't be taken from this one.
      monotonicNow: () => time - loadedAt,
      createRoomSound,
      createLink,
      newBroadcastId: () => 'an id',
      preferences: preferences.texts,
      tab: tab.texts,
      askBeforeThePageIsLeft: () => () => {},
      // Null means that another tab holds the broadcast. Otherwise the claim succeeds and gives a
      // function to release it.
      claimForThisTab: async () => (otherTab.hasTheBroadcast ? null : () => {}),
    });
    const told: DeviceCaptureStatus[] = [];
    void capture.onStatus((status) => told.push(status));
    capture.useSession?.('token');
    return {
      capture,
      told,
      now: () => told.at(-1),
      relay: () => {
        if (!listener) throw new Error('No link was made');
        return listener;
      },
      devicesChanged: () => devicesChanged?.(),
      async goLive() {
        await capture.prepare(TO_PREPARE);
        await capture.goLive();
        // The relay says nothing by itself here, so a page counts as well on air only after this
        // report.
        listener?.status(WELL);
      },
    };
  }

  // The clock leaps the whole way before the timers run, so a callback sees the time at the end of
  // the leap. A long `pass` therefore looks like a device that slept.
  async function pass(milliseconds: number): Promise<void> {
    time += milliseconds;
    timers.pass(milliseconds);
    await settled();
  }
  return { loadPage, pass, room, relay, otherTab, did, tab, preferences };
}

test('one broadcast at a time, and a start that fails leaves nothing behind', async () => {
  const { loadPage, relay, tab } = openBrowser();
  const { capture } = loadPage();
  relay.refuses = 'anotherBroadcast';
  // Not awaited, so the second call arrives while the first is still starting.
  const first = capture.prepare(TO_PREPARE);
  await expect(capture.prepare(TO_PREPARE)).rejects.toThrow(
    'This browser is already broadcasting.',
  );
  await expect(first).rejects.toThrow(/^Another browser is already broadcasting/);
  expect(tab.kept.size).toBe(0);
  // An unknown reason must give the general sentence. This word is also a property that plain
  // objects inherit, so a careless lookup in a table of messages would find a function.
  relay.refuses = 'constructor';
  await expect(capture.prepare(TO_PREPARE)).rejects.toThrow(/^The broadcast could not start/);
  relay.refuses = null;
  await capture.prepare(TO_PREPARE);
  await expect(capture.pause()).rejects.toThrow(/^This device is not broadcasting/);
});

// The relay has numbered 5 chunks. A stop is confirmed if it kept at least that many, so 5 and 6
// pass and 4 doesn't. Null, an unknown count, confirms nothing.
test.each<[string, number | null, boolean]>([
  ['every chunk', 5, true],
  ['more', 6, true],
  ['all but the last', 4, false],
  ['nothing', 0, false],
  ['nobody knows what', null, false],
])('a stop after which the relay kept %s', async (_, kept, isConfirmed) => {
  const { loadPage, relay } = openBrowser();
  const { capture, goLive, told } = loadPage();
  await goLive();
  expect(capture.stopKeptByTheRelay?.()).toBeNull();
  relay.kept = kept;
  await Promise.all([capture.stop(), capture.stop()]);
  expect(capture.stopKeptByTheRelay?.()).toBe(isConfirmed);
  // The end is told in two steps: a status that still names the meeting and says how it ended,
  // then an empty one. This is why other tests look for the end at the last but one status. Two
  // stops at once still give one such pair.
  expect(told.slice(-2)).toMatchObject([
    { ...MEETING, phase: 'idle', ended: 'stopped' },
    { council: null, phase: 'idle', ended: null },
  ]);
});

test.each(['noLongerLive', 'refused'])('the relay ends a broadcast as %s', async (ended) => {
  const { loadPage, tab } = openBrowser();
  const { capture, goLive, relay, told } = loadPage();
  await goLive();
  // `noLongerLive` is passed on as it is, while `diskFull` is told as `refused`. Nobody asked for
  // a stop, so whether the relay kept it stays null.
  relay().refused(ended === 'refused' ? 'diskFull' : ended);
  expect(told.at(-2)).toMatchObject({ ended });
  expect(capture.stopKeptByTheRelay?.()).toBeNull();
  expect(tab.kept.size).toBe(0);
});

test('whether the meeting counts as on air follows from the link, the relay and the pause', async () => {
  const { loadPage, pass, relay } = openBrowser();
  const { capture, goLive, relay: news, now } = loadPage();
  await goLive();
  expect(now()).toMatchObject({ phase: 'live', link: 'connected', onAir: 'onAir', inputInUse: 1 });
  // The connection is dead, but nothing has reported that.
  relay.waiting = 6;
  await pass(1000);
  expect(now()?.onAir).toBe('notConfirmed');
  relay.waiting = 0;
  // The relay speaks of a pause that this device hasn't made, so the two disagree and nothing is
  // confirmed.
  news().status({ ...WELL, onAir: 'paused' });
  expect(now()?.onAir).toBe('notConfirmed');
  // A word that the page doesn't know must not count as on air.
  news().status({ ...WELL, onAir: 'a newer word' });
  expect(now()?.onAir).toBe('starting');
  // The relay still says `onAir` here, but sound that isn't taken outweighs it.
  news().status({ ...WELL, soundTaken: false, copyKept: false });
  expect(now()).toMatchObject({
    onAir: 'notReaching',
    soundNotTaken: true,
    warnings: ['notRecording'],
  });
  expect(capture.relayCopyStopped?.()).toBe(true);
  news().status({ ...WELL, onAir: 'notReaching' });
  expect(now()).toMatchObject({ soundTakenNothingArriving: true, warnings: [] });
  news().connectedChanged(false);
  expect(now()).toMatchObject({ link: 'retrying', onAir: 'notReaching', soundNotTaken: false });
  // The link is still down at this point. The officer's own pause is shown before the lost
  // connection.
  await capture.pause();
  expect(now()).toMatchObject({ onAir: 'paused', paused: true });
  await capture.endThePause(false);
  relay.takesPause = false;
  await expect(capture.pause()).rejects.toThrow(/^This is not ready in a web browser/);
});

test('Mute ends by itself when it is no longer held', async () => {
  const { loadPage, pass, did } = openBrowser();
  const { capture, goLive, now } = loadPage();
  await goLive();
  await capture.holdMute();
  await pass(1000);
  await capture.holdMute();
  // Each hold lasts 1500 ms. The second came at 1000, so Mute ends at 2500: after 1499 ms more it
  // still holds, and one later the gate opens.
  await pass(1499);
  expect(now()?.muted).toBe(true);
  expect(did.at(-1)).toEqual({ gateOpen: false, adjournmentSound: false });
  await pass(1);
  expect(now()?.muted).toBe(false);
  expect(did.at(-1)).toEqual({ gateOpen: true, adjournmentSound: false });
});

test('a device that slept says so once the meeting is on air again, unless it was paused', async () => {
  const { loadPage, pass } = openBrowser();
  const { capture, goLive, relay, now } = loadPage();
  await goLive();
  await pass(1000);
  await capture.pause();
  await pass(70_000);
  await capture.endThePause(false);
  expect(now()?.sleptAt).toBeUndefined();
  // The clock starts at 1_000_000, and 1000 and 70_000 ms have passed. The first long absence fell
  // within a pause and isn't told.
  const sleptAt = 1_071_000;
  await pass(70_000);
  // The connection was lost during the sleep, and nothing has reported that yet.
  expect(now()).toMatchObject({ onAir: 'onAir', backOnAirAt: 0 });
  relay().connectedChanged(false);
  relay().connectedChanged(true);
  // A restored link isn't enough. The sleep is told only when the relay reports the meeting on
  // air, at 1_141_000, which makes 70 seconds lost.
  expect(now()?.sleptAt).toBeUndefined();
  relay().status(WELL);
  expect(now()).toMatchObject({ sleptAt, backOnAirAt: sleptAt + 70_000, lostForSeconds: 70 });
});

test('after a long absence of the device or its page, the room is heard only after a Resume', async () => {
  const { loadPage, pass, did } = openBrowser();
  const before = loadPage();
  await before.goLive();
  await pass(1000);
  const leftAt = 1_001_000;
  did.length = 0;
  await pass(600_001);
  // More than ten minutes away closes the gate and pauses the meeting without anyone asking, so a
  // room isn't heard unawares.
  expect(did).toEqual([{ gateOpen: false, adjournmentSound: false }, ['paused', true]]);
  expect(before.now()).toMatchObject({ phase: 'live', paused: true, pausedForSeconds: 600 });
  await before.capture.endThePause(false);
  before.relay().status(WELL);
  // Unlike a pause that the officer made, this one came from the absence itself, so the sleep is
  // still told after the Resume.
  expect(before.now()).toMatchObject({ sleptAt: leftAt, lostForSeconds: 600 });
});

test.each([
  [600_000, true],
  [600_001, false],
])('a page opened again after %i ms is heard at once: %s', async (away, isHeard) => {
  const { loadPage, pass, did, tab } = openBrowser();
  await loadPage().goLive();
  await pass(1000);
  const left = [...tab.kept];
  await pass(away);
  // The old page kept running during `pass` and may have changed the storage, so it is put back to
  // how it was when the page was left.
  for (const [name, text] of left) tab.kept.set(name, text);
  did.length = 0;
  const { capture, now } = loadPage();
  // vorbels did not answer, and the page waited for it.
  await pass(700_000);
  for (const [name, text] of left) tab.kept.set(name, text);
  await capture.rejoin?.('token', 'abc');
  expect(now()).toMatchObject({ phase: 'live', paused: !isHeard });
  expect(did).toContainEqual({ gateOpen: isHeard, adjournmentSound: false });
});

test.each([
  [600_000, true],
  [600_001, false],
])('a meeting that was only ready %i ms ago is taken up: %s', async (away, isTakenUp) => {
  const { loadPage, pass, did, tab } = openBrowser();
  /** The broadcast controller cancels what is ready when it hears of a waking, and says so. */
  const readyOnWaking: unknown[] = [];
  const loadAPage = () => {
    const page = loadPage();
    void page.capture.onWaking?.(() => readyOnWaking.push(page.now()));
    return page;
  };
  const { capture } = loadAPage();
  await capture.prepare(TO_PREPARE);
  await pass(1000);
  const left = [...tab.kept];
  await pass(away);
  for (const [name, text] of left) tab.kept.set(name, text);
  did.length = 0;
  const next = loadAPage();
  await next.capture.rejoin?.('token', 'abc');
  expect(did.includes('record')).toBe(isTakenUp);
  expect(next.now()?.phase).toBe(isTakenUp ? 'prepared' : 'idle');
  const ready = { phase: 'prepared', meetingId: 7 };
  // Both pages write to this list. Its entries still show `prepared`, so the callback must run
  // before the meeting is dropped, while a listener can see what it is cancelling.
  expect(readyOnWaking).toMatchObject(isTakenUp ? [] : [ready, ready]);
});

test('a page loaded again carries a paused meeting on, as its next recorder', async () => {
  const { loadPage, pass, did, tab } = openBrowser();
  const before = loadPage();
  await before.goLive();
  await pass(60_000);
  await before.capture.adjournmentSoundOn();
  await before.capture.pause();
  await pass(5000);

  did.length = 0;
  const { capture, now } = loadPage();
  // The stored meeting belongs to council `abc`, so a session of another council must not touch
  // it.
  await capture.rejoin?.('token', 'another');
  expect(did).toEqual([]);
  await Promise.all([capture.rejoin?.('token', 'abc'), capture.rejoin?.('token', 'abc')]);
  // Two rejoins at once do the work once. The closed gate is passed on before `goLive`, so a
  // paused room isn't heard for a moment. The page says hello as recorder 2, since the first page
  // was 1.
  expect(did).toEqual([
    'open without',
    ['use', null],
    ['hello', 2],
    'record',
    { gateOpen: false, adjournmentSound: true },
    'goLive',
    ['paused', true],
  ]);
  // Times run on from the first page: 60 seconds on air and 5 paused make 65 and 5.
  expect(now()).toMatchObject({ ...MEETING, liveForSeconds: 65, pausedForSeconds: 5 });
  await capture.stop();
  expect(tab.kept.size).toBe(0);
});

test('a page loaded again while the relay is away is on air, says that it is not heard, and can be stopped', async () => {
  const { loadPage, did, relay, tab } = openBrowser();
  await loadPage().goLive();
  relay.answers = false;
  did.length = 0;
  const { capture, now, relay: news } = loadPage();
  await capture.rejoin?.('token', 'abc');
  expect(did).toContain('goLive');
  expect(now()).toMatchObject({ phase: 'live', link: 'retrying', onAir: 'notReaching' });
  news().connectedChanged(true);
  news().status(WELL);
  expect(now()).toMatchObject({ link: 'connected', onAir: 'onAir' });
  await capture.stop();
  expect(tab.kept.size).toBe(0);
});

test('a page loaded again carries the meeting on while no microphone can be had, and uses the chosen one later', async () => {
  const { loadPage, pass, did, room } = openBrowser();
  const before = loadPage();
  await before.goLive();
  await before.capture.chooseInput(2);
  const { promise, reject } = Promise.withResolvers<void>();
  Object.assign(room, { state: 'ended', offered: [], inUse: null, givesAMicrophone: promise });
  const { capture, now, devicesChanged } = loadPage();
  const rejoined = capture.rejoin?.('token', 'abc');
  await pass(0);
  // The browser asks the person for the microphone, and they take their time.
  await pass(3000);
  // The microphone is still pending here. The rejoin has to finish without it, or this line would
  // wait for ever.
  await rejoined;
  expect(now()).toMatchObject({ phase: 'live', warnings: ['silenced'] });
  reject(new Error('NotAllowedError'));
  await pass(0);
  Object.assign(room, { offered: [MIXER, WEBCAM], givesAMicrophone: Promise.resolve() });
  did.length = 0;
  devicesChanged();
  await pass(0);
  // The webcam chosen on the earlier page is remembered and taken, although the mixer is offered
  // first.
  expect(did).toEqual([['use', 'webcam']]);
  room.state = 'open';
  await pass(1000);
  expect(now()).toMatchObject({ warnings: [], inputInUse: 2 });
});

test('the next page tells the relay of a stop that it has not taken yet, and records nothing', async () => {
  const { loadPage, pass, did, relay } = openBrowser();
  const before = loadPage();
  await before.goLive();
  Object.assign(relay, { waiting: 60, hasTheStop: new Promise(() => {}) });
  void before.capture.stop();
  await pass(1000);
  expect(before.now()).toMatchObject({ phase: 'live', toSendAfterTheStopSeconds: 60 });
  await pass(20_000);
  did.length = 0;
  Object.assign(relay, { waiting: 0, numbered: 0, kept: 0, hasTheStop: Promise.resolve() });
  const { capture, told } = loadPage();
  await capture.rejoin?.('token', 'abc');
  // No microphone is opened and `goLive` isn't called: the new page connects only to hand over the
  // stop.
  expect(did).toEqual([['hello', 2], 'record', 'finish']);
  expect(told.at(-2)).toMatchObject({ ...MEETING, ended: 'stopped' });
  // Keeping 0 of 0 chunks would look complete for this page alone. The first page still had 60
  // seconds to send, and these count as lost, so the stop isn't confirmed.
  expect([capture.stopKeptByTheRelay?.(), capture.lostSeconds?.()]).toEqual([false, 60]);
});

test.each([
  ['anotherBroadcast', 'refused'],
  ['noLongerLive', 'noLongerLive'],
])('a page loaded again that the relay refuses (%s) tells of the end', async (why, ended) => {
  const { loadPage, relay, tab } = openBrowser();
  await loadPage().goLive();
  relay.refuses = why;
  const { capture, told } = loadPage();
  await capture.rejoin?.('token', 'abc');
  // The whole list is compared, so there must be exactly these three statuses, beginning with the
  // meeting shown as live.
  expect(told).toMatchObject([
    { ...MEETING, phase: 'live' },
    { ...MEETING, ended },
    { ended: null },
  ]);
  expect(tab.kept.size).toBe(0);
});

test('a meeting that is stopped while a new page takes it up is not put on air again', async () => {
  const { loadPage, pass, did, room } = openBrowser();
  const before = loadPage();
  await before.goLive();
  await before.capture.adjournmentSoundOn();
  const { promise, resolve } = Promise.withResolvers<boolean>();
  // Holds the rejoin between ready and live, so that the stop falls into the gap. After the wait,
  // the page must notice the stop before it goes live.
  room.adjournmentSound = promise;
  did.length = 0;
  const { capture, now } = loadPage();
  const rejoined = capture.rejoin?.('token', 'abc');
  await pass(0);
  expect(now()?.phase).toBe('prepared');
  const stopped = capture.stop();
  resolve(true);
  await Promise.all([rejoined, stopped]);
  expect(did).not.toContain('goLive');
});

test('a pause that outlived a reload holds, though the page takes the meeting live at once', async () => {
  const { loadPage, pass, did, room } = openBrowser();
  const before = loadPage();
  await before.goLive();
  await before.capture.adjournmentSoundOn();
  await before.capture.pause();
  await pass(5000);
  // This sound never becomes ready, so the rejoin can't finish and isn't awaited. `goLive`
  // overtakes it, and must still keep the stored pause.
  room.adjournmentSound = new Promise(() => {});
  did.length = 0;
  const { capture, now } = loadPage();
  void capture.rejoin?.('token', 'abc');
  await pass(0);
  await capture.goLive();
  expect(did).toContainEqual({ gateOpen: false, adjournmentSound: true });
  expect(did).not.toContainEqual(expect.objectContaining({ gateOpen: true }));
  expect(now()).toMatchObject({ paused: true, liveForSeconds: 5 });
});

test('a duplicate of the tab leaves the meeting to the first tab', async () => {
  const { loadPage, did, tab, otherTab } = openBrowser();
  await loadPage().goLive();
  otherTab.hasTheBroadcast = true;
  did.length = 0;
  const { capture } = loadPage();
  await capture.rejoin?.('token', 'abc');
  // The duplicate does nothing and also forgets the stored meeting, so that it doesn't try again.
  expect([did, tab.kept.size]).toEqual([[], 0]);
  otherTab.hasTheBroadcast = false;
  // Passes if it doesn't throw: the tab can broadcast once the other one has let go.
  await capture.prepare(TO_PREPARE);
});

test('the officer is told of an unplugged microphone, which is used again once it is back', async () => {
  const { loadPage, pass, room, did } = openBrowser();
  const { goLive, devicesChanged, now } = loadPage();
  await goLive();
  Object.assign(room, { offered: [WEBCAM], state: 'ended' });
  await pass(1000);
  expect(now()?.warnings).toEqual(['inputUnplugged']);
  // An empty list doesn't show that the mixer is unplugged, so it is tried again and the warning
  // becomes `silenced`. While another device was listed without it, no attempt was made.
  expect(did).not.toContainEqual(['use', 'mixer']);
  // Its permission was taken away, and the browser has to ask for it again.
  room.offered = [];
  for (let second = 1; second <= 5; second += 1) await pass(1000);
  expect(did).toContainEqual(['use', 'mixer']);
  expect(now()?.warnings).toEqual(['silenced']);
  room.offered = [WEBCAM];
  devicesChanged();
  await pass(0);
  expect(now()?.warnings).toEqual(['inputUnplugged']);
  did.length = 0;
  Object.assign(room, { offered: [WEBCAM, MIXER], state: 'open' });
  devicesChanged();
  await vi.waitFor(() => expect(did).toContainEqual(['use', 'mixer']));
  await pass(0);
  expect(now()?.warnings).toEqual([]);
});

test('a microphone that stays ended is tried at once, and then every fifth second', async () => {
  const { loadPage, pass, room, did } = openBrowser();
  const { goLive } = loadPage();
  await goLive();
  room.state = 'ended';
  const tries: number[] = [];
  for (let second = 1; second <= 11; second += 1) {
    const before = did.length;
    await pass(1000);
    if (did.length > before) tries.push(second);
  }
  // Seconds are passed one by one, so each entry is the second in which something was tried: 1,
  // then 5 later at 6 and at 11.
  expect(tries).toEqual([1, 6, 11]);
});

test('the microphone chosen is remembered by its name', async () => {
  const { loadPage, preferences, did } = openBrowser();
  const { capture, now } = loadPage();
  await capture.prepare(TO_PREPARE);
  // Only two inputs are offered, so 9 names none of them and nothing is stored.
  await capture.chooseInput(9);
  expect(preferences.kept.size).toBe(0);
  await capture.chooseInput(2);
  expect(now()).toMatchObject({ inputChosen: 2, inputInUse: 2 });
  await capture.stop();
  await capture.prepare(TO_PREPARE);
  expect(did).toContainEqual(['open', 'webcam']);
  // Choosing 0 forgets the stored microphone. The mixer is then in use as number 1, though
  // `inputChosen` stays 0.
  await capture.chooseInput(0);
  expect(now()).toMatchObject({ inputChosen: 0, inputInUse: 1 });
  expect(preferences.kept.size).toBe(0);
});
