/** This device's recordings, read whenever they may have changed. */
import type { Controller } from '../controller.ts';
import { letItBeDoneAgain } from '../known/decisions.ts';
import { askForTheRecordings, decideOnThem, keepTheRecordings } from '../known/recordings.ts';
import { recordingsHaveChanged } from './afterRecordings.ts';

const AGAIN_AFTER_MILLISECONDS = 2000;

/** Tried again for as long as it fails. */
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
