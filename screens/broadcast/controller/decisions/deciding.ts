/** Makes the decision about this device's recordings, and acts on each decision once. */
import type { Recording } from '../../../../protocol/finishProtocol.ts';
import { keepTheDecision, markAsDone } from '../known/decisions.ts';
import {
  carryOnTheBroadcast,
  checkTheLostMeetingIsLive,
  finishTheRecording,
  resumeQuietly,
} from '../steps/lostBroadcast.ts';
import type { Controller } from '../controller.ts';
import { decideOnTheRecordings, type RecordingsDecision } from './decideOnTheRecordings.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';
import { every } from '../../../../tools/timers.ts';
import { readTheRowQuietly } from '../atVorbels/row.ts';

const ROW_READ_AGAIN_AFTER_MILLISECONDS = 5000;

/** A new decision is made whenever one of its facts has changed. */
export function watchesForADecision(controller: Controller): Watch[] {
  const { known, parts } = controller;
  const { memory, timers } = parts;
  return [
    {
      key: () =>
        [
          known.status.phase,
          known.status.council,
          known.status.recording,
          known.status.answerWanted !== null,
          known.recordings.toDecideOn === null ? null : known.recordings.taken,
          isTheRowFresh(known) ? known.row.taken : null,
          memory.stoppedHere.size,
          known.decisions.asked,
        ].join(' '),
      begin: () => decide(controller),
    },
    {
      key: () => whileSo(needsAFreshRow(controller)),
      begin() {
        readTheRowQuietly(controller);
        return every(timers, ROW_READ_AGAIN_AFTER_MILLISECONDS, () =>
          readTheRowQuietly(controller),
        );
      },
    },
  ];
}

function decide({ known, parts }: Controller): void {
  const decision = decideOnTheRecordings({
    council: parts.council,
    status: known.status,
    recordings: known.recordings.toDecideOn,
    row: isTheRowFresh(known) ? known.row.now : null,
    now: parts.now(),
    alreadyTried: known.decisions.alreadyTried,
    stoppedHere: parts.memory.stoppedHere,
    notFinished: known.decisions.notFinished,
  });
  keepTheDecision(known.decisions, decision);
}

/** A row that was asked for before the recordings were known may be older than the broadcast. */
function isTheRowFresh({ row, recordings }: Controller['known']): boolean {
  return row.now !== null && row.generation === recordings.generation;
}

/** Only vorbels's present answer tells whether an unfinished broadcast may go on. */
function needsAFreshRow({ known, parts }: Controller): boolean {
  const isWaiting = (known.recordings.toDecideOn ?? []).some(
    ({ council, over, made }) =>
      council === parts.council && !over && made !== 'recordedWithoutOndraval',
  );
  return isWaiting && !isTheRowFresh(known);
}

export function watchForWhatWasDecided(controller: Controller): Watch {
  const { known } = controller;
  return {
    key: () =>
      [
        known.decisions.made,
        known.decisions.lastDone,
        known.status.phase,
        known.steps.now === null,
        known.anotherSystem.holds,
      ].join(' '),
    begin: () => actOnTheDecision(controller),
  };
}

function actOnTheDecision(controller: Controller): void {
  const { known } = controller;
  const decision = known.decisions.last;
  if (known.steps.now !== null || !asksForSomething(decision)) return;
  const recording: Recording | null = decision.recording;
  const wouldTakeTheRoom =
    decision.do === 'carryOn' || (decision.do === 'waitForTheAnswer' && recording !== null);
  if (known.anotherSystem.holds && wouldTakeTheRoom) return;
  if (known.status.phase !== (recording === null ? 'resuming' : 'idle')) return;

  const key = `${decision.do} ${recording?.id ?? known.status.recording ?? ''}`;
  if (!markAsDone(known.decisions, key)) return;
  switch (decision.do) {
    case 'carryOn':
      if (recording?.made === 'recordedWithoutOndraval')
        resumeQuietly(controller, recording, false);
      else void carryOnTheBroadcast(controller, recording);
      break;
    case 'waitForTheAnswer':
      if (recording === null) void checkTheLostMeetingIsLive(controller);
      else resumeQuietly(controller, recording, true);
      break;
    case 'finish':
      void finishTheRecording(controller, decision.recording, decision.because);
      break;
  }
}

type ToActOn = Exclude<RecordingsDecision, { do: 'nothing' } | { do: 'ask' }>;

function asksForSomething(decision: RecordingsDecision): decision is ToActOn {
  if (decision.do === 'nothing' || decision.do === 'ask') return false;
  return decision.do !== 'waitForTheAnswer' || decision.recording === null || decision.recordAgain;
}
