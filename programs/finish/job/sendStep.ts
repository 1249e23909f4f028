/** Sends a recording that is due to ve-zevoda, as the person signed in at its council. */
import { NO_MEETING, type NotesOfARecording } from '../../recordings/recordingNotes.ts';
import { NOBODY } from '../../../protocol/finishProtocol.ts';
import { filesOf } from '../../shared/servers/finishingAddresses.ts';
import { silenceLaidBefore } from '../joining/joinPlan.ts';
import {
  holdsEveryByteOfTheUploadBegunBy,
  isSetAside,
  readSendingNotes,
  uploadBegunBy,
} from '../notes/sendingNotes.ts';
import { itBeginsToGo } from '../notes/sendingSteps.ts';
import { whatItIsOf } from '../notes/whatItIsOf.ts';
import type { RecordingInHand } from '../recordings/recordingAsItStands.ts';
import {
  createRecordingSender,
  type RecordingToSend,
  type SendOutcome,
} from '../sending/recordingSender.ts';
import { LARGEST_REQUEST_BYTES } from '../sending/uploadWire.ts';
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

  const sender = createRecordingSender({
    wire: run.wire,
    filesAddress: filesOf(run.addresses),
    stopping: run.mustLetGoOfTheLine,
    clock,
    log,
    sendingChanged,
  });
  const who = { sessionToken: token, person, whoIsSignedInNow: () => personSignedInNow(run) };

  /** Does the sending, and tells the screens that the recording is going meanwhile. */
  async function going<Outcome>(
    send: () => Promise<Outcome>,
  ): Promise<Outcome | 'decidedOtherwise'> {
    try {
      const begins = () => sendingNow.began(id, person);
      if (!(await itBeginsToGo(folder, toSend.chosen, begins))) return 'decidedOtherwise';
      sendingChanged(false);
      return await send();
    } finally {
      sendingNow.ended(id);
      // What the send told of itself, it told while the recording still counted as going.
      sendingChanged(false);
    }
  }

  const ask = () => sender.askAbout(folder, toSend, who);

  await sender.forgetAddressesThatAreNotOurUploads(folder);
  if (holdsEveryByteOfTheUploadBegunBy(await readSendingNotes(folder), person)) {
    // All that is left is whether ve-zevoda has passed it on.
    const outcome = await going(ask);
    if (outcome !== 'bytesAreMissing') return howItIsLeft(run, recording, outcome);
  }
  const look = () =>
    lookBeforeASend(run, recording, toSend, async () => {
      const outcome = await ask();
      return outcome === 'bytesAreMissing' ? null : howItIsLeft(run, recording, outcome);
    });
  const written = (bytes: number) => {
    sendingNow.bytesWritten(id, bytes);
    sendingChanged(true);
  };

  const left = await look();
  if (left !== null) return left;
  const kept = await readSendingNotes(folder);
  const bytesLeft = kept.bytes - (uploadBegunBy(kept, person)?.sentBytes ?? 0);
  const outcome = await going(async () => {
    // All bytes of a short recording are its last ones. They wait only here, as a closed window
    // keeps the application open for what has begun to go.
    const sent =
      bytesLeft <= LARGEST_REQUEST_BYTES
        ? 'lastBytesAreLeft'
        : await sender.send(folder, toSend, who, written, true);
    if (sent !== 'lastBytesAreLeft') return sent;
    // Someone may have cut the meeting's recording while the bytes went.
    const leftNow = await look();
    return leftNow === null ? sender.send(folder, toSend, who, written) : { leftNow };
  });
  return typeof outcome === 'string' ? howItIsLeft(run, recording, outcome) : outcome.leftNow;
}

async function howItIsLeft(
  run: RunContext,
  recording: RecordingInHand,
  outcome: SendOutcome | 'decidedOtherwise',
): Promise<RecordingLeft> {
  switch (outcome) {
    case 'sent':
    case 'refused':
      return 'doneWith';
    case 'stopped':
    case 'meetingChanged':
      return 'toComeBackTo';
    case 'decidedOtherwise':
      return isSetAside(await readSendingNotes(recording.folder)) ? 'doneWith' : 'toComeBackTo';
    case 'waitsForASignIn':
      run.signIn = null;
      return waits(run, recording, 'signIn');
    case 'notThisCouncil':
      run.signIn = null;
      return waits(run, recording, 'anotherCouncil');
    case 'noAnswer':
      run.uploadDidNotAnswer = true;
      break;
    case 'lastBytesAreLeft':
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
