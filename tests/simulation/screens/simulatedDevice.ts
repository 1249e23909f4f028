/**
 * This device's capture as the screens meet it: it answers a call once it has taken it, does it in
 * its own time, refuses what it is not ready for, sleeps, and is lost and started again.
 */
import { NOT_CAPTURING, type AnswerWanted } from '../../../protocol/captureProtocol.ts';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import type { DeviceCapture, DeviceCaptureStatus } from '../../../screens/capture/deviceCapture.ts';
import {
  COUNCIL,
  NOW,
  unfinishedRecording,
  type BroadcastBench,
} from '../../../testing/benches/broadcastBench.ts';
import { isLiveFor } from '../../../protocol/controlRow.ts';
import type { Random } from '../../../testing/random.ts';

export type SimulatedDevice = {
  status(): DeviceCaptureStatus;
  /** True once the capture has taken a Stop. Its phase stays as it was until it has ended. */
  isStopping(): boolean;
  crashes(): void;
  sleeps(): void;
  /**
   * Records the room alone, as the officer can ask before the sign-in while vorbels does not
   * answer.
   */
  recordsOnly(): void;
  /** Makes the capture silent, while it goes on working. */
  fallsSilent(isSo: boolean): void;
  /** Makes it do nothing and say nothing, and then do all that it was asked meanwhile. */
  standsStill(isSo: boolean): void;
};

export type DeviceSurroundings = {
  bench: BroadcastBench;
  random: Random;
  now(): number;
  log(line: string): void;
  /** Decides by chance; always false once everything works. */
  goesWrong(probability: number): boolean;
  faring: Faring;
  saysThatItStopped(say: () => void): void;
};

/** Makes a call of some work that is done in its own time, or not at all, and whose answer can be lost. */
export type Faring = <Given extends unknown[], Answer>(
  name: string,
  work: (...given: Given) => Promise<Answer> | Answer,
) => (...given: Given) => Promise<Answer>;

const SECOND = 1000;

export function createSimulatedDevice(surroundings: DeviceSurroundings): SimulatedDevice {
  const { bench, random, now, log, goesWrong } = surroundings;
  const { timers } = bench;
  let status: DeviceCaptureStatus = NOT_CAPTURING;
  let isReady = true;
  let isEnding = false;
  let isStopped = false;
  let isSilent = false;
  /** Counts the broadcasts, as a Stop can arrive once the next one has begun. */
  let begun = 0;
  /** Counts the capture processes: what an earlier one was about to do is never done. */
  let process = 0;
  let goesOn = Promise.withResolvers<void>();
  goesOn.resolve();
  let isStandingStill = false;
  /** For a minute after Go live was pressed, it looks for itself whether the meeting has started. */
  let looksForTheStartUntil = 0;

  const faring: Faring = (name, work) =>
    surroundings.faring(name, async (...given) => {
      const by = process;
      if (isStandingStill) await goesOn.promise;
      if (by !== process) return new Promise(() => {});
      return work(...given);
    });

  function tell(change: Partial<DeviceCaptureStatus>): void {
    const isAChange = change.phase !== undefined && change.phase !== status.phase;
    if (isAChange && status.phase === 'idle') begun += 1;
    status = { ...status, ...change };
    if (isAChange) log(`the capture is ${status.phase}${status.ended ? ` (${status.ended})` : ''}`);
    if (!isSilent && !isStandingStill) void bench.status(status);
  }

  function soon(atMostSeconds: number, then: () => void): void {
    const by = process;
    const act = () => {
      if (isStandingStill) void goesOn.promise.then(act);
      else if (by === process) then();
    };
    timers.after(random.between(0, atMostSeconds * SECOND), act);
  }

  function recordingIs(id: string | null, change: Partial<Recording>): void {
    bench.recordings = bench.recordings.map((one) => (one.id === id ? { ...one, ...change } : one));
  }

  function recordingsChanged(): void {
    timers.after(random.between(0, SECOND), () => void bench.recordingsChanged());
  }

  function letGoOfTheRecording(): void {
    recordingIs(status.recording, { lastRecordedAt: NOW + now(), over: isStopped });
    isEnding = false;
    isStopped = false;
    recordingsChanged();
  }

  function end(ended: 'stopped' | 'refused' | 'notCarriedOn', isMeant = false): void {
    if (isEnding) return;
    isEnding = true;
    soon(random.oneOf([0, 1, 5]), () => {
      letGoOfTheRecording();
      const say = () => tell({ ...status, phase: 'idle', ended, onAir: null, paused: false });
      // A room that was recorded from before the sign-in may have been taken for another broadcast.
      if (isMeant && status.phase !== 'recordingOnly') surroundings.saysThatItStopped(say);
      else say();
      tell(NOT_CAPTURING);
    });
  }

  function refuseUnless(isSo: boolean, why: string): void {
    if (!isReady) throw new Error('The capture is not ready.');
    if (!isSo) throw new Error(why);
  }

  const isIn = (...phases: DeviceCaptureStatus['phase'][]) =>
    isReady && !isEnding && phases.includes(status.phase);

  function question(because: AnswerWanted['because']): AnswerWanted {
    return { because, lostAtClock: NOW + now(), backAtClock: NOW + now() };
  }

  function beLive(): void {
    const recording = `${COUNCIL}-${status.meetingId}-${now()}`;
    const { meetingId, meetingTitle } = status;
    const made = { id: recording, meetingId, meetingTitle, beganAt: NOW + now() };
    bench.recordings = [...bench.recordings, unfinishedRecording(made)];
    tell({ phase: 'live', recording, onAir: 'onAir' });
  }

  const operations: Partial<DeviceCapture> = {
    prepare: faring('prepare', ({ council, meetingId, meetingTitle }) => {
      refuseUnless(isIn('idle'), 'Already broadcasting.');
      // The call is answered, and the capture never gets ready.
      if (goesWrong(0.05)) return;
      soon(2, () => {
        looksForTheStartUntil = 0;
        tell({ ...NOT_CAPTURING, phase: 'prepared', council, meetingId, meetingTitle });
        if (goesWrong(0.05)) soon(20, () => end('refused'));
      });
    }),
    startAsked: faring('startAsked', () => void (looksForTheStartUntil = now() + 60 * SECOND)),
    goLive: faring('goLive', () => {
      if (!isIn('prepared')) return;
      refuseUnless(!goesWrong(0.05), 'Not yet accepted.');
      beLive();
    }),
    stop(...given) {
      const isSeen = !isSilent && !isStandingStill;
      const pressedFor = begun;
      const takeTheStop: DeviceCapture['stop'] = faring('stop', () => {
        if (status.phase === 'idle') return;
        isStopped = true;
        end('stopped', isSeen && pressedFor === begun);
      });
      return takeTheStop(...given);
    },
    recordings: faring('recordings', () => {
      refuseUnless(isReady, '');
      return bench.recordings.filter(({ id }) => id !== status.recording);
    }),
    resume: faring('resume', (id) => {
      refuseUnless(isIn('idle'), 'Already broadcasting.');
      const found = bench.recordings.find((one) => one.id === id && !one.over);
      if (found === undefined) throw new Error('It is over.');
      const { meetingId, meetingTitle, made } = found;
      soon(2, () => {
        if (status.phase !== 'idle') return;
        if (goesWrong(0.1)) {
          tell({ ...NOT_CAPTURING, ended: 'refused' });
          tell(NOT_CAPTURING);
          return;
        }
        if (made === 'recordedWithoutOndraval') {
          tell({ ...NOT_CAPTURING, phase: 'recordingOnly', council: COUNCIL, recording: id });
          return;
        }
        const answerWanted =
          found.answerWanted ?? (random.chance(0.3) ? question('couldNotTell') : null);
        recordingIs(id, { answerWanted });
        const meeting = { council: COUNCIL, meetingId, meetingTitle };
        tell({ ...NOT_CAPTURING, ...meeting, phase: 'resuming', recording: id, answerWanted });
      });
    }),
    connect: faring('connect', () => {
      if (!isIn('resuming')) return;
      refuseUnless(status.answerWanted === null, 'An answer is wanted.');
      tell({ phase: 'live', onAir: 'onAir' });
    }),
    carryOnAfterTheQuestion: faring('carryOnAfterTheQuestion', () => {
      if (!isIn('resuming')) return;
      recordingIs(status.recording, { answerWanted: null });
      tell({ phase: 'live', onAir: 'onAir', answerWanted: null });
    }),
    giveUp: faring('giveUp', () => {
      if (isIn('resuming')) end('notCarriedOn');
    }),
    finish: faring('finish', (id) => {
      refuseUnless(status.recording !== id, 'Still being broadcast.');
      recordingIs(id, { over: true, joined: true });
      recordingsChanged();
    }),
    startTheCaptureAgain: faring('startTheCaptureAgain', () => crashes()),
    pause: faring('pause', () => {
      refuseUnless(isIn('live'), 'Not live now.');
      tell({ paused: true });
    }),
    endThePause: faring('endThePause', () => {
      refuseUnless(isIn('live'), 'Not live now.');
      tell({ paused: false });
    }),
  };
  Object.assign(bench.capture, operations);

  function tick(): void {
    timers.after(SECOND, tick);
    if (isStandingStill) return;
    const isStarted = now() < looksForTheStartUntil && isLiveFor(bench.row, status.meetingId);
    if (isStarted && isIn('prepared')) beLive();
    else if (isReady) tell({});
  }
  tick();

  function crashes(): void {
    log('the capture is lost');
    process += 1;
    standsStill(false);
    isReady = false;
    letGoOfTheRecording();
    tell(NOT_CAPTURING);
    soon(5, () => {
      isReady = true;
      recordingsChanged();
    });
  }

  function standsStill(isSo: boolean): void {
    if (isSo === isStandingStill) return;
    isStandingStill = isSo;
    if (isSo) {
      goesOn = Promise.withResolvers();
      return;
    }
    goesOn.resolve();
    tell({});
  }

  return {
    status: () => status,
    isStopping: () => isStopped,
    crashes,
    sleeps() {
      log('the computer slept');
      if (isIn('prepared')) end('refused');
      else if (isIn('live', 'resuming')) {
        const answerWanted = question('slept');
        recordingIs(status.recording, { answerWanted });
        tell({ phase: 'resuming', answerWanted, onAir: null });
      }
      void bench.wake();
    },
    recordsOnly() {
      if (!isIn('idle')) return;
      const recording = `${COUNCIL}-0-${now()}`;
      const made = 'recordedWithoutOndraval' as const;
      const meeting = { meetingId: 0, meetingTitle: null };
      const begun = { ...meeting, id: recording, made, beganAt: NOW + now() };
      bench.recordings = [...bench.recordings, unfinishedRecording(begun)];
      tell({ ...NOT_CAPTURING, phase: 'recordingOnly', council: COUNCIL, recording });
    },
    standsStill,
    fallsSilent(isSo) {
      isSilent = isSo;
      if (!isSo) tell({});
    },
  };
}
