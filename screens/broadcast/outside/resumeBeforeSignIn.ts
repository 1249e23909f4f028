/**
 * Resumes the latest unfinished recording while nobody is signed in or vorbels can't be reached, so
 * that the room goes on being recorded. After the sign-in, the broadcast controller does this. Each
 * learns from the broadcast memory what the other has asked for.
 */
import type { Recording } from '../../../protocol/finishProtocol.ts';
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

/** Any other state of the session counts as signed out. */
export type SessionWord = 'checking' | 'unreachable' | 'signedIn' | 'signedOut';

export type ResumeBeforeSignInParts = {
  /** The capture of the installed app, as a browser keeps no recordings. */
  capture: DeviceCapture | null;
  memory: BroadcastMemory;
  currentSessionToken(): Promise<string | null>;
  vorbelsBaseAddress(): string;
  timers: Timers;
  /** The time of day, which can be set back. */
  now(): number;
  monotonicNow(): number;
  onActive(listener: () => void): () => void;
};

export type ResumeBeforeSignIn = Readable<ResumedBeforeSignIn> & {
  sessionIs(session: SessionWord): void;
  end(): void;
};

/** `refusal` is the capture's own sentence for the officer. */
export type ResumedBeforeSignIn = { gaveUp: boolean; refusal: string | null };

/** If the session is checked within this time, the controller takes over. */
const FIRST_LOOK_AFTER_MILLISECONDS = 2000;
const LOOKED_AGAIN_AFTER_MILLISECONDS = 2000;
/** After going on for this long, a recording's earlier tries no longer count. */
const HELD_FOR_MILLISECONDS = 60_000;
const TRIES_AT_MOST = 3;
const UNANSWERED_AT_MOST = 1;

/**
 * What this module is doing:
 *
 *     waiting  until the next look, or until the capture should have answered
 *     looking  finding out who is signed in, and which recording could be resumed
 *     resting  nothing can be resumed, or somebody is signed in and the controller does it
 *     watching the capture is busy, perhaps with a recording that was resumed from here
 *     ended    nothing happens any more
 *
 * A look whose state was replaced by another one stops at its next wait.
 */
type Doing =
  | { readonly is: 'waiting'; cancel(): void }
  | { readonly is: 'looking' }
  | { readonly is: 'resting' }
  | { readonly is: 'watching'; readonly broughtBack: { recording: string; since: number } | null }
  | { readonly is: 'ended' };

const NOTHING_TOLD: ResumedBeforeSignIn = { gaveUp: false, refusal: null };

export function createResumeBeforeSignIn(parts: ResumeBeforeSignInParts): ResumeBeforeSignIn {
  const { capture, memory, timers } = parts;
  let doing: Doing = { is: 'resting' };
  let session: SessionWord = 'checking';
  /**
   * This is by the monotonic clock, as the time of day is often corrected just after the computer
   * starts.
   */
  let checkBeganAt = parts.monotonicNow();
  const tries = new Map<string, number>();
  const unanswered = new Map<string, number>();
  /** True when the capture has accepted the resume but has not been busy since. */
  let wasAnswered = false;
  let told = NOTHING_TOLD;
  const shown = createStore(told);

  function become(next: Doing): void {
    if (doing.is === 'waiting') doing.cancel();
    doing = next;
  }

  /** While the session is being checked, giving up isn't shown, as the controller may take over. */
  function tell(now: Partial<ResumedBeforeSignIn>): void {
    told = { ...told, ...now };
    const gaveUp = told.gaveUp && session !== 'checking';
    const before = shown.state();
    if (gaveUp === before.gaveUp && told.refusal === before.refusal) return;
    shown.set({ ...told, gaveUp });
  }

  function lookIn(milliseconds: number): void {
    if (doing.is === 'watching' || doing.is === 'ended') return;
    if (capture === null || session === 'signedIn') become({ is: 'resting' });
    else {
      const cancel = timers.after(milliseconds, () => void lookNow(capture));
      become({ is: 'waiting', cancel });
    }
  }

  function lookAfresh(): void {
    const sinceTheCheck = parts.monotonicNow() - checkBeganAt;
    const isUnreachable = session === 'unreachable';
    lookIn(isUnreachable ? 0 : Math.max(0, FIRST_LOOK_AFTER_MILLISECONDS - sinceTheCheck));
  }

  async function lookNow(of: DeviceCapture): Promise<void> {
    const thisLook: Doing = { is: 'looking' };
    const isStillWanted = () => doing === thisLook;
    become(thisLook);
    await look(of, isStillWanted);
    if (isStillWanted()) become({ is: 'resting' });
  }

  /**
   * Gives null when this look is over, for example because the capture can't list its recordings
   * yet.
   */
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
      if (wasAnswered) tell({ gaveUp: true });
      else lookIn(LOOKED_AGAIN_AFTER_MILLISECONDS);
      return null;
    }
  }

  async function look(of: DeviceCapture, isStillWanted: () => boolean): Promise<void> {
    const token = await parts.currentSessionToken().catch(() => null);
    if (!isStillWanted()) return;
    const mayBeSignedIn = token !== null && (session === 'checking' || session === 'unreachable');
    // Without a sign-in, only a recording that was made without Ondraval may go on.
    const isAllowed = ({ made }: Recording) => mayBeSignedIn || made === 'recordedWithoutOndraval';
    if (!mayBeSignedIn) {
      const latest = await latestOf(of, isStillWanted);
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
        wasAnswered = true;
        countOne(tries, pending.recording);
      } else if (countOne(unanswered, pending.recording) > UNANSWERED_AT_MOST) {
        tell({ gaveUp: true });
        return;
      }
    }

    const latest = await latestOf(of, isStillWanted);
    if (latest === null) return;
    const { recording } = latest;
    if (recording === null || !isAllowed(recording) || memory.stoppedHere.has(recording.id)) {
      tell({ refusal: null });
    } else if ((tries.get(recording.id) ?? 0) >= TRIES_AT_MOST) tell({ gaveUp: true });
    else await ask(of, recording.id);
  }

  async function ask(of: DeviceCapture, recording: string): Promise<void> {
    const asked = { recording, askedAt: parts.monotonicNow(), answeredAt: null as number | null };
    memory.startAskedBeforeSignIn = asked;
    tell({ refusal: null });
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
        if (doing.is === 'waiting') become({ is: 'resting' });
      } else if (message !== '') {
        memory.refusedAfterTheWait = { recording, message };
      }
      tell({ refusal: message || null });
    }
  }

  function take({ phase, recording, ended }: DeviceCaptureStatus): void {
    if (doing.is === 'ended') return;
    let pending = memory.startAskedBeforeSignIn;
    if (pending && millisecondsLeftOfTheWait(pending, parts.monotonicNow()) === 0) pending = null;
    if (pending === null || phase !== 'idle' || ended !== null)
      memory.startAskedBeforeSignIn = null;
    const before = doing.is === 'watching' ? doing.broughtBack : null;

    if (phase !== 'idle') {
      wasAnswered = false;
      for (const id of [pending?.recording, recording]) unanswered.delete(id ?? '');
      if (phase === 'live') tries.delete(recording ?? '');
      const now = pending && { recording: pending.recording, since: parts.now() };
      become({ is: 'watching', broughtBack: phase === 'live' ? null : (now ?? before) });
      tell(NOTHING_TOLD);
      return;
    }
    if (doing.is === 'watching') {
      if (before && parts.now() - before.since >= HELD_FOR_MILLISECONDS) {
        tries.delete(before.recording);
      } else if (before) countOne(tries, before.recording);
      become({ is: 'resting' });
      lookAfresh();
    }
    if (pending !== null && ended !== null) {
      countOne(tries, pending.recording);
      lookIn(LOOKED_AGAIN_AFTER_MILLISECONDS);
    }
  }

  const subscriptions: (Promise<() => void> | (() => void))[] = [];
  if (capture !== null) {
    let isHeard = false;
    const hear = (status: DeviceCaptureStatus) => {
      isHeard = true;
      take(status);
    };
    subscriptions.push(capture.onStatus(hear), parts.onActive(lookAfresh));
    // A status that was pushed in the meantime is newer.
    ignoringFailure(capture.status().then((first) => (isHeard ? undefined : hear(first))));
  }
  lookAfresh();

  return {
    state: shown.state,
    subscribe: shown.subscribe,
    sessionIs(next) {
      if (next === session) return;
      const before = session;
      session = next;
      if (next === 'checking') checkBeganAt = parts.monotonicNow();
      if (next === 'checking' && before === 'unreachable') {
        // The officer has pressed Try again.
        tries.clear();
        unanswered.clear();
        tell({ gaveUp: false });
      } else tell(next === 'checking' || next === 'unreachable' ? {} : NOTHING_TOLD);
      lookAfresh();
    },
    end() {
      become({ is: 'ended' });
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
