/**
 * Follows which recording the capture process holds and whether it counts as broadcasting, so that the
 * finishing never touches a recording under way. From the start of a capture process until it says, and
 * around a meeting carried on, nothing may be concluded.
 */
import type { CaptureStatus } from '../../../protocol/captureProtocol.ts';
import type { HeldByTheCapture } from '../../../protocol/finishProtocol.ts';
import { isARecord } from '../../../protocol/records.ts';
import type { Timers } from '../../../protocol/timers.ts';
import type { ChildProcess } from '../runtime/desktopRuntime.ts';

export type CaptureHoldFollower = {
  /** Before the capture watch hears of the process. */
  follow(capture: ChildProcess): void;
  resumeAsked(): void;
  resumeAnswered(isTaken: boolean): void;
  now(): HeldByTheCapture;
  onChange(listener: () => void): void;
  /** After each message in which the capture says what it holds. */
  onStatus(listener: () => void): void;
};

export function followWhatTheCaptureHolds(
  latestStatus: () => CaptureStatus,
  timers: Timers,
): CaptureHoldFollower {
  const changeListeners: (() => void)[] = [];
  const statusListeners: (() => void)[] = [];
  let following: ChildProcess | null = null;
  /** True at first: without a capture process, nothing is held. */
  let hasSaid = true;
  let resumesInHand = 0;
  let isAStatusOwed = false;
  let lastTold = '';
  let isALookOwed = false;

  function now(): HeldByTheCapture {
    if (!hasSaid || resumesInHand > 0 || isAStatusOwed) return { said: false };
    const status = latestStatus();
    return {
      said: true,
      recording: status.phase === 'idle' ? null : status.recording,
      pid: following?.processId() ?? null,
      broadcasting: countsAsBroadcastingBy(status),
    };
  }

  /** Put off until the capture watch, which hears each message later, has kept the status. */
  function lookAgain(): void {
    if (isALookOwed) return;
    isALookOwed = true;
    timers.after(0, () => {
      isALookOwed = false;
      const held = JSON.stringify(now());
      if (held === lastTold) return;
      lastTold = held;
      for (const listener of changeListeners) listener();
    });
  }

  function hasSaidIt(): void {
    hasSaid = true;
    isAStatusOwed = false;
    lookAgain();
  }

  return {
    follow(capture) {
      following = capture;
      hasSaid = false;
      isAStatusOwed = false;
      lookAgain();
      capture.on('message', (message) => {
        if (capture !== following || !saysWhatItHolds(message)) return;
        hasSaidIt();
        timers.after(0, () => {
          for (const listener of statusListeners) listener();
        });
      });
      capture.on('exit', () => {
        if (capture !== following) return;
        following = null;
        hasSaidIt();
      });
    },
    resumeAsked() {
      resumesInHand += 1;
      lookAgain();
    },
    resumeAnswered(isTaken) {
      resumesInHand -= 1;
      if (isTaken) isAStatusOwed = true;
      lookAgain();
    },
    now,
    onChange: (listener) => void changeListeners.push(listener),
    onStatus: (listener) => void statusListeners.push(listener),
  };
}

function saysWhatItHolds(message: unknown): boolean {
  if (!isARecord(message)) return false;
  const { kind, ok, status } = message;
  return kind === 'status' || (kind === 'answer' && ok === true && isARecord(status));
}

/** A room only recorded counts too: no send may take the line from its meeting. */
function countsAsBroadcastingBy({ phase, answerWanted, sendingToWowza }: CaptureStatus): boolean {
  if (phase === 'resuming') return answerWanted === null || sendingToWowza;
  return phase !== 'idle';
}
