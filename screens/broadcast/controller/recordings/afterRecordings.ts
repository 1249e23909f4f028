/** Chooses which of this device's recordings the officer sees, and which of them need a look. */
import type { Recording } from '../../../../protocol/finishProtocol.ts';
import { sendingForTheOfficer } from '../../words/sending.ts';
import type { Controller } from '../controller.ts';
import { noteWhetherItIsSaved } from '../known/afterThePanel.ts';
import { noteWhatIsBeingSent, noteWhetherKnown } from '../known/recordings.ts';

/** Call this whenever the list has been read. */
export function recordingsHaveChanged(controller: Controller): void {
  noteWhatIsBeingSent(controller.known.recordings, controller.parts.monotonicNow());
  askAboutTheCouncils(controller);
  noteWhetherItIsSaved(controller.known.after, controller.known.recordings.list);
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
    isForAPersonToDecide(recording, council) || sendingForTheOfficer(recording) === 'cannotBeJoined'
  );
}

/**
 * Whether nothing more becomes of it without a person. A recording whose join is still to be tried
 * again isn't one: taken off the list, it would be removed without ever being sent.
 */
export function isForAPersonToDecide(recording: Recording, council: string): boolean {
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

export function councilsNotKnown({ recordings }: Controller['known']): ReadonlySet<string> {
  return new Set(
    [...recordings.councils].flatMap(([council, known]) => (known === false ? council : [])),
  );
}

/** A recording that belongs to no broadcast may name a council that vorbels doesn't know. */
function askAboutTheCouncils(controller: Controller): void {
  const { known, parts } = controller;
  for (const { council, made } of known.recordings.list) {
    if (
      made === 'broadcast' ||
      council === parts.council ||
      known.recordings.councils.has(council)
    ) {
      continue;
    }
    noteWhetherKnown(known.recordings, council, 'asking');
    void askAboutOne(controller, council);
  }
}

async function askAboutOne(controller: Controller, council: string): Promise<void> {
  const isKnown = await controller.parts.vorbels.isKnownCouncil(council).catch(() => null);
  noteWhetherKnown(controller.known.recordings, council, isKnown);
  controller.changed();
}
