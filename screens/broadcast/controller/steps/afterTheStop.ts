/** Gathers what the stopped summary shows, and asks vorbels and this device to confirm it. */
import {
  afterStopIsForThisStop,
  afterStopSaysNothingArriving,
} from '../../../vorbels/broadcasts/afterStop.ts';
import { liveMeetingId, preparedMeetingId } from '../../../../protocol/controlRow.ts';
import { every } from '../../../../tools/timers.ts';
import type { StopToShow } from '../broadcastMemory.ts';
import type { Controller } from '../controller.ts';
import type { StoppedSummaryFacts } from '../controllerState.ts';
import {
  fillInTheSummary,
  noteWhetherItIsSaved,
  showTheStoppedSummary,
} from '../known/afterThePanel.ts';
import { noteTheTry } from '../known/decisions.ts';
import { judgeThemByANewRow } from '../known/recordings.ts';
import { theStopOwed } from '../owedStop.ts';
import { readTheRow } from '../atVorbels/row.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';

type WhatStopped = StopToShow & {
  /** Missing for a recording that vorbels never knew about. */
  stopTaken?: 'confirmed' | 'notConfirmed';
  recordedOnly?: true;
};

const LOOKED_EVERY_MILLISECONDS = 5000;
const LOOKED_FOR_MILLISECONDS = 75_000;
/** A loss up to this long is called the last few seconds. */
const LAST_MOMENT_SECONDS = 10;
const SAVED_WITHIN_MILLISECONDS = 10_000;

export function showTheStopped(controller: Controller, stopped: WhatStopped): void {
  const { known, parts } = controller;
  const { capture } = parts;
  const { recording, recordedOnly = false, stopTaken = 'notConfirmed' } = stopped;
  const kept = recordedOnly ? null : (capture?.stopKeptByTheRelay?.() ?? null);
  const lostSeconds = (!recordedOnly && capture?.lostSeconds?.()) || 0;
  showTheFacts(controller, {
    meetingId: stopped.meetingId,
    meetingTitle: stopped.meetingTitle,
    recording,
    recordedSeconds: (recording && known.after.recordedSeconds.get(recording)) || null,
    stopTaken,
    nothingArriving: recordedOnly ? 'notConfirmed' : 'waiting',
    playerFinished: recordedOnly ? 'notConfirmed' : 'waiting',
    recordingSaved: 'waiting',
    recordedOnly,
    startedAtVorbelsMs: recordedOnly ? null : known.row.startedAtVorbelsMs,
    stoppedAtClock: parts.now(),
    ...(kept === null ? {} : { relayCopy: kept ? 'confirmed' : 'notConfirmed' }),
    ...(!recordedOnly && capture?.relayCopyStopped?.() ? { relayCopyStopped: true } : {}),
    ...(lostSeconds > LAST_MOMENT_SECONDS && { lostSeconds }),
  });
}

export type StopFromAnotherSystem = Pick<
  StoppedSummaryFacts,
  'meetingId' | 'meetingTitle' | 'stopTaken' | 'startedAtVorbelsMs'
>;

/** This device's unfinished recordings of the council are not carried on after such a stop. */
export function showTheStopFromAnotherSystem(
  controller: Controller,
  stopped: StopFromAnotherSystem,
): void {
  const { known, parts } = controller;
  const unfinished = known.recordings.list.filter(
    ({ council, over }) => council === parts.council && !over,
  );
  noteTheTry(known.decisions, ...unfinished.map(({ id }) => id));
  judgeThemByANewRow(known.recordings);
  showTheFacts(controller, {
    ...stopped,
    recording: null,
    recordedSeconds: null,
    nothingArriving: 'waiting',
    playerFinished: 'waiting',
    recordingSaved: 'notConfirmed',
    recordedOnly: false,
    stoppedAtClock: parts.now(),
    fromAnotherSystem: true,
  });
}

/** Whoever told vorbels of the Stop in the end, the summary no longer says that it has none. */
export function watchForAStopToldLater(controller: Controller): Watch {
  const { known } = controller;
  const toldLater = () => {
    const { panel } = known.after;
    if (panel?.shows !== 'stopped' || panel.stopped.recordedOnly) return null;
    const isToldNow = panel.stopped.stopTaken !== 'confirmed' && theStopOwed(controller) === null;
    return isToldNow ? panel.stopped : null;
  };
  return {
    key: () => whileSo(toldLater() !== null),
    begin() {
      const stopped = toldLater();
      if (stopped === null) return;
      const again = { nothingArriving: 'waiting', playerFinished: 'waiting' } as const;
      showTheFacts(controller, { ...stopped, ...again, stopTaken: 'confirmed' });
    },
  };
}

function showTheFacts(controller: Controller, stopped: StoppedSummaryFacts): void {
  const { known, parts } = controller;
  if (known.ended) return;
  const shown = showTheStoppedSummary(known.after, stopped);
  const fill: Fill = (facts) => {
    const { panel } = known.after;
    const now = known.ended ? null : fillInTheSummary(known.after, shown, facts);
    if (known.after.panel !== panel) controller.changed();
    return now;
  };
  noteWhetherItIsSaved(known.after, known.recordings.list);
  if (stopped.recording === null) fill({ recordingSaved: 'notConfirmed' });
  else {
    const notSaved = () => void fill({ recordingSaved: 'notConfirmed' });
    parts.timers.after(SAVED_WITHIN_MILLISECONDS, notSaved);
  }
  if (stopped.stopTaken !== 'confirmed') fill({ nothingArriving: 'notConfirmed' });
  if (!stopped.recordedOnly) lookUntilAllIsKnown(controller, stopped, fill);
  controller.changed();
}

type Fill = (facts: Partial<StoppedSummaryFacts>) => StoppedSummaryFacts | null;

function lookUntilAllIsKnown(
  controller: Controller,
  { startedAtVorbelsMs, stoppedAtClock }: StoppedSummaryFacts,
  fill: Fill,
): void {
  const { parts } = controller;
  let isLooking = false;

  async function look(): Promise<void> {
    const facts = fill({});
    if (facts === null) {
      end();
      return;
    }
    if (facts.nothingArriving === 'waiting') {
      const seen = await parts.vorbels.readAfterStop().catch(() => null);
      const isConfirmed =
        seen !== null &&
        afterStopSaysNothingArriving(seen) &&
        afterStopIsForThisStop(seen, startedAtVorbelsMs, stoppedAtClock);
      if (isConfirmed) fill({ nothingArriving: 'confirmed' });
    }
    if (facts.playerFinished === 'waiting') {
      const row = await readTheRow(controller).catch(() => null);
      const isOver =
        row?.action === 'offline' && preparedMeetingId(row) === null && liveMeetingId(row) === null;
      if (isOver) fill({ playerFinished: 'confirmed' });
    }
    const now = fill({});
    if (now?.nothingArriving !== 'waiting' && now?.playerFinished !== 'waiting') end();
  }

  function lookOnce(): void {
    if (isLooking) return;
    isLooking = true;
    void look().finally(() => {
      isLooking = false;
    });
  }

  const cancelTheLooks = every(parts.timers, LOOKED_EVERY_MILLISECONDS, lookOnce);
  const cancelTheLimit = parts.timers.after(LOOKED_FOR_MILLISECONDS, () => {
    end();
    fill({ nothingArriving: 'notConfirmed', playerFinished: 'notConfirmed' });
  });
  function end(): void {
    cancelTheLooks();
    cancelTheLimit();
  }
  lookOnce();
}
