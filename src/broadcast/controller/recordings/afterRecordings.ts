/** This device's recordings as the officer is shown them: which, in what order, and what needs a look. */
import type { Recording } from '../../../../protocol/finishProtocol.ts';
import type { Controller } from '../controller.ts';
import type { Held } from '../controllerState.ts';
import { noteWhatIsBeingSent } from './sendingNotices.ts';

/** Call it whenever the list has been read. */
export function recordingsHaveChanged(controller: Controller): void {
  noteWhatIsBeingSent(controller);
  askAboutTheCouncils(controller);
  const { after } = controller.held;
  if (after?.shows === 'stopped') noteThatItIsSaved(controller.held, after.stopped.recording);
}

export function recordingsToList(
  recordings: readonly Recording[],
  council: string,
  councilsNotKnown: ReadonlySet<string>,
  first: string | null,
): Recording[] {
  const shown = recordings.filter(
    (recording) =>
      !recording.setAside &&
      (recording.council === council ||
        (recording.made !== 'broadcast' && councilsNotKnown.has(recording.council))),
  );
  const one = new Map(shown.map((recording) => [recording.id, recording]));
  return [...one.values()].sort(
    (a, b) => Number(b.id === first) - Number(a.id === first) || b.beganAt - a.beganAt,
  );
}

export function recordingNeedsALook(recording: Recording, council: string): boolean {
  return (
    recording.council !== council ||
    ['held', 'refused', 'cannotBeJoined'].includes(recording.sending) ||
    isItsMeetingMissing(recording)
  );
}

export function isItsMeetingMissing({ sending, made, refusedBecause }: Recording): boolean {
  return (
    sending === 'noMeeting' ||
    (made !== 'broadcast' && sending === 'refused' && refusedBecause === 'noSuchMeeting')
  );
}

export function councilsNotKnown({ councilsKnown }: Held): ReadonlySet<string> {
  return new Set(
    [...councilsKnown].flatMap(([council, known]) => (known === false ? council : [])),
  );
}

/** The stopped summary ticks it off. */
export function noteThatItIsSaved(held: Held, recording: string | null): void {
  const { after } = held;
  if (after?.shows !== 'stopped' || after.stopped.recordingSaved !== 'waiting') return;
  if (!held.recordings.some(({ id, over }) => over && id === recording)) return;
  held.after = { ...after, stopped: { ...after.stopped, recordingSaved: 'confirmed' } };
}

/** A recording of no broadcast may be of a council that vorbels doesn't know. */
function askAboutTheCouncils(controller: Controller): void {
  const { held, parts } = controller;
  for (const { council, made } of held.recordings) {
    if (made === 'broadcast' || council === parts.council || held.councilsKnown.has(council)) {
      continue;
    }
    held.councilsKnown.set(council, 'asking');
    void askAboutOne(controller, council);
  }
}

async function askAboutOne({ held, parts, changed }: Controller, council: string): Promise<void> {
  const isKnown = await parts.vorbels.isKnownCouncil(council).catch(() => null);
  // Without an answer it is asked about again when the list next changes.
  if (isKnown === null) held.councilsKnown.delete(council);
  else held.councilsKnown.set(council, isKnown);
  changed();
}
