/** Makes the decision about this device's recordings, and acts on each one once. */
import type { Recording } from '../../../../protocol/finishProtocol.ts';
import {
  carryOnTheBroadcast,
  checkTheLostMeetingIsLive,
  finishTheRecording,
  resumeQuietly,
} from '../steps/lostBroadcast.ts';
import type { Controller } from '../controller.ts';
import { decideOnTheRecordings, type RecordingsDecision } from './decideOnTheRecordings.ts';

export function decide({ held, parts }: Controller): void {
  const { stoppedHere, stopsWaitedFor } = parts.memory;
  held.decisionsMade += 1;
  held.decision = decideOnTheRecordings({
    council: parts.council,
    status: held.status,
    recordings: held.recordingsToDecideOn,
    row: isTheRowFresh(held) ? held.row : null,
    now: parts.now(),
    alreadyTried: held.alreadyTried,
    stoppedHere: new Set([
      ...stoppedHere,
      ...[...stopsWaitedFor].flatMap(({ recording }) => recording ?? []),
    ]),
    notFinished: held.notFinished,
  });
}

/** A row asked for before a recording was known may be of the time before the broadcast. */
export function isTheRowFresh({
  row,
  rowGeneration,
  recordingsGeneration,
}: Pick<Controller['held'], 'row' | 'rowGeneration' | 'recordingsGeneration'>): boolean {
  return row !== null && rowGeneration === recordingsGeneration;
}

/** An unfinished broadcast can only be judged by what vorbels says now. */
export function needsAFreshRow({ held, parts }: Controller): boolean {
  const isWaiting = (held.recordingsToDecideOn ?? []).some(
    ({ council, over, made }) =>
      council === parts.council && !over && made !== 'recordedWithoutOndraval',
  );
  return isWaiting && !isTheRowFresh(held);
}

export function actOnTheDecision(controller: Controller): void {
  const { held } = controller;
  const { decision } = held;
  if (held.step !== null || held.stopAfterTheStep !== null || !asksForSomething(decision)) return;
  const recording: Recording | null = decision.recording;
  const wouldTakeTheRoom =
    decision.do === 'carryOn' || (decision.do === 'waitForTheAnswer' && recording !== null);
  if (held.anotherSystemHolds && wouldTakeTheRoom) return;
  if (held.status.phase !== (recording === null ? 'resuming' : 'idle')) return;

  const key = `${decision.do} ${recording?.id ?? held.status.recording ?? ''}`;
  if (key === held.lastDecisionDone) return;
  held.lastDecisionDone = key;
  switch (decision.do) {
    case 'carryOn':
      if (recording?.made === 'recordedWithoutOndraval')
        resumeQuietly(controller, recording, false);
      else void carryOnTheBroadcast(controller, recording, false);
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
