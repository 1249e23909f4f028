/** The switches of the meeting that this device prepares. They can be changed while a step runs. */
import type { CapturePhase } from '../../../../protocol/captureProtocol.ts';
import { isOursAnd, type Controller } from '../controller.ts';
import { notePublicBroadcast } from '../known/switches.ts';
import {
  changeThePublicBroadcast,
  changeTheTranscription,
  readThePublicBroadcast,
  readTheTranscriptionOf,
  beginTheSwitchesOf,
  type SwitchesParts,
} from './meetingSwitches.ts';
import { readTheRow, readTheRowQuietly } from './row.ts';
import { whileSo, type Watch } from '../../../kit/state/watches.ts';
import { every } from '../../../../tools/timers.ts';

const ASKED_AGAIN_EVERY_MILLISECONDS = 5000;

/**
 * Gives the meeting that is prepared on this device, or else the one whose sound comes from another
 * system.
 */
function meetingOfTheSwitches(controller: Controller): number | null {
  const { known } = controller;
  const isPrepared = isOursAnd(controller, known.status, 'prepared');
  if (isPrepared || known.anotherSystem.meeting === null) return known.status.meetingId || null;
  return known.anotherSystem.meeting.id;
}

export function transcriptionOn(controller: Controller): boolean | null {
  const { known } = controller;
  const meetingId = meetingOfTheSwitches(controller);
  if (meetingId === null) return null;
  if (known.switches.transcriptionOf?.meetingId === meetingId)
    return known.switches.transcriptionOf.on;
  if (known.meetings.list.read !== 'loaded') return null;
  return known.meetings.list.meetings.find(({ id }) => id === meetingId)?.transcribed ?? null;
}

export function showTheSwitchesOf(controller: Controller, meetingId: number): void {
  beginTheSwitchesOf(switchesOf(controller), meetingId);
}

export async function setPublicBroadcast(controller: Controller, on: boolean): Promise<void> {
  if (controller.known.switches.publicBroadcast.changing || isStartingOrCancelling(controller))
    return;
  await changeThePublicBroadcast(switchesOf(controller), on);
}

export async function setTranscription(controller: Controller, on: boolean): Promise<void> {
  const { known } = controller;
  const meetingId = isOursAnd(controller, known.status, 'prepared')
    ? known.status.meetingId
    : (known.anotherSystem.meeting?.id ?? null);
  if (
    meetingId === null ||
    known.switches.transcription.changing ||
    isStartingOrCancelling(controller)
  )
    return;
  await changeTheTranscription(switchesOf(controller), meetingId, on);
}

export function readTheSwitches(controller: Controller, showAsking: boolean): void {
  const { known } = controller;
  const { status, anotherSystem } = known;
  const isHandedOver = status.phase === 'idle' && anotherSystem.meeting !== null;
  const meetingId = isHandedOver ? anotherSystem.meeting.id : status.meetingId;
  void readThePublicBroadcast(switchesOf(controller), showAsking);
  if (meetingId > 0) void readTheTranscriptionOf(switchesOf(controller), meetingId, showAsking);
}

/** After a lost answer, vorbels is asked again and again what the switch is set to. */
export function watchForLostAnswers(controller: Controller): Watch {
  const { known, parts } = controller;
  const { switches } = known;
  const isOurs = (phase: CapturePhase) => isOursAnd(controller, known.status, phase);
  const isHandedOver = () => known.status.phase === 'idle' && known.anotherSystem.meeting !== null;
  return {
    key: () =>
      whileSo(
        (switches.publicBroadcast.answerLost || switches.transcription.answerLost) &&
          (isOurs('prepared') || isOurs('live') || isHandedOver()) &&
          meetingOfTheSwitches(controller) !== null,
      ),
    begin: () =>
      every(parts.timers, ASKED_AGAIN_EVERY_MILLISECONDS, () => readWhatWasLost(controller)),
  };
}

/** Somebody else may switch public broadcast on again while the lamp says that nobody can listen. */
export function watchWhilePublicIsOff(controller: Controller): Watch {
  const { known, parts } = controller;
  return {
    key() {
      const { on, streamNotStopped } = known.switches.publicBroadcast;
      const isOff = on === false || streamNotStopped;
      return whileSo(isOff && isOursAnd(controller, known.status, 'live'));
    },
    begin: () =>
      every(parts.timers, ASKED_AGAIN_EVERY_MILLISECONDS, () => readTheRowQuietly(controller)),
  };
}

/**
 * The control row doesn't say that a stream did not stop, so that is kept here for a page that is
 * loaded again, or the next sign-in. What the last one kept is taken up at once.
 */
export function watchForAStreamNotStopped({ known, parts }: Controller): Watch {
  const { switches } = known;
  const { tab } = parts.memory;
  const keptAs = `ondraval-stream-not-stopped-${parts.council}`;
  notePublicBroadcast(switches, { streamNotStopped: tab.read(keptAs) !== null });
  return {
    key: () => String(switches.publicBroadcast.streamNotStopped),
    begin() {
      if (switches.publicBroadcast.streamNotStopped) tab.keep(keptAs, 'so');
      else tab.forget(keptAs);
    },
  };
}

function readWhatWasLost(controller: Controller): void {
  const { known } = controller;
  const meetingId = meetingOfTheSwitches(controller);
  if (known.switches.publicBroadcast.answerLost) readTheRowQuietly(controller);
  if (known.switches.transcription.answerLost && meetingId !== null) {
    void readTheTranscriptionOf(switchesOf(controller), meetingId, true);
  }
}

function switchesOf(controller: Controller): SwitchesParts {
  const { known, parts, changed } = controller;
  return {
    switches: known.switches,
    vorbels: parts.vorbels,
    checkSession: () => known.given.checkSession(null),
    readTheRow: () => readTheRow(controller),
    rowReads: () => known.row.reads,
    changed,
    hasEnded: () => known.ended,
  };
}

function isStartingOrCancelling({ known }: Controller): boolean {
  return known.steps.now?.name === 'starting' || known.steps.now?.name === 'cancelling';
}
