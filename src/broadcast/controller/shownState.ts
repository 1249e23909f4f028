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
import { transcriptionOn } from './switches.ts';

export function shownState(controller: Controller): BroadcastControllerState {
  const { held, parts } = controller;
  const { capture, council } = parts;
  const { status, given, after } = held;
  const isBusy = status.phase !== 'idle';
  const notKnown = councilsNotKnown(held);
  const first = after?.shows === 'recordings' ? after.first : null;
  const afterRecordings = recordingsToList(held.recordings, council, notKnown, first);
  const stopAsked = given.stopAsked.asked && isBusy;
  return {
    canCapture: capture !== null,
    capture: status,
    captureHeard: capture === null || held.firstStatus !== null,
    captureNotAnswering: held.notAnswering && isBusy,
    captureMayBeStartedAgain: held.mayBeStartedAgain && isBusy,
    canCheckTheNetwork: capture !== null && capture.testsTheNetwork !== false,
    fromABrowser: capture?.relayHoldsTheCredential === true,
    meetings: held.meetings,
    row: held.row,
    format: held.format,
    busy: busyWith(controller),
    problem: held.problem,
    askingAbout: held.askingAbout,
    listenersCannotHear: held.listenersCannotHear,
    lostMeeting: held.decision.do === 'ask' ? held.decision.recording : null,
    question: questionFromTheDecision(held.decision, status),
    stopAsked,
    cancelAsked:
      stopAsked && status.phase === 'prepared' && capture?.asksToStopBeforeStart === true,
    sendingNotices: sendingNotices(controller),
    networkCheck: held.networkCheck,
    testingTheNetwork: held.testingTheNetwork,
    networkCheckProblem: held.networkCheckProblem,
    publicBroadcast: held.publicBroadcast,
    transcription: { ...held.transcription, on: transcriptionOn(controller) },
    pauseLine: isOursAnd(controller, status, 'live') ? held.pauseLine : null,
    resumeOffered: held.resumeOffered,
    after,
    afterRecordings,
    recordingsToLookAt: afterRecordings.filter((recording) =>
      recordingNeedsALook(recording, council),
    ).length,
    councilsNotKnown: notKnown,
    unprepareOwed: held.unprepareOwed,
    canAnswer: capture !== null && given.person !== null,
  };
}

function busyWith({ held }: Controller): BroadcastStep | null {
  const isBeingStopped = held.stopPressed || held.step?.stopping;
  if (isBeingStopped || held.stopAfterTheStep !== null) return 'stopping';
  if (held.pressed !== null) return held.pressed.name;
  return held.step === null || held.step.quiet ? null : held.step.name;
}
