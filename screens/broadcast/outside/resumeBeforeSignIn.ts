/**
 * Takes the latest unfinished recording up again while nobody is signed in yet, or vorbels can't be
 * reached, so that the room goes on being recorded. Signed in, the broadcast controller does it, and
 * both know of each other's asks by the broadcast's memory.
 */
import type { Recording } from '../../../protocol/finishProtocol.ts';
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import type { DeviceCapture, DeviceCaptureStatus } from '../../capture/deviceCapture.ts';
import type { Timers } from '../../../tools/timers.ts';
import { createStore, type Readable } from '../../kit/state/store.ts';
import { ignoringFailure } from '../controller/controller.ts';
import {
  ANSWERED_WITHIN_MILLISECONDS,
  millisecondsLeftOfTheWait,
  type BroadcastMemory,
} from '../controller/broadcastMemory.ts';
import { latestUnfinishedRecording } from '../controller/decisions/decideOnTheRecordings.ts';

/** Every other word for a session counts as signed out. */
export type SessionWord = 'checking' | 'unreachable' | 'signedIn' | 'signedOut';

export type ResumeBeforeSignInParts = {
  /** This device's own: a browser keeps no recordings. */
  capture: DeviceCapture | null;
  memory: BroadcastMemory;
  currentSessionToken(): Promise<string | null>;
  vorbelsBaseAddress(): string;
  timers: Timers;
  /** The calendar clock. */
  now(): number;
  monotonicNow(): number;
  onActive(listener: () => void): () => void;
};

export type ResumeBeforeSignIn = Readable<ResumedBeforeSignIn> & {
  sessionIs(session: SessionWord): void;
  end(): void;
};

/** `refusal` is the capture's own sentence. */
export type ResumedBeforeSignIn = { gaveUp: boolean; refusal: string | null };

/** A session that is checked quickly leaves it to the controller. */
const FIRST_LOOK_AFTER_MILLISECONDS = 2000;
const LOOKED_AGAIN_AFTER_MILLISECONDS = 2000;
/** Long enough for its earlier tries not to count. */
const HELD_FOR_MILLISECONDS = 60_000;
const TRIES_AT_MOST = 3;
const UNANSWERED_AT_MOST = 1;

export function createResumeBeforeSignIn(parts: ResumeBeforeSignInParts): ResumeBeforeSignIn {
  const { capture, memory, timers } = parts;
  const tries = new Map<string, number>();
  const unanswered = new Map<string, number>();
  let status: DeviceCaptureStatus = NOT_CAPTURING;
  let isHeard = false;
  let session: SessionWord = 'checking';
  /** By the monotonic clock: the other is often set right just after the computer's start. */
  let checkBeganAt = parts.monotonicNow();
  /** The recording that a resume brought back, and since when. */
  let reached: { recording: string; since: number } | null = null;
  let wasAnsweredBefore = false;
  let gaveUp = false;
  let refusal: string | null = null;
  const shown = createStore<ResumedBeforeSignIn>({ gaveUp: false, refusal: null });
  let cancelTheLook: (() => void) | null = null;
  /** A look that was overtaken does nothing more. */
  let looks = 0;
  let hasEnded = false;

  function changed(): void {
    const isShown = gaveUp && session !== 'checking';
    const before = shown.state();
    if (isShown === before.gaveUp && refusal === before.refusal) return;
    shown.set({ gaveUp: isShown, refusal });
  }

  /** Signed in, it is the controller's. */
  function lookIn(milliseconds: number): void {
    cancelTheLook?.();
    looks += 1;
    if (hasEnded || capture === null || status.phase !== 'idle' || session === 'signedIn') return;
    const thisLook = looks;
    cancelTheLook = timers.after(milliseconds, () => void look(() => thisLook === looks));
  }

  function lookAfresh(): void {
    const sinceTheCheck = parts.monotonicNow() - checkBeganAt;
    const isUnreachable = session === 'unreachable';
    lookIn(isUnreachable ? 0 : Math.max(0, FIRST_LOOK_AFTER_MILLISECONDS - sinceTheCheck));
  }

  function giveUp(): void {
    gaveUp = true;
    changed();
  }

  /** Null when the look is over. The capture may not have said yet what it holds. */
  async function latestOf(
    of: DeviceCapture,
    isStillWanted: () => boolean,
  ): Promise<{ recording: Recording | null } | null> {
    try {
      const recordings = await of.recordings();
      if (!isStillWanted()) return null;
      return { recording: latestUnfinishedRecording(recordings, parts.now()) };
    } catch {
      if (!isStillWanted()) return null;
      if (wasAnsweredBefore) giveUp();
      else lookIn(LOOKED_AGAIN_AFTER_MILLISECONDS);
      return null;
    }
  }

  async function look(isStillWanted: () => boolean): Promise<void> {
    if (capture === null || !isStillWanted()) return;
    const token = await parts.currentSessionToken().catch(() => null);
    if (!isStillWanted()) return;
    const mayBeSignedIn = token !== null && (session === 'checking' || session === 'unreachable');
    // Without a sign-in, only what was recorded without Ondraval may go on.
    const isAllowed = ({ made }: Recording) => mayBeSignedIn || made === 'recordedWithoutOndraval';
    if (!mayBeSignedIn) {
      const latest = await latestOf(capture, isStillWanted);
      if (!latest?.recording || !isAllowed(latest.recording)) return;
    }

    const pending = memory.startAskedBeforeSignIn;
    if (pending !== null) {
      const left = millisecondsLeftOfTheWait(pending, parts.monotonicNow());
      if (left > 0) {
        lookIn(left);
        return;
      }
      memory.startAskedBeforeSignIn = null;
      if (pending.answeredAt !== null) {
        wasAnsweredBefore = true;
        countOne(tries, pending.recording);
      } else if (countOne(unanswered, pending.recording) > UNANSWERED_AT_MOST) {
        giveUp();
        return;
      }
    }

    const latest = await latestOf(capture, isStillWanted);
    if (latest === null) return;
    const { recording } = latest;
    if (recording === null || !isAllowed(recording) || memory.stoppedHere.has(recording.id)) {
      refusal = null;
      changed();
      return;
    }
    if ((tries.get(recording.id) ?? 0) >= TRIES_AT_MOST) giveUp();
    else await ask(capture, recording.id);
  }

  async function ask(of: DeviceCapture, recording: string): Promise<void> {
    const asked = { recording, askedAt: parts.monotonicNow(), answeredAt: null as number | null };
    memory.startAskedBeforeSignIn = asked;
    refusal = null;
    changed();
    lookIn(ANSWERED_WITHIN_MILLISECONDS);
    const isStillAsked = () => memory.startAskedBeforeSignIn === asked;
    try {
      await of.resume(recording, parts.vorbelsBaseAddress());
      asked.answeredAt = parts.monotonicNow();
      if (isStillAsked()) lookIn(ANSWERED_WITHIN_MILLISECONDS);
    } catch (failure) {
      asked.answeredAt = parts.monotonicNow();
      const message = failure instanceof Error ? failure.message : '';
      if (isStillAsked()) {
        memory.startAskedBeforeSignIn = null;
        cancelTheLook?.();
      } else if (message !== '') {
        memory.refusedAfterTheWait = { recording, message };
      }
      refusal = message || null;
      changed();
    }
  }

  function take(next: DeviceCaptureStatus): void {
    const wasIdle = status.phase === 'idle';
    isHeard = true;
    status = next;
    const isIdle = next.phase === 'idle';
    if (next.phase === 'live') {
      reached = null;
      if (next.recording !== null) tries.delete(next.recording);
    }
    let pending = memory.startAskedBeforeSignIn;
    if (pending && millisecondsLeftOfTheWait(pending, parts.monotonicNow()) === 0) {
      memory.startAskedBeforeSignIn = null;
      pending = null;
    }
    if (!isIdle) {
      wasAnsweredBefore = false;
      gaveUp = false;
      refusal = null;
      if (pending !== null) unanswered.delete(pending.recording);
      if (next.recording !== null) unanswered.delete(next.recording);
    }
    if (pending !== null && !isIdle) {
      memory.startAskedBeforeSignIn = null;
      reached = next.phase === 'live' ? null : { recording: pending.recording, since: parts.now() };
    } else if (pending !== null && next.ended !== null) {
      memory.startAskedBeforeSignIn = null;
      countOne(tries, pending.recording);
      lookIn(LOOKED_AGAIN_AFTER_MILLISECONDS);
      return;
    } else if (isIdle && reached !== null) {
      const { recording, since } = reached;
      reached = null;
      if (parts.now() - since >= HELD_FOR_MILLISECONDS) tries.delete(recording);
      else countOne(tries, recording);
    }
    changed();
    if (wasIdle !== isIdle) lookAfresh();
  }

  const subscriptions: (Promise<() => void> | (() => void))[] = [];
  if (capture !== null) {
    subscriptions.push(capture.onStatus(take), parts.onActive(lookAfresh));
    // One that was pushed meanwhile is newer.
    ignoringFailure(capture.status().then((first) => (isHeard ? undefined : take(first))));
  }
  lookAfresh();

  return {
    state: shown.state,
    subscribe: shown.subscribe,
    sessionIs(next) {
      if (next === session) return;
      if (next === 'checking') {
        checkBeganAt = parts.monotonicNow();
        // The officer pressed Try again.
        if (session === 'unreachable') {
          tries.clear();
          unanswered.clear();
          gaveUp = false;
        }
      }
      session = next;
      if (session !== 'checking' && session !== 'unreachable') {
        gaveUp = false;
        refusal = null;
      }
      changed();
      lookAfresh();
    },
    end() {
      hasEnded = true;
      looks += 1;
      cancelTheLook?.();
      for (const subscription of subscriptions) {
        ignoringFailure(Promise.resolve(subscription).then((stop) => stop()));
      }
    },
  };
}

function countOne(of: Map<string, number>, recording: string): number {
  const count = (of.get(recording) ?? 0) + 1;
  of.set(recording, count);
  return count;
}
