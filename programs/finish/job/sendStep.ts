/** Sends a recording that is due to ve-zevoda, as the person signed in at its council. */
import { NO_MEETING, type NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { NOBODY } from '../../../protocol/finishProtocol.ts';
import { filesOf } from '../../shared/servers/finishingAddresses.ts';
import { silenceLaidBefore } from '../joining/joinPlan.ts';
import { isSetAside, readSendingNotes } from '../notes/sendingNotes.ts';
import { itBeginsToGo } from '../notes/sendingSteps.ts';
import { whatItIsOf } from '../notes/whatItIsOf.ts';
import type { RecordingInHand } from '../recordings/recordingAsItStands.ts';
import {
  sendTheRecording,
  type RecordingToSend,
  type SendOutcome,
} from '../sending/recordingSender.ts';
import { lookBeforeASend } from './lookBeforeASend.ts';
import { someoneAt } from './signedIn.ts';
import { waits, type RecordingLeft, type RunContext } from './runContext.ts';

/** The earliest start that ve-zevoda takes. */
const EARLIEST_BEGAN_AT_CLOCK = Date.UTC(2020, 0);

export async function send(run: RunContext, recording: RecordingInHand): Promise<RecordingLeft> {
  const { id, folder } = recording;
  const { clock, log, sendingChanged, sendingNow } = run.parts;
  if (run.uploadDidNotAnswer) return waits(run, recording, 'ondraval');
  // The choices are read once, here: one that a person makes later stops the send before its first
  // byte.
  const toSend = await whatItIsOfNow(recording);
  const someone = await someoneAt(toSend.council, run, recording);
  if (typeof someone === 'string') return someone;
  const { token, person } = someone;

  const parts = {
    wire: run.wire,
    filesAddress: filesOf(run.addresses),
    stopping: run.mustLetGoOfTheLine,
    clock,
    log,
    sendingChanged,
    written(bytes: number) {
      sendingNow.bytesWritten(id, bytes);
      sendingChanged(true);
    },
  };
  const who = { sessionToken: token, person, whoIsSignedInNow: () => personSignedInNow(run) };

  /** Once the first look lets bytes go, the screens are told that the recording is going. */
  async function look(isForTheLastBytes: boolean): Promise<RecordingLeft | null> {
    const left = await lookBeforeASend(run, recording, toSend, isForTheLastBytes);
    if (left !== null || isForTheLastBytes) return left;
    if (await itBeginsToGo(folder, toSend.chosen, () => sendingNow.began(id, person))) {
      sendingChanged(false);
      return null;
    }
    return isSetAside(await readSendingNotes(folder)) ? 'doneWith' : 'toComeBackTo';
  }

  try {
    const outcome = await sendTheRecording(parts, folder, toSend, who, look);
    return await howItIsLeft(run, recording, outcome);
  } finally {
    sendingNow.ended(id);
    // What the send told of itself, it told while the recording still counted as going.
    sendingChanged(false);
  }
}

async function howItIsLeft(
  run: RunContext,
  recording: RecordingInHand,
  outcome: SendOutcome | RecordingLeft,
): Promise<RecordingLeft> {
  switch (outcome) {
    case 'doneWith':
    case 'toComeBackTo':
    case 'waitingForAPerson':
      return outcome;
    case 'sent':
    case 'refused':
      return 'doneWith';
    case 'stopped':
    case 'meetingChanged':
      return 'toComeBackTo';
    case 'waitsForASignIn':
      run.signIn = null;
      return waits(run, recording, 'signIn');
    case 'notThisCouncil':
      run.signIn = null;
      return waits(run, recording, 'anotherCouncil');
    case 'noAnswer':
      run.uploadDidNotAnswer = true;
      break;
    case 'beingPassedOn':
    case 'tryLater':
      break;
  }
  return waits(run, recording, 'ondraval');
}

/** Asks vorbels afresh each time, whatever the run knows already. */
async function personSignedInNow({ parts, vorbels }: RunContext): Promise<number> {
  const token = parts.token();
  return token === null ? NOBODY : (await vorbels.whoIsSignedIn(token)).person;
}

async function whatItIsOfNow({ folder, notes }: RecordingInHand): Promise<RecordingToSend> {
  const kept = await readSendingNotes(folder);
  const { council, meetingId } = whatItIsOf(notes, kept);
  const { meetingChosen, councilChosen } = kept;
  const chosen = { meetingChosenId: meetingChosen?.meetingId ?? NO_MEETING, councilChosen };
  return { council, meetingId, began: beganOf(notes), chosen };
}

/** When the joined file begins, by the calendar clock. */
export function beganOf({ parts, silenceBeforeMilliseconds }: NotesOfARecording): number | null {
  const first = parts[0];
  if (first === undefined) return null;
  const began = first.beganAtClock - silenceLaidBefore(silenceBeforeMilliseconds);
  return began < EARLIEST_BEGAN_AT_CLOCK ? null : began;
}
