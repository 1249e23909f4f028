/** What the page shows once a broadcast is over: the stopped summary, or this device's recordings. */
import type { Controller } from './controller.ts';
import type { StoppedSummaryFacts } from './controllerState.ts';
import type { HeldAfter } from './known/known.ts';

/** Gives the number by which later facts are filled in. */
export function showTheStoppedSummary({ known }: Controller, stopped: StoppedSummaryFacts): number {
  const after: HeldAfter = known.after;
  after.stopsShown += 1;
  after.panel = { shows: 'stopped', stopped };
  return after.stopsShown;
}

/** Fills in what still waits; gives the facts as they then stand, or null once others are shown. */
export function fillInTheSummary(
  { known, changed }: Controller,
  stopsShown: number,
  facts: Partial<StoppedSummaryFacts>,
): StoppedSummaryFacts | null {
  const after: HeldAfter = known.after;
  const { panel } = after;
  if (known.ended || after.stopsShown !== stopsShown || panel?.shows !== 'stopped') return null;
  const stillWaiting = Object.entries(facts).filter(
    ([name]) => panel.stopped[name as keyof StoppedSummaryFacts] === 'waiting',
  );
  if (stillWaiting.length === 0) return panel.stopped;
  const stopped = { ...panel.stopped, ...Object.fromEntries(stillWaiting) };
  after.panel = { shows: 'stopped', stopped };
  changed();
  return stopped;
}

/** The stopped summary ticks it off, once the list of recordings says so. */
export function noteWhetherItIsSaved({ known }: Controller): void {
  const after: HeldAfter = known.after;
  const { panel } = after;
  if (panel?.shows !== 'stopped' || panel.stopped.recordingSaved !== 'waiting') return;
  const { recording } = panel.stopped;
  if (!known.recordings.list.some(({ id, over }) => over && id === recording)) return;
  after.panel = { ...panel, stopped: { ...panel.stopped, recordingSaved: 'confirmed' } };
}

export function noteWhatWasRecorded(
  { known }: Controller,
  recording: string,
  seconds: number,
): void {
  const after: HeldAfter = known.after;
  after.recordedSeconds = new Map([...after.recordedSeconds, [recording, seconds]]);
  const { panel } = after;
  if (panel?.shows !== 'stopped' || panel.stopped.recording !== recording) return;
  const stopped = { ...panel.stopped, recordedSeconds: panel.stopped.recordedSeconds ?? seconds };
  after.panel = { shows: 'stopped', stopped };
}

export function showTheRecordings({ known }: Controller, first: string | null): void {
  const after: HeldAfter = known.after;
  after.panel = { shows: 'recordings', first, choosingFor: null };
}

/** Null once it is chosen. */
export function chooseTheMeetingOf({ known }: Controller, recording: string | null): void {
  const after: HeldAfter = known.after;
  if (after.panel?.shows === 'recordings') {
    after.panel = { ...after.panel, choosingFor: recording };
  }
}

export function showNothingAfter({ known }: Controller): void {
  const after: HeldAfter = known.after;
  after.panel = null;
}
