/**
 * This device's capture as the screens meet it: it answers a call once it has taken it, does it in
 * its own time, refuses what it is not ready for, sleeps, and is lost and started again.
 */
import { NOT_CAPTURING, type AnswerWanted } from '../../../protocol/captureProtocol.ts';
import type { Recording } from '../../../protocol/finishProtocol.ts';
import type { DeviceCapture, DeviceCaptureStatus } from '../../../src/capture/deviceCapture.ts';
import {
  COUNCIL,
  NOW,
  unfinishedRecording,
  type BroadcastBench,
} from '../../../testing/broadcastBench.ts';
import type { Random } from '../../../testing/random.ts';

export type SimulatedDevice = {
  status(): DeviceCaptureStatus;
  /** It has taken a Stop; its phase is what it was until it has ended. */
  isStopping(): boolean;
  isLost(): void;
  sleeps(): void;
  /** As can be asked for before the sign-in, while vorbels does not answer. */
  recordsOnly(): void;
  /** Silence, while it goes on working. */
  isHeld(isSo: boolean): void;
};

export type DeviceSurroundings = {
  bench: BroadcastBench;
  random: Random;
  now(): number;
  log(line: string): void;
  /** Never, once everything works. */
  goesWrong(probability: number): boolean;
  faring: Faring;
};

/** Makes a call of some work that is done in its own time, or not at all, and whose answer can be lost. */
export type Faring = <Given extends unknown[], Answer>(
  name: string,
  work: (...given: Given) => Promise<Answer> | Answer,
) => (...given: Given) => Promise<Answer>;

const SECOND = 1000;

export function createSimulatedDevice(surroundings: DeviceSurroundings): SimulatedDevice {
  const { bench, random, now, log, goesWrong, faring } = surroundings;
  const { timers } = bench;
  let status: DeviceCaptureStatus = NOT_CAPTURING;
  let isReady = true;
  let isEnding = false;
  let isStopped = false;
  let isSilent = false;
  /** What an earlier capture process was about to do is never done. */
  let process = 0;

  function tell(change: Partial<DeviceCaptureStatus>): void {
    const isAChange = change.phase !== undefined && change.phase !== status.phase;
    status = { ...status, ...change };
    if (isAChange) log(`the capture is ${status.phase}${status.ended ? ` (${status.ended})` : ''}`);
    if (!isSilent) void bench.status(status);
  }

  function soon(atMostSeconds: number, then: () => void): void {
    const by = process;
    timers.after(random.between(0, atMostSeconds * SECOND), () => {
      if (by === process) then();
    });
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

  function end(ended: 'stopped' | 'refused' | 'notCarriedOn'): void {
    if (isEnding) return;
    isEnding = true;
    soon(random.oneOf([0, 1, 5]), () => {
      letGoOfTheRecording();
      tell({ ...status, phase: 'idle', ended, onAir: null, paused: false });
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

  const operations: Partial<DeviceCapture> = {
    prepare: faring('prepare', ({ council, meetingId, meetingTitle }) => {
      refuseUnless(isIn('idle'), 'Already broadcasting.');
      // And never gets there.
      if (goesWrong(0.05)) return;
      soon(2, () => {
        tell({ ...NOT_CAPTURING, phase: 'prepared', council, meetingId, meetingTitle });
        if (goesWrong(0.05)) soon(20, () => end('refused'));
      });
    }),
    startAsked: faring('startAsked', () => {}),
    goLive: faring('goLive', () => {
      if (!isIn('prepared')) return;
      refuseUnless(!goesWrong(0.05), 'Not yet accepted.');
      const recording = `${COUNCIL}-${status.meetingId}-${now()}`;
      const { meetingId, meetingTitle } = status;
      const made = { id: recording, meetingId, meetingTitle, beganAt: NOW + now() };
      bench.recordings = [...bench.recordings, unfinishedRecording(made)];
      tell({ phase: 'live', recording, onAir: 'onAir' });
    }),
    stop: faring('stop', () => {
      if (status.phase === 'idle') return;
      isStopped = true;
      end('stopped');
    }),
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
    startTheCaptureAgain: faring('startTheCaptureAgain', () => isLost()),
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
    if (isReady) tell({});
  }
  tick();

  function isLost(): void {
    log('the capture is lost');
    process += 1;
    isReady = false;
    letGoOfTheRecording();
    tell(NOT_CAPTURING);
    soon(5, () => {
      isReady = true;
      recordingsChanged();
    });
  }

  return {
    status: () => status,
    isStopping: () => isStopped,
    isLost,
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
    isHeld(isSo) {
      isSilent = isSo;
      if (!isSo) tell({});
    },
  };
}
