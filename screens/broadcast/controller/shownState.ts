/** What the Broadcast page is shown, made of what the controller holds. */
import { isOursAnd, type Controller } from './controller.ts';
import type { BroadcastControllerState, BroadcastStep } from './controllerState.ts';
import { questionFromTheDecision } from './decisions/captureQuestion.ts';
import {
  councilsNotKnown,
  recordingNeedsALook,
  recordingsToList,
} from './recordings/afterRecordings.ts';
import { sendingNotices } from './recordings/sendingNotices.ts';
import { transcriptionOn } from './atVorbels/switches.ts';

export function shownState(controller: Controller): BroadcastControllerState {
  const { held, parts } = controller;
  const { capture, council } = parts;
  const { status, given } = held;
  const after = held.after.panel;
  const decision = held.decision.last;
  const isBusy = status.phase !== 'idle';
  const notKnown = councilsNotKnown(held);
  const first = after?.shows === 'recordings' ? after.first : null;
  const afterRecordings = recordingsToList(held.recordings.list, council, notKnown, first);
  const stopAsked = given.stopAsked.asked && isBusy;
  return {
    canCapture: capture !== null,
    capture: status,
    captureHeard: capture === null || held.heard.first !== null,
    captureNotAnswering: held.heard.notAnswering && isBusy,
    captureMayBeStartedAgain: held.heard.mayBeStartedAgain && isBusy,
    canCheckTheNetwork: capture !== null && capture.testsTheNetwork !== false,
    fromABrowser: capture?.relayHoldsTheCredential === true,
    meetings: held.meetings.list,
    row: held.row.now,
    format: held.preparing.format,
    busy: busyWith(controller),
    problem: held.steps.problem,
    askingAbout: held.preparing.askingAbout,
    listenersCannotHear: held.row.listenersCannotHear,
    lostMeeting: decision.do === 'ask' ? decision.recording : null,
    question: questionFromTheDecision(decision, status),
    stopAsked,
    cancelAsked:
      stopAsked && status.phase === 'prepared' && capture?.asksToStopBeforeStart === true,
    sendingNotices: sendingNotices(controller),
    networkCheck: held.network.check,
    testingTheNetwork: held.network.testing,
    networkCheckProblem: held.network.problem,
    publicBroadcast: held.switches.publicBroadcast,
    transcription: { ...held.switches.transcription, on: transcriptionOn(controller) },
    pauseLine: isOursAnd(controller, status, 'live') ? held.pause.line : null,
    resumeOffered: held.pause.resumeOffered,
    after,
    afterRecordings,
    recordingsToLookAt: afterRecordings.filter((recording) =>
      recordingNeedsALook(recording, council),
    ).length,
    councilsNotKnown: notKnown,
    unprepareOwed: held.steps.unprepareOwed,
    canAnswer: capture !== null && given.person !== null,
  };
}

function busyWith({ held }: Controller): BroadcastStep | null {
  const { now, pressed } = held.steps;
  const isBeingStopped = held.asked.stopTaken || now?.stopping;
  if (isBeingStopped || held.asked.stopToShow !== null) return 'stopping';
  if (pressed !== null) return pressed.name;
  if (now !== null && !now.quiet) return now.name;
  return held.recordings.awaitedAfterALoss ? 'carryingOn' : null;
}
