/** This device's recordings, read whenever they may have changed. */
import type { Controller } from '../controller.ts';
import type { HeldRecordings } from '../controllerState.ts';
import { letItBeDoneAgain } from '../decisions/tries.ts';
import { recordingsHaveChanged } from './afterRecordings.ts';

const AGAIN_AFTER_MILLISECONDS = 2000;

/** Tried again for as long as it fails. */
export async function readTheRecordings(controller: Controller): Promise<void> {
  const { held, parts } = controller;
  const recordings: HeldRecordings = held.recordings;
  if (parts.capture === null) return;
  recordings.reads += 1;
  const read = recordings.reads;
  const wasIdle = held.status.phase === 'idle';
  try {
    const list = await parts.capture.recordings();
    if (held.ended || read < recordings.taken) return;
    recordings.taken = read;
    recordings.list = list;
  } catch {
    if (held.ended || read !== recordings.reads) return;
    parts.timers.after(AGAIN_AFTER_MILLISECONDS, () => {
      if (!held.ended && read === recordings.reads) void readTheRecordings(controller);
    });
    return;
  }
  recordingsHaveChanged(controller);
  if (wasIdle && held.status.phase === 'idle') decideOnThem(controller);
  controller.changed();
}

/** The capture is busy: they are decided on once they were read with it idle again. */
export function decideOnNoneOfThem({ held }: Controller): void {
  const recordings: HeldRecordings = held.recordings;
  recordings.toDecideOn = null;
  recordings.unfinishedSeen = new Set();
  recordings.awaitedAfterALoss = false;
}

/** A capture that crashed takes a moment until it says what it holds, and no other meeting is to begin. */
export function awaitThemAfterALoss({ held }: Controller, areAwaited: boolean): void {
  const recordings: HeldRecordings = held.recordings;
  recordings.awaitedAfterALoss = areAwaited;
}

/** What vorbels said until now says nothing of them any more. */
export function judgeThemByANewRow({ held }: Controller): void {
  const recordings: HeldRecordings = held.recordings;
  recordings.generation += 1;
}

function decideOnThem(controller: Controller): void {
  const { held, parts } = controller;
  const recordings: HeldRecordings = held.recordings;
  const unfinished = recordings.list
    .filter(({ council, over }) => council === parts.council && !over)
    .map(({ id }) => id);
  if (unfinished.some((id) => !recordings.unfinishedSeen.has(id))) {
    judgeThemByANewRow(controller);
    letItBeDoneAgain(controller);
  }
  recordings.unfinishedSeen = new Set(unfinished);
  recordings.toDecideOn = recordings.list;
  recordings.awaitedAfterALoss = false;
}
