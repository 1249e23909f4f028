/**
 * Which recording the capture process holds and whether it counts as broadcasting, so that the
 * finishing never touches a recording under way. Neither is known from the start of a capture
 * process until its first status, nor while a meeting is being carried on.
 */
import { NOT_CAPTURING, type CaptureStatus } from '../../../protocol/captureProtocol.ts';
import type { HeldByTheCapture } from '../../../protocol/finishProtocol.ts';
import type { ChildProcess } from '../runtime/desktopRuntime.ts';

export type CaptureHold = {
  captureBegan(capture: ChildProcess): void;
  captureEnded(): void;
  says(status: CaptureStatus): void;
  /**
   * Passes a `resume` on. What is held is not known until it is answered and a status has followed.
   */
  aroundAResume<Answer extends { ok: boolean }>(resume: () => Promise<Answer>): Promise<Answer>;
  now(): HeldByTheCapture;
};

export function createCaptureHold(changed: () => void): CaptureHold {
  let capture: ChildProcess | null = null;
  let status = NOT_CAPTURING;
  /**
   * Whether the capture process has said what it holds. True at first: without a process, nothing
   * is held.
   */
  let hasSaid = true;
  let resumesInHand = 0;
  let lastTold = '';

  function now(): HeldByTheCapture {
    if (!hasSaid || resumesInHand > 0) return { said: false };
    return {
      said: true,
      recording: status.phase === 'idle' ? null : status.recording,
      pid: capture?.processId() ?? null,
      broadcasting: countsAsBroadcastingBy(status),
    };
  }

  /**
   * Looks only once everything that happens at this moment is done: a capture that ends is followed
   * at once by the next, and the finishing must not take the meeting between them for one that is
   * over.
   */
  function lookAgain(): void {
    queueMicrotask(() => {
      const held = JSON.stringify(now());
      if (held === lastTold) return;
      lastTold = held;
      changed();
    });
  }

  return {
    captureBegan(begun) {
      capture = begun;
      hasSaid = false;
      lookAgain();
    },
    captureEnded() {
      capture = null;
    },
    says(said) {
      status = said;
      hasSaid = true;
      lookAgain();
    },
    async aroundAResume(resume) {
      resumesInHand += 1;
      lookAgain();
      try {
        const answer = await resume();
        if (answer.ok) hasSaid = false;
        return answer;
      } finally {
        resumesInHand -= 1;
        lookAgain();
      }
    },
    now,
  };
}

/**
 * A room that is recorded without a broadcast counts too: no upload may slow down its meeting's
 * line.
 */
function countsAsBroadcastingBy({ phase, answerWanted, sendingToWowza }: CaptureStatus): boolean {
  if (phase === 'resuming') return answerWanted === null || sendingToWowza;
  return phase !== 'idle';
}
