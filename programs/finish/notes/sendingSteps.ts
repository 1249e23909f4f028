/**
 * Each step of a recording's sending and each decision of a person about it, written into its
 * finishing.json as soon as it is known, so that a run cut short is carried on by a later one. Each
 * step reads what it depends on within its own change. All steps fail when the file cannot be
 * written.
 */
import { MADE_BY_A_BROADCAST, type NotesOfARecording } from '../../recordings/recordingNotes.ts';
import {
  NOBODY,
  type HeldWord,
  type MeetingChosen,
  type RecordingMade,
  type RefusedBecause,
  type WaitingFor,
  type WhoDecided,
} from '../../../protocol/finishProtocol.ts';
import { changeTheFinishingFile, type FinishingRecord } from './finishingFile.ts';
import {
  isAtItsEnd,
  isDecided,
  isDue,
  isHeld,
  isRefused,
  isReleased,
  isSent,
  isSetAside,
  isStillOf,
  sendingNotesIn,
  uploadBegunBy,
  type ChoiceAtTheStart,
  type SendingNotes,
  type UploadNote,
  type WhoDecidedAt,
} from './sendingNotes.ts';
import { COUNCIL_CHOSEN, MEETING_CHOSEN } from './whatItIsOf.ts';

/** What the officer reads when a decision can't be taken. */
export const MESSAGE_NOT_HELD = 'That recording is not held.';
export const MESSAGE_SENT_ALREADY = 'That recording has been sent.';
export const MESSAGE_MEETING_NOT_CHANGED = "That recording's meeting cannot be changed now.";
export const MESSAGE_COUNCIL_NOT_CHANGED = "That recording's council cannot be changed now.";

/** Keeps the first time given, as the screens may say it before the job finds out. */
export async function vorbelsHasTheStop(folder: string, atClock: number): Promise<void> {
  await change(folder, ({ vorbelsHadTheStopAtClock }) =>
    vorbelsHadTheStopAtClock > 0 ? null : { vorbelsHadTheStopAtClock: atClock },
  );
}

/** Notes the joined file. Uploads of another file are dropped, as they are of no use. */
export async function theJoinedFileIs(
  folder: string,
  sha256: string,
  bytes: number,
): Promise<void> {
  await change(folder, (notes) => ({
    ...(notes.sha256 === sha256 ? {} : { ...withUploads(notes, []), uploads: null }),
    sha256,
    bytes,
  }));
}

export async function itIsNotNeeded(folder: string, atClock: number): Promise<void> {
  await change(folder, (notes) => (isDecided(notes) ? null : decided('notNeeded', atClock)));
}

export async function itIsDue(
  folder: string,
  dueBecause: readonly string[],
  atClock: number,
): Promise<void> {
  await change(folder, (notes) =>
    isDecided(notes) ? null : { ...decided('due', atClock), dueBecause },
  );
}

/** Holds a recording. It does nothing for one that someone released: see `itIsHeldAgain`. */
export async function itIsHeld(
  folder: string,
  heldBecause: HeldWord,
  atClock: number,
): Promise<void> {
  await change(folder, (notes) => {
    const isDueStill = isDue(notes) && !isAtItsEnd(notes);
    if (isReleased(notes) || (isDecided(notes) && !isDueStill)) return null;
    return { ...decided('held', atClock), heldBecause, waitingFor: null };
  });
}

/**
 * Holds a recording that someone released, for a reason that the release did not answer. What
 * people have answered is kept: otherwise two holds of one recording would bring each other back at
 * every Send it anyway, and it would never be sent.
 */
export async function itIsHeldAgain(
  folder: string,
  heldBecause: HeldWord,
  atClock: number,
): Promise<void> {
  await change(folder, (notes) =>
    isAtItsEnd(notes)
      ? null
      : {
          releasedBy: null,
          releasedHeldBecause: null,
          holdsAnsweredBefore: notes.holdsAnswered,
          ...decided('held', atClock),
          heldBecause,
          waitingFor: null,
        },
  );
}

/** Someone pressed Send it anyway. False for a recording that is not held. */
export function itIsReleased(folder: string, by: WhoDecided, atClock: number): Promise<boolean> {
  return change(folder, (notes) =>
    isHeld(notes) && !isAtItsEnd(notes)
      ? {
          releasedBy: byAt(by, atClock),
          releasedHeldBecause: notes.heldBecause,
          ...decided('due', atClock),
          heldBecause: null,
          waitingFor: null,
        }
      : null,
  );
}

/**
 * Someone took the recording off the list. False for one that is sent, or is being sent by then.
 */
export function itIsSetAside(
  folder: string,
  by: WhoDecided,
  atClock: number,
  isGoing: () => boolean = () => false,
): Promise<boolean> {
  return change(folder, (notes) =>
    isSent(notes) || isGoing() ? null : { setAsideBy: byAt(by, atClock), waitingFor: null },
  );
}

/**
 * Notes that the recording is about to be sent, and calls `begins` within that change: so a person
 * who takes it off the list at that moment has either done so before, or finds that it is going.
 * False when a person has decided otherwise.
 */
export function itBeginsToGo(
  folder: string,
  chosen: ChoiceAtTheStart,
  begins: () => void,
): Promise<boolean> {
  return change(folder, (notes) => {
    if (isSetAside(notes) || !isStillOf(notes, chosen)) return null;
    begins();
    return { waitingFor: null };
  });
}

/**
 * Someone chose the recording's meeting, so what becomes of the recording is decided afresh.
 * `release` says that the person knew that the meeting has a recording. False for a recording that
 * a broadcast made, and for one sent, refused or begun to be sent.
 */
export async function itsMeetingIs(
  folder: string,
  made: RecordingMade,
  { meetingId, meetingTitle }: MeetingChosen,
  by: WhoDecided,
  release: boolean,
  atClock: number,
): Promise<boolean> {
  if (made === MADE_BY_A_BROADCAST) return false;
  const who = byAt(by, atClock);
  return change(folder, (notes) => {
    const isRefusedForGood = isRefused(notes) && notes.refusedBecause !== 'noSuchMeeting';
    if (isSent(notes) || notes.uploads.length > 0 || isRefusedForGood) return null;
    return {
      [MEETING_CHOSEN]: { meetingId, meetingTitle, ...who },
      sendingDecided: null,
      sendingDecidedAtClock: null,
      dueBecause: null,
      heldBecause: null,
      waitingFor: null,
      releasedBy: release ? who : null,
      releasedHeldBecause: release ? ('meetingHasARecording' satisfies HeldWord) : null,
      holdsAnsweredBefore: null,
      refusedBecause: null,
      wrongSha256Answers: null,
      hasArrivedWhole: null,
    };
  });
}

/**
 * Someone chose the recording's council, which can be done once. False for a recording that a
 * broadcast made, and for one sent or given a council before. Uploads begun for another council are
 * dropped: carried on, they would bring the recording there.
 */
export async function itsCouncilIs(
  folder: string,
  recording: Pick<NotesOfARecording, 'made' | 'council'>,
  council: string,
  by: WhoDecided,
  atClock: number,
): Promise<boolean> {
  if (recording.made === MADE_BY_A_BROADCAST) return false;
  const dropped = council === recording.council ? {} : { uploads: null, hasArrivedWhole: null };
  return change(folder, (notes) =>
    isSent(notes) || notes.councilChosen !== null
      ? null
      : {
          [COUNCIL_CHOSEN]: { council, ...byAt(by, atClock) },
          ...dropped,
        },
  );
}

/**
 * Notes an upload that was begun. False when another meeting or council was chosen since the start:
 * no byte may go then.
 */
export function uploadBegunIfStillOf(
  folder: string,
  person: number,
  address: string,
  chosen: ChoiceAtTheStart,
): Promise<boolean> {
  return change(folder, (notes) =>
    isStillOf(notes, chosen) ? withUpload(notes, { person, address, sentBytes: 0 }) : null,
  );
}

/** Notes how much ve-zevoda has. False when the upload is no longer the recording's. */
export function uploadHasReached(
  folder: string,
  person: number,
  sentBytes: number,
): Promise<boolean> {
  return change(folder, (notes) => {
    const upload = uploadBegunBy(notes, person);
    return upload && withUpload(notes, { ...upload, sentBytes });
  });
}

export async function uploadHasGone(folder: string, person: number): Promise<void> {
  await change(folder, (notes) => withUploads(notes, uploadsOfOthers(notes, person)));
}

/** Counts an answer that the SHA-256 did not match. Gives how many there were. */
export async function sha256DidNotMatch(folder: string): Promise<number> {
  let wrongSha256Answers = 0;
  await change(folder, (notes) => {
    wrongSha256Answers = notes.wrongSha256Answers + 1;
    return { wrongSha256Answers };
  });
  return wrongSha256Answers;
}

/**
 * Notes that the recording is sent. False when the upload of the person given is no longer the
 * recording's.
 */
export function itIsSent(folder: string, sentAtClock: number, person = NOBODY): Promise<boolean> {
  return change(folder, (notes) =>
    person === NOBODY || uploadBegunBy(notes, person) ? { sentAtClock, waitingFor: null } : null,
  );
}

export async function itIsRefused(folder: string, refusedBecause: RefusedBecause): Promise<void> {
  await change(folder, () => ({ refusedBecause, waitingFor: null }));
}

export async function itWaitsFor(folder: string, waitingFor: WaitingFor | null): Promise<void> {
  await change(folder, () => ({ waitingFor }));
}

/** Sets each key given, and drops those given as null. Null in their place writes nothing. */
async function change(
  folder: string,
  keysFor: (notes: SendingNotes) => FinishingRecord | null,
): Promise<boolean> {
  let isTaken = false;
  await changeTheFinishingFile(folder, (record) => {
    const keys = keysFor(sendingNotesIn(record));
    isTaken = keys !== null;
    for (const [key, value] of Object.entries(keys ?? {})) {
      if (value === null) delete record[key];
      else record[key] = value;
    }
    return isTaken;
  });
  return isTaken;
}

function decided(sendingDecided: 'notNeeded' | 'due' | 'held', atClock: number): FinishingRecord {
  return { sendingDecided, sendingDecidedAtClock: atClock };
}

/** Copies field by field, so that nothing else that came with the person gets into the file. */
function byAt({ person, name }: WhoDecided, atClock: number): WhoDecidedAt {
  return { person, name, atClock };
}

function uploadsOfOthers({ uploads }: SendingNotes, person: number): UploadNote[] {
  return uploads.filter((upload) => upload.person !== person);
}

function withUpload(notes: SendingNotes, upload: UploadNote): FinishingRecord {
  return withUploads(notes, [...uploadsOfOthers(notes, upload.person), upload]);
}

/** That the recording once arrived whole is kept, even when that upload is dropped. */
function withUploads(notes: SendingNotes, uploads: readonly UploadNote[]): FinishingRecord {
  return { uploads, ...(notes.hasArrivedWhole ? { hasArrivedWhole: true } : {}) };
}
