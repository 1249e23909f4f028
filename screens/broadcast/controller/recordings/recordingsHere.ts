/** This device's recordings, read whenever they may have changed. */
import type { Controller } from '../controller.ts';
import { letItBeDoneAgain } from '../known/decisions.ts';
import {
  askForTheRecordings,
  awaitThemNoLonger,
  decideOnThem,
  keepTheRecordings,
} from '../known/recordings.ts';
import { recordingsHaveChanged } from './afterRecordings.ts';
import type { Watch } from '../../../kit/state/watches.ts';

const AWAITED_FOR_MILLISECONDS = 30_000;

const AGAIN_AFTER_MILLISECONDS = 2000;

/** A failed read is tried again until it succeeds. */
export async function readTheRecordings(controller: Controller): Promise<void> {
  const { known, parts } = controller;
  const { recordings } = known;
  if (parts.capture === null) return;
  const read = askForTheRecordings(recordings);
  const wasIdle = known.status.phase === 'idle';
  try {
    const list = await parts.capture.recordings();
    if (known.ended || read < recordings.taken) return;
    keepTheRecordings(recordings, read, list);
  } catch {
    if (known.ended || read !== recordings.reads) return;
    parts.timers.after(AGAIN_AFTER_MILLISECONDS, () => {
      if (!known.ended && read === recordings.reads) void readTheRecordings(controller);
    });
    return;
  }
  recordingsHaveChanged(controller);
  if (wasIdle && known.status.phase === 'idle' && decideOnThem(recordings, parts.council)) {
    letItBeDoneAgain(known.decisions);
  }
  controller.changed();
}

export function watchWhileTheyAreAwaited({ known, parts, changed }: Controller): Watch {
  const { recordings } = known;
  return {
    key: () => recordings.awaited,
    begin: () =>
      parts.timers.after(AWAITED_FOR_MILLISECONDS, () => {
        awaitThemNoLonger(recordings);
        changed();
      }),
  };
}
