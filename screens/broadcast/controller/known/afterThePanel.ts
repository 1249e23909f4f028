/**
 * What the page shows after a broadcast is over: the stopped summary, or this device's recordings.
 */
import type { Recording } from '../../../../protocol/finishProtocol.ts';
import type { AfterThePanel, StoppedSummaryFacts } from '../controllerState.ts';

type Written = {
  panel: AfterThePanel | null;
  stopsShown: number;
  recordedSeconds: ReadonlyMap<string, number>;
};

export type ShownAfter = Readonly<Written>;

export function nothingAfterYet(): ShownAfter {
  return { panel: null, stopsShown: 0, recordedSeconds: new Map() };
}

/** Gives the summary's number, which `fillInTheSummary` asks for. */
export function showTheStoppedSummary(after: Written, stopped: StoppedSummaryFacts): number {
  after.stopsShown += 1;
  after.panel = { shows: 'stopped', stopped };
  return after.stopsShown;
}

/**
 * Fills in the facts that are still waiting. Gives the summary's facts, or null if it is no longer
 * shown.
 */
export function fillInTheSummary(
  after: Written,
  stopsShown: number,
  facts: Partial<StoppedSummaryFacts>,
): StoppedSummaryFacts | null {
  const { panel } = after;
  if (after.stopsShown !== stopsShown || panel?.shows !== 'stopped') return null;
  const stillWaiting = Object.entries(facts).filter(
    ([name]) => panel.stopped[name as keyof StoppedSummaryFacts] === 'waiting',
  );
  if (stillWaiting.length === 0) return panel.stopped;
  const stopped = { ...panel.stopped, ...Object.fromEntries(stillWaiting) };
  after.panel = { shows: 'stopped', stopped };
  return stopped;
}

/** Ticks off the recording in the summary once the list says that it is over, however late. */
export function noteWhetherItIsSaved(after: Written, recordings: readonly Recording[]): void {
  const { panel } = after;
  if (panel?.shows !== 'stopped' || panel.stopped.recordingSaved === 'confirmed') return;
  const { recording } = panel.stopped;
  if (!recordings.some(({ id, over }) => over && id === recording)) return;
  after.panel = { ...panel, stopped: { ...panel.stopped, recordingSaved: 'confirmed' } };
}

export function noteWhatWasRecorded(after: Written, recording: string, seconds: number): void {
  after.recordedSeconds = new Map([...after.recordedSeconds, [recording, seconds]]);
  const { panel } = after;
  if (panel?.shows !== 'stopped' || panel.stopped.recording !== recording) return;
  const stopped = { ...panel.stopped, recordedSeconds: panel.stopped.recordedSeconds ?? seconds };
  after.panel = { shows: 'stopped', stopped };
}

export function showTheRecordings(after: Written, first: string | null): void {
  after.panel = { shows: 'recordings', first, choosingFor: null };
}

/** `recording` is null once the meeting has been chosen. */
export function chooseTheMeetingOf(after: Written, recording: string | null): void {
  if (after.panel?.shows !== 'recordings') return;
  after.panel = { ...after.panel, choosingFor: recording };
}

export function showNothingAfter(after: Written): void {
  after.panel = null;
}
