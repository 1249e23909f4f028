/**
 * Simulates an evening at the Broadcast page, which a seed decides: the real broadcast controller,
 * with an officer who presses too early, too late and twice, over a capture that is slow, sleeps
 * and is lost, and a vorbels that answers late, in vain or not at all, and knows other devices too.
 * A colleague at Teams' tab broadcasts for the same council. What must hold all the while is in
 * `screens/promises.ts`. Once everything works again, so must the page.
 */
import { setImmediate } from 'node:timers/promises';
import { isLiveFor, isStreamingOrPaused } from '../../protocol/controlRow.ts';
import { VorbelsError } from '../../screens/vorbels/client/vorbelsError.ts';
import {
  NOW,
  startBroadcastBench,
  type BroadcastBench,
} from '../../testing/benches/broadcastBench.ts';
import { createRandom, type Random } from '../../testing/random.ts';
import { createColleague } from './screens/colleague.ts';
import { createOfficer } from './screens/officer.ts';
import { createOtherSystem } from './screens/otherSystem.ts';
import { createPromises, type Promises } from './screens/promises.ts';
import { createSimulatedDevice, type Faring } from './screens/simulatedDevice.ts';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const A_MEETING_ELSEWHERE = 9;
const RUNNING = 'Broadcast Running';
/** A call that is never answered fails after this time. */
const CAPTURE_ANSWERS_WITHIN = 10 * SECOND;
const VORBELS_ANSWERS_WITHIN = 20 * SECOND;
const ENDINGS_AT_MOST = 20;
const LINES_SHOWN = 120;

export async function simulate(seed: number, show?: (line: string) => void): Promise<void> {
  const life = createLife(createRandom(seed), await startBroadcastBench(), show);
  const unexpected = (error: unknown) => life.broken(`no error goes unexpected: ${String(error)}`);
  process.on('unhandledRejection', unexpected);
  try {
    await life.lead();
  } finally {
    process.off('unhandledRejection', unexpected);
  }
}

type Life = {
  broken(promise: string): void;
  /** Throws once a promise is broken. */
  lead(): Promise<void>;
};

function createLife(random: Random, bench: BroadcastBench, show = (_line: string) => {}): Life {
  const { timers, vorbels } = bench;
  const lines: string[] = [];
  const brokenPromises = new Set<string>();
  let now = 0;
  let isWellNow = false;

  function log(line: string): void {
    const whole = `${(now / SECOND).toFixed(3)} ${line}`;
    lines.push(whole);
    show(whole);
  }

  function broken(promise: string): void {
    log(`BROKEN: ${promise}`);
    brokenPromises.add(promise);
  }

  const later = (milliseconds: number) =>
    new Promise<void>((resolve) => void timers.after(milliseconds, resolve));
  const goesWrong = (probability: number) => !isWellNow && random.chance(probability);
  const otherSystem = createOtherSystem(bench, () => now);
  const colleague = createColleague({
    bench,
    random,
    now: () => now,
    log,
    broken,
    startedElsewhere: (meetingId) => promises.startedElsewhere(meetingId),
  });
  const promises = createPromises(
    bench,
    otherSystem.broadcast,
    colleague.broadcast,
    () => now,
    broken,
  );

  function faring(
    who: string,
    answersWithin: number,
    noAnswer: () => Error,
    asked: Promises['asked'] = promises.asked,
  ): Faring {
    return (name, work) =>
      async (...given) => {
        if (!/^(read|current|recordings|isKnown)/.test(name)) {
          log(`  ${who}: ${name} ${JSON.stringify(given)}`);
        }
        const { noteDone, noteAnswered } = asked(name, given);
        const slowly = isWellNow ? 50 : random.oneOf([0, 50, 500, 4 * SECOND]);
        const isLost = async () => {
          log(`  ${name} is not answered`);
          await later(answersWithin);
          return noAnswer();
        };
        await later(random.between(0, slowly));
        if (goesWrong(0.04)) throw await isLost();
        const done = Promise.resolve(work(...given)).then((answer) => (noteDone(), answer));
        const noAnswerInTime = later(answersWithin).then(() => Promise.reject(noAnswer()));
        for (const either of [done, noAnswerInTime]) either.catch(() => {});
        const answer = await Promise.race([done, noAnswerInTime]);
        await later(random.between(0, slowly));
        if (goesWrong(0.04)) throw await isLost();
        noteAnswered();
        return answer;
      };
  }

  const device = createSimulatedDevice({
    bench,
    random,
    now: () => now,
    log,
    goesWrong,
    saysThatItStopped: promises.captureSaysThatItStopped,
    faring: faring('the capture', CAPTURE_ANSWERS_WITHIN, () => new Error('It did not answer.')),
  });
  const officer = createOfficer(bench, random, device, otherSystem, promises, log, broken);

  /** Lets vorbels take the orders for one council, whoever gives them. */
  function letVorbelsKnowItsCouncil(): void {
    const { prepareMeeting, unprepareMeeting, startMeeting } = vorbels;
    const { pauseMeeting, resumeMeeting } = vorbels;
    vorbels.prepareMeeting = async (...given) => {
      if (isStreamingOrPaused(bench.row))
        throw new VorbelsError(409, RUNNING, { message: RUNNING });
      await prepareMeeting(...given);
    };
    vorbels.unprepareMeeting = async (...given) => {
      if (!isStreamingOrPaused(bench.row)) await unprepareMeeting(...given);
    };
    vorbels.startMeeting = async (...given) =>
      isStreamingOrPaused(bench.row) ? { reachesListeners: true } : startMeeting(...given);
    vorbels.pauseMeeting = async (...given) =>
      isLiveFor(bench.row, given[0]) ? pauseMeeting(...given) : { said: 'notRunning', relay: null };
    vorbels.resumeMeeting = async (...given) => {
      if (isLiveFor(bench.row, given[0])) return resumeMeeting(...given);
      return {
        said: 'startedAgain',
        relay: null,
        ...(await startMeeting(...given, { video: false })),
      };
    };
  }

  function troubleAtVorbels(): VorbelsError {
    return random.chance(0.05)
      ? new VorbelsError(401, 'Signed out')
      : new VorbelsError(random.oneOf([null, 500, 503]), 'Trouble.');
  }

  function failing<Calls extends object>(calls: Calls, who: string, asked?: Promises['asked']) {
    const fares = faring(who, VORBELS_ANSWERS_WITHIN, troubleAtVorbels, asked);
    const fallible = Object.entries(calls).map(([name, call]) => {
      const work = call as (...given: unknown[]) => Promise<unknown>;
      return [name, name.includes('Address') ? call : fares(name, work)];
    });
    return Object.fromEntries(fallible) as Calls;
  }

  function theCaptureIsSilent(): void {
    device.fallsSilent(true);
    timers.after(random.between(1, 40) * SECOND, () => device.fallsSilent(false));
  }

  function theCaptureStandsStill(): void {
    log('the capture stands still');
    device.standsStill(true);
    timers.after(random.between(1, 40) * SECOND, () => device.standsStill(false));
  }

  function anotherDevice(): void {
    if (isStreamingOrPaused(bench.row)) {
      log('the meeting is stopped elsewhere');
      bench.row = { ...bench.row, action: 'offline', meetingId: null };
    } else {
      const meetingId = random.oneOf([A_MEETING_ELSEWHERE, bench.row.meetingId]);
      log(`meeting ${meetingId} is live elsewhere`);
      promises.startedElsewhere(meetingId);
      bench.row = { ...bench.row, action: 'streaming', meetingId, startedAtMs: NOW + now };
    }
  }

  function recordBeforeTheSignIn(): Promise<void> {
    if (bench.controller.state().busy === null) device.recordsOnly();
    return signInAgain();
  }

  const troubles = [
    device.crashes,
    device.sleeps,
    recordBeforeTheSignIn,
    theCaptureIsSilent,
    theCaptureStandsStill,
    anotherDevice,
  ] as const;

  async function signInAgain(): Promise<void> {
    bench.sessionChecks.length = 0;
    await bench.signInAgain();
    otherSystem.begin();
    promises.signedInAgain();
    await bench.settled();
  }

  async function pass(milliseconds: number): Promise<void> {
    for (let left = milliseconds; left > 0;) {
      const step = Math.min(left, random.between(20, 400));
      left -= step;
      now += step;
      await bench.pass(step);
      promises.look();
      if (bench.sessionChecks.length > 0) {
        log('the session is checked');
        await signInAgain();
      }
    }
    if (brokenPromises.size === 0) return;
    throw new Error([...brokenPromises, ...lines.slice(-LINES_SHOWN)].join('\n'));
  }

  function isOver(): boolean {
    const isInHand = [device.status(), otherSystem.broadcast().state()].some(
      ({ phase }) => phase !== 'idle',
    );
    return (
      !isInHand && !isStreamingOrPaused(bench.row) && bench.recordings.every(({ over }) => over)
    );
  }

  async function everythingComesToAnEnd(): Promise<void> {
    for (let endings = 0; !isOver(); endings += 1) {
      if (endings === ENDINGS_AT_MOST) broken('every broadcast comes to an end');
      // If the device would not take a broadcast as over, the next controller tries again.
      if (endings === ENDINGS_AT_MOST / 2) await signInAgain();
      officer.pressWhatEndsIt();
      await pass(20 * SECOND);
    }
  }

  function isNow(what: string, isSo: boolean): void {
    if (!isSo) broken(`once everything works, a meeting ${what}`);
  }

  async function aMeetingGoesWell(): Promise<void> {
    officer.broadcast();
    await pass(10 * SECOND);
    if (bench.controller.state().askingAbout !== null) officer.broadcast();
    await pass(10 * SECOND);
    isNow('is prepared', device.status().phase === 'prepared');
    officer.goLive();
    await pass(10 * SECOND);
    const { meetingId, phase } = device.status();
    isNow('goes live', phase === 'live' && isLiveFor(bench.row, meetingId));
    for (let losses = random.between(0, 3); losses > 0; losses -= 1) {
      random.oneOf([device.crashes, device.sleeps])();
      await pass(20 * SECOND);
      officer.sayThatItGoesOn();
      await pass(5 * SECOND);
      isNow('goes on after a loss', device.status().phase === 'live');
    }
    officer.stop();
    await pass(20 * SECOND);
    const { after } = bench.controller.state();
    const facts = after?.shows === 'stopped' ? Object.values(after.stopped) : [];
    const confirmed = facts.filter((fact) => fact === 'confirmed');
    isNow('is stopped, and all of it confirmed', confirmed.length === 4);
    await pass(1);
  }

  return {
    broken,
    async lead() {
      letVorbelsKnowItsCouncil();
      colleague.begin((calls) => failing(calls, 'vorbels, to the colleague', colleague.asked));
      Object.assign(vorbels, failing(vorbels, 'vorbels'));
      otherSystem.begin();
      for (const until = random.between(1, 20) * MINUTE; now < until;) {
        await pass(random.between(0, random.oneOf([SECOND, 10 * SECOND, MINUTE])));
        if (random.chance(0.15)) colleague.pressSomething();
        else if (random.chance(0.85)) officer.pressSomething();
        else await random.oneOf<() => unknown>(troubles)();
      }
      log('everything works again');
      isWellNow = true;
      device.fallsSilent(false);
      device.standsStill(false);
      await pass(MINUTE);
      await everythingComesToAnEnd();
      await aMeetingGoesWell();
      // Unhandled failures are told between two turns of the event loop.
      await setImmediate();
      await pass(1);
    },
  };
}
