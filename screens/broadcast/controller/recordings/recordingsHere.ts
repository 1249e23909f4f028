/** This device's recordings, read whenever they may have changed. */
import type { Controller } from '../controller.ts';
import type { HeldRecordings } from '../known/known.ts';
import { letItBeDoneAgain } from '../known/decisions.ts';
import { recordingsHaveChanged } from './afterRecordings.ts';

const AGAIN_AFTER_MILLISECONDS = 2000;

/** Tried again for as long as it fails. */
export async function readTheRecordings(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  const recordings: HeldRecordings = known.recordings;
  if (parts.capture === null) return;
  recordings.reads += 1;
  const read = recordings.reads;
  const wasIdle = known.status.phase === 'idle';
  try {
    const list = await parts.capture.recordings();
    if (known.ended || read < recordings.taken) return;
    recordings.taken = read;
    recordings.list = list;
  } catch {
    if (known.ended || read !== recordings.reads) return;
    parts.timers.after(AGAIN_AFTER_MILLISECONDS, () => {
      if (!known.ended && read === recordings.reads) void readTheRecordings(controller);
    });
    return;
  }
  recordingsHaveChanged(controller);
  if (wasIdle && known.status.phase === 'idle') decideOnThem(controller);
  controller.changed();
}

/** The capture is busy: they are decided on once they were read with it idle again. */
export function decideOnNoneOfThem({ known }: Controller): void {
  const recordings: HeldRecordings = known.recordings;
  recordings.toDecideOn = null;
  recordings.unfinishedSeen = new Set();
  recordings.awaitedAfterALoss = false;
}

/** A capture that crashed takes a moment until it says what it holds, and no other meeting is to begin. */
export function awaitThemAfterALoss({ known }: Controller, areAwaited: boolean): void {
  const recordings: HeldRecordings = known.recordings;
  recordings.awaitedAfterALoss = areAwaited;
}

/** What vorbels said until now says nothing of them any more. */
export function judgeThemByANewRow({ known }: Controller): void {
  const recordings: HeldRecordings = known.recordings;
  recordings.generation += 1;
}

function decideOnThem(controller: Controller): void {
  const { known, parts } = controller;
  const recordings: HeldRecordings = known.recordings;
  const unfinished = recordings.list
    .filter(({ council, over }) => council === parts.council && !over)
    .map(({ id }) => id);
  if (unfinished.some((id) => !recordings.unfinishedSeen.has(id))) {
    judgeThemByANewRow(controller);
    letItBeDoneAgain(known.decisions);
  }
  recordings.unfinishedSeen = new Set(unfinished);
  recordings.toDecideOn = recordings.list;
  recordings.awaitedAfterALoss = false;
}
