/** Makes what the Broadcast page shows from what the controller knows. */
import { NOT_CAPTURING } from '../../../protocol/captureProtocol.ts';
import { isOursAnd, type Controller } from './controller.ts';
import type { BroadcastControllerState, BroadcastStep } from './controllerState.ts';
import { questionFromTheDecision } from './decisions/captureQuestion.ts';
import {
  councilsNotKnown,
  recordingNeedsALook,
  recordingsToList,
} from './recordings/afterRecordings.ts';
import { sendingNotices } from './recordings/sendingNotices.ts';
import { theStopOwed } from './owedStop.ts';
import { transcriptionOn } from './atVorbels/switches.ts';

export function shownState(controller: Controller): BroadcastControllerState {
  const { known, parts } = controller;
  const { capture, council } = parts;
  const { given } = known;
  const status = isClosingItsFiles(controller) ? NOT_CAPTURING : known.status;
  const after = known.after.panel;
  const decision = known.decisions.last;
  const isBusy = status.phase !== 'idle';
  const notKnown = councilsNotKnown(known);
  const first = after?.shows === 'recordings' ? after.first : null;
  const afterRecordings = recordingsToList(known.recordings.list, council, notKnown, first);
  const stopAsked = given.stopAsked.asked && isBusy;
  return {
    canCapture: capture !== null,
    capture: status,
    captureHeard: capture === null || known.firstStatus !== null,
    captureNotAnswering: known.captureNotAnswering && isBusy,
    captureMayBeStartedAgain: known.captureMayBeStartedAgain && isBusy,
    canCheckTheNetwork: capture !== null && capture.testsTheNetwork !== false,
    fromABrowser: capture?.relayHoldsTheCredential === true,
    meetings: known.meetings.list,
    // Until the recordings are read, the meeting on air may be this device's own, cut short.
    row: known.recordings.awaited === 'atTheStart' ? null : known.row.now,
    isStopOwed: theStopOwed(controller) !== null,
    startedAtVorbelsMs: known.row.startedAtVorbelsMs,
    format: known.preparing.format,
    busy: busyWith(controller),
    problem: known.steps.problem,
    askingAbout: known.preparing.askingAbout,
    listenersCannotHear: known.row.listenersCannotHear,
    lostMeeting: decision.do === 'ask' ? decision.recording : null,
    question: questionFromTheDecision(decision, status),
    stopAsked,
    cancelAsked:
      stopAsked && status.phase === 'prepared' && capture?.asksToStopBeforeStart === true,
    sendingNotices: sendingNotices(controller),
    networkCheck: known.network.check,
    testingTheNetwork: known.network.testing,
    networkCheckProblem: known.network.problem,
    publicBroadcast: known.switches.publicBroadcast,
    transcription: { ...known.switches.transcription, on: transcriptionOn(controller) },
    pauseLine: isOursAnd(controller, status, 'live') ? known.pause.line : null,
    resumeOffered: known.pause.resumeOffered,
    after,
    afterRecordings,
    recordingsToLookAt: afterRecordings.filter((recording) =>
      recordingNeedsALook(recording, council),
    ).length,
    councilsNotKnown: notKnown,
    unprepareOwed: known.steps.unprepareOwed,
    canAnswer: capture !== null && given.person !== null,
  };
}

/**
 * After a Stop, a slow disk keeps the capture busy for many seconds, and its last status still says
 * that the meeting is on air. A capture that never ends is shown again, so that it can be started
 * again. A tablet's can't be, and the officer must be able to stop it once more.
 */
function isClosingItsFiles({ known, parts }: Controller): boolean {
  const { recording } = known.status;
  const isStopped = recording !== null && parts.memory.stoppedHere.has(recording);
  const endsInTime = !known.captureMayBeStartedAgain;
  return isStopped && endsInTime && parts.capture?.startTheCaptureAgain !== undefined;
}

function busyWith(controller: Controller): BroadcastStep | null {
  const { known } = controller;
  const { now, pressed } = known.steps;
  if (known.asked.stopTaken || now?.stopping) return 'stopping';
  if (pressed !== null) return pressed.name;
  if (now !== null && !now.quiet) return now.name;
  // Nothing else can be broadcast yet, but the summary can be read.
  if (known.after.panel === null && isClosingItsFiles(controller)) return 'stopping';
  return known.recordings.awaited === 'afterALoss' ? 'carryingOn' : null;
}
