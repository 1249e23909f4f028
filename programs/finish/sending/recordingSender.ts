/**
 * Sends one joined recording to ve-zevoda as the person signed in, as an upload of that person's
 * own: nobody else can ask about it. Every step is noted before the next request, so that a send
 * cut off anywhere carries on from what ve-zevoda holds. A call works until the recording is sent
 * or refused for good, or must stop or wait. The caller decides by the outcome when to come back.
 */
import { basename, join } from 'node:path';
import { messageOf } from '../../shared/errors.ts';
import type { RefusedBecause } from '../../../protocol/finishProtocol.ts';
import { JOINED_FILE_NAME } from '../joining/joinedRecording.ts';
import {
  holdsEveryByte,
  readSendingNotes,
  uploadBegunBy,
  type ChoiceAtTheStart,
  type SendingNotes,
} from '../notes/sendingNotes.ts';
import {
  itIsRefused,
  itIsSent,
  sha256DidNotMatch,
  uploadBegunIfStillOf,
  uploadHasGone,
  uploadHasReached,
} from '../notes/sendingSteps.ts';
import {
  about,
  aboutOneThatHasGone,
  hasAllOfIt,
  mayStartAgainAfter,
  TOO_BIG,
  type UploadAnswerWord,
  type UploadRequest,
} from './uploadAnswers.ts';
import { isAnUploadOf, uploadUnderWay } from './uploadUnderWay.ts';
import type { TusWire } from './uploadWire.ts';
import { FellSilent, RequestFailed, Stopped, type TusAnswer } from './wireRequest.ts';

export type RecordingSenderParts = {
  wire: TusWire;
  /** Where ve-zevoda takes new uploads. */
  filesAddress: string;
  stopping: () => boolean;
  /** The calendar clock. */
  clock: () => number;
  log: (line: string) => void;
  sendingChanged: (onlyTheBytesMoved: boolean) => void;
  /** Told how many bytes of the file have gone in all. */
  written?: (bytes: number) => void;
};

export type RecordingToSend = {
  council: string;
  meetingId: number;
  /** When the file's sound begins, by the calendar clock. */
  began: number | null;
  /** The choices as they were when the council and the meeting were read. */
  chosen: ChoiceAtTheStart;
};

export type SendOutcome =
  | 'sent'
  | 'refused'
  /** ve-zevoda has every byte, and is to be asked again later. */
  | 'beingPassedOn'
  | 'waitsForASignIn'
  | 'notThisCouncil'
  /** Nothing more is to be asked of ve-zevoda for now. */
  | 'noAnswer'
  | 'stopped'
  | 'meetingChanged'
  | 'tryLater';

/** Whose upload it is, and with which session. */
export type Sender = {
  sessionToken: string;
  person: number;
  /** Asks vorbels afresh; 0 for nobody. */
  whoIsSignedInNow: () => Promise<number>;
};

/**
 * Looks whether bytes may go: before the first ones, and again before the last ones, as hours can lie
 * between. The last bytes are those that one request can carry. Null lets them go, and anything else
 * ends the send.
 */
export type Look<Left> = (isForTheLastBytes: boolean) => Promise<Left | null>;

/** ve-zevoda's answer to a create that it will not take in this form. */
const NOT_IN_THIS_FORM = 400;

/**
 * Thrown when a note could not be written. Nothing that was sent is lost, as ve-zevoda is asked
 * next time.
 */
class NotNoted extends Error {}

/** An upload begun before is asked about first, as it may have arrived. */
export async function sendTheRecording<Left>(
  parts: RecordingSenderParts,
  folder: string,
  recording: RecordingToSend,
  sender: Sender,
  look: Look<Left>,
): Promise<SendOutcome | Left> {
  const { filesAddress, log } = parts;
  try {
    for (const { person, address } of (await readSendingNotes(folder)).uploads) {
      if (isAnUploadOf(filesAddress, address)) continue;
      // The app may have been told since the upload began that ve-zevoda is somewhere else.
      await noted(uploadHasGone(folder, person));
      const whose = "an upload's address kept beside it is not ve-zevoda's own";
      log(`finishing ${basename(folder)}: ${whose}: it is forgotten, and nothing is sent to it`);
    }
    return await goOn(parts, folder, recording, await readSendingNotes(folder), sender, look);
  } catch (error) {
    if (!(error instanceof NotNoted)) throw error;
    log(`finishing ${basename(folder)}: could not note how the sending went: ${error.message}`);
    return 'tryLater';
  }
}

/** Makes one request after another until the sending ends. */
async function goOn<Left>(
  { wire, filesAddress, stopping, clock, log, sendingChanged, written }: RecordingSenderParts,
  folder: string,
  { council, meetingId, chosen, began: beganByOurClock }: RecordingToSend,
  notes: SendingNotes,
  { sessionToken, person, whoIsSignedInNow }: Sender,
  look: Look<Left>,
): Promise<SendOutcome | Left> {
  const { sha256, bytes: length } = notes;
  const say = (what: string) => log(`finishing ${basename(folder)}: ${what}`);
  if (sha256 === null) {
    throw new Error(`finishing ${basename(folder)}: no SHA-256 is kept for the joined file`);
  }
  const anotherPersonsIsWhole = notes.uploads.some(
    (upload) => upload.person !== person && holdsEveryByte(notes, upload),
  );
  const begunBefore = uploadBegunBy(notes, person);
  let began = beganByOurClock;
  let aLostOneWasBegunAgain = false;
  let looks = 0;
  const upload = uploadUnderWay({
    wire,
    filesAddress,
    sessionToken,
    path: join(folder, JOINED_FILE_NAME),
    length,
    address: begunBefore?.address ?? null,
    create: () =>
      wire.create(filesAddress, sessionToken, { length, council, meetingId, sha256, began }),
    stopping,
    written,
  });

  for (;;) {
    if (stopping()) return 'stopped';
    const { stuckAt } = upload;
    if (stuckAt !== null) {
      return tryLater(`ve-zevoda will not take bytes from ${stuckAt}, where it says it is`);
    }
    const request = upload.next;
    if (request !== 'ask' && looks < (upload.isAtItsLastBytes ? 2 : 1)) {
      const left = await look(looks > 0);
      if (left !== null) return left;
      looks += 1;
      // The look can take minutes, in which a meeting may have begun.
      continue;
    }
    let answer: TusAnswer;
    try {
      answer = await upload.makeTheRequest();
    } catch (error) {
      if (error instanceof Stopped) return 'stopped';
      if (!(error instanceof RequestFailed)) throw error;
      say(`ve-zevoda could not be reached: ${error.message}`);
      return error instanceof FellSilent ? 'noAnswer' : 'tryLater';
    }
    if (request === 'create' && answer.status === NOT_IN_THIS_FORM && began !== null) {
      // This computer's clock may be far from ve-zevoda's.
      say(`ve-zevoda would not take when it began (${began}): asking again without it`);
      began = null;
      continue;
    }
    const outcome = await actOn(about(request, answer.status), request, answer);
    if (outcome !== null) return outcome;
  }

  /** Gives the outcome, or null to go on with the next request. */
  async function actOn(
    word: UploadAnswerWord,
    request: UploadRequest,
    answer: TusAnswer,
  ): Promise<SendOutcome | null> {
    switch (word) {
      case 'carryOn':
        return request === 'create' ? begun(answer.location) : reached(request, answer.offset);
      case 'askAgainLater':
        if (!(await noted(uploadHasReached(folder, person, length)))) return droppedMeanwhile();
        say('ve-zevoda has every byte and is passing it on');
        sendingChanged(false);
        return 'beingPassedOn';
      case 'waitForASignIn':
        say('ve-zevoda says the session has ended: waiting for a sign-in');
        return 'waitsForASignIn';
      case 'notThisCouncil':
        say(`ve-zevoda says the person signed in is not at ${council}`);
        return 'notThisCouncil';
      case 'noSuchMeeting':
        return refused('noSuchMeeting', `vorbels has no meeting ${meetingId} for ${council}`);
      case 'neverSendAgain':
        return answer.status === TOO_BIG
          ? refused('tooBig', 'it is too big')
          : refused('notARecording', 've-zevoda does not take it for a recording');
      case 'gone':
        return gone();
      case 'meetingIsLive':
        return tryLater('ve-zevoda says the meeting is live');
      case 'askHowMuchArrived':
        upload.askHowMuchArrived();
        return null;
      case 'startAgainAfterAWrongSha256':
        return wrongSha256();
      case 'tryLater':
        break;
    }
    return tryLater(`ve-zevoda answered ${answer.status}`);
  }

  async function begun(address: string | null): Promise<SendOutcome | null> {
    if (!upload.beginAt(address)) {
      return tryLater('ve-zevoda gave the upload an address that is not its own');
    }
    // The address is on the disk before any byte goes: bytes sent to an address that is then lost
    // are sent for nothing.
    if (!(await noted(uploadBegunIfStillOf(folder, person, address, chosen)))) {
      const chosenSince = 'another meeting or council was chosen for it as it was about to be sent';
      say(`${chosenSince}: nothing is sent, and it is decided afresh`);
      return 'meetingChanged';
    }
    if (anotherPersonsIsWhole) {
      const whose = "ve-zevoda holds every byte of it as someone else's upload";
      say(`${whose}, which only they can ask about: it is sent again as the person now signed in`);
    }
    say(`sending ${length} bytes to ve-zevoda`);
    return null;
  }

  async function reached(request: UploadRequest, bytes: number): Promise<SendOutcome | null> {
    if (!upload.advanceTo(bytes)) return tryLater('ve-zevoda did not say how much it holds');
    if (request === 'ask' && bytes > 0 && bytes < length) {
      say(`carrying on from byte ${bytes} of ${length}`);
    }
    if (!(await noted(uploadHasReached(folder, person, bytes)))) return droppedMeanwhile();
    if (request === 'send') say(`sent ${bytes} of ${length} bytes`);
    if (!hasAllOfIt(bytes, length)) {
      sendingChanged(true);
      return null;
    }
    if (!(await noted(itIsSent(folder, clock(), person)))) return droppedMeanwhile();
    say('ve-zevoda has all of it');
    sendingChanged(false);
    return 'sent';
  }

  async function gone(): Promise<SendOutcome | null> {
    const isThisPersons = (await whoIsSignedInNow()) === person;
    if (aboutOneThatHasGone(isThisPersons) === 'keepItForItsPerson') {
      say('the upload was begun by someone else: kept for them');
      return 'tryLater';
    }
    if (aLostOneWasBegunAgain) return tryLater('ve-zevoda has lost the upload twice in one run');
    aLostOneWasBegunAgain = true;
    await startAgain();
    say('ve-zevoda no longer has the upload: starting again from the first byte');
    return null;
  }

  async function wrongSha256(): Promise<SendOutcome | null> {
    const times = await noted(sha256DidNotMatch(folder));
    await startAgain();
    const what = 'what arrived did not match its SHA-256';
    if (!mayStartAgainAfter(times)) return refused('wrongSha256', `${what}, ${times} times`);
    say(`${what}: starting again from the first byte`);
    return null;
  }

  async function startAgain(): Promise<void> {
    await noted(uploadHasGone(folder, person));
    upload.startsAgain();
    // The bytes before the last ones can take hours again.
    looks = Math.min(looks, 1);
    sendingChanged(true);
  }

  async function refused(because: RefusedBecause, sentence: string): Promise<SendOutcome> {
    await noted(itIsRefused(folder, because));
    say(`ve-zevoda will not take it, and it will not be sent again: ${sentence}`);
    sendingChanged(false);
    return 'refused';
  }

  function droppedMeanwhile(): SendOutcome {
    say(
      'another council was chosen for it as it was sent: the upload is dropped, and begins again',
    );
    return 'meetingChanged';
  }

  function tryLater(why: string): SendOutcome {
    say(`${why}: trying later`);
    return 'tryLater';
  }
}

async function noted<Result>(work: Promise<Result>): Promise<Result> {
  try {
    return await work;
  } catch (error) {
    throw new NotNoted(messageOf(error));
  }
}
