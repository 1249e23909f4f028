/**
 * What finishing.json says of a recording's sending: what becomes of it and why, how far each upload
 * has come, and what people decided. It is read here, and changed only by `sendingSteps.ts`.
 */
import { NO_MEETING } from '../../recordings/recordingNotes.ts';
import {
  HELD_WORDS,
  WAITING_FOR,
  type HeldWord,
  type MeetingChosen,
  type WaitingFor,
  type WhoDecided,
} from '../../../protocol/finishProtocol.ts';
import { isARecord, isOneOf } from '../../../tools/records.ts';
import { councilChosenIn, meetingChosenIn } from './whatItIsOf.ts';
import { anyTextIn, isNull, numberIn, smallNumberIn } from '../vorbels/vorbelsJson.ts';
import { readFinishingFile, type FinishingRecord } from './finishingFile.ts';

/** Times are by the calendar clock, 0 for not yet. What is not said, or is odd, reads as null. */
export type SendingNotes = {
  readonly vorbelsHadTheStopAtClock: number;
  /** The SHA-256 of the joined file, as its check passed it. */
  readonly sha256: string | null;
  readonly bytes: number;
  readonly decided: string | null;
  readonly decidedAtClock: number;
  /** Why the recording is due. The reasons are kept while it is held. */
  readonly dueBecause: readonly string[];
  readonly heldBecause: string | null;
  /** At most one upload for each person. The one last worked on is the last. */
  readonly uploads: readonly UploadNote[];
  /** ve-zevoda has had every byte of it once, so that what vorbels shows may be this very recording. */
  readonly hasArrivedWhole: boolean;
  readonly wrongSha256Answers: number;
  readonly sentAtClock: number;
  readonly refusedBecause: string | null;
  readonly keptWaitingFor: WaitingFor | null;
  readonly releasedBy: WhoDecidedAt | null;
  readonly releasedHeldBecause: string | null;
  /**
   * The reasons for a hold that a person has answered with Send it anyway, each with when that was
   * last. Such a reason doesn't hold the recording again, unless for something newer than the
   * answer.
   */
  readonly holdsAnswered: HoldsAnswered;
  readonly setAsideBy: WhoDecidedAt | null;
  readonly meetingChosen: MeetingChosen | null;
  readonly councilChosen: string | null;
  readonly joinedMilliseconds: number | null;
  readonly joinedSilentFrames: number | null;
};

/** An upload is of no use without the session of the person who began it. */
export type UploadNote = {
  readonly person: number;
  readonly address: string;
  /** How many bytes ve-zevoda is known to hold. */
  readonly sentBytes: number;
};

export type WhoDecidedAt = WhoDecided & { atClock: number };

export type HoldsAnswered = { readonly [Word in HeldWord]?: number };

/** The choices with which a send began. One made since is found before any byte goes. */
export type ChoiceAtTheStart = {
  /** NO_MEETING when none was chosen. */
  readonly meetingChosenId: number;
  readonly councilChosen: string | null;
};

export function isStillOf(notes: SendingNotes, chosen: ChoiceAtTheStart): boolean {
  const meetingChosenId = notes.meetingChosen?.meetingId ?? NO_MEETING;
  return meetingChosenId === chosen.meetingChosenId && notes.councilChosen === chosen.councilChosen;
}

/** Never fails: a file that cannot be read says that nothing is done. */
export async function readSendingNotes(folder: string): Promise<SendingNotes> {
  return sendingNotesIn((await readFinishingFile(folder)) ?? {});
}

export function sendingNotesIn(record: FinishingRecord): SendingNotes {
  const releasedBy = whoDecidedIn(record['releasedBy']);
  const releasedHeldBecause = textIn(record, 'releasedHeldBecause');
  const bytes = numberIn(record, 'bytes', 0);
  const uploads = listIn(record, 'uploads').flatMap(uploadNoteIn);
  return {
    vorbelsHadTheStopAtClock: numberIn(record, 'vorbelsHadTheStopAtClock', 0),
    sha256: textIn(record, 'sha256'),
    bytes,
    decided: textIn(record, 'sendingDecided'),
    decidedAtClock: numberIn(record, 'sendingDecidedAtClock', 0),
    dueBecause: listIn(record, 'dueBecause').map((word) => anyTextIn({ word }, 'word')),
    heldBecause: textIn(record, 'heldBecause'),
    uploads,
    hasArrivedWhole:
      record['hasArrivedWhole'] === true ||
      uploads.some((upload) => holdsEveryByte({ bytes }, upload)),
    wrongSha256Answers: smallNumberIn(record, 'wrongSha256Answers'),
    sentAtClock: numberIn(record, 'sentAtClock', 0),
    refusedBecause: textIn(record, 'refusedBecause'),
    keptWaitingFor: isOneOf(WAITING_FOR, record['waitingFor']) ? record['waitingFor'] : null,
    releasedBy,
    releasedHeldBecause,
    holdsAnswered: {
      ...holdsAnsweredBeforeIn(record['holdsAnsweredBefore']),
      ...(releasedBy && isOneOf(HELD_WORDS, releasedHeldBecause)
        ? { [releasedHeldBecause]: releasedBy.atClock }
        : {}),
    },
    setAsideBy: whoDecidedIn(record['setAsideBy']),
    meetingChosen: meetingChosenIn(record),
    councilChosen: councilChosenIn(record),
    joinedMilliseconds: countIn(record, 'joinedMilliseconds'),
    joinedSilentFrames: countIn(record, 'joinedSilentFrames'),
  };
}

/** Someone pressed Send it anyway. */
export function isReleased(notes: SendingNotes): boolean {
  return notes.releasedBy !== null;
}

/** Someone took it off the list. */
export function isSetAside(notes: SendingNotes): boolean {
  return notes.setAsideBy !== null;
}

export function isDecided(notes: SendingNotes): boolean {
  return notes.decided !== null;
}

/** The meeting was clean: Wowza's recording is the archive. */
export function isNotNeeded(notes: SendingNotes): boolean {
  return notes.decided === 'notNeeded';
}

export function isDue(notes: SendingNotes): boolean {
  return notes.decided === 'due';
}

/**
 * The recording waits for a person to decide: if it were sent, it could take the place of a better
 * or a later one.
 */
export function isHeld(notes: SendingNotes): boolean {
  return notes.decided === 'held';
}

export function isSent(notes: SendingNotes): boolean {
  return notes.sentAtClock > 0;
}

export function isRefused(notes: SendingNotes): boolean {
  return notes.refusedBecause !== null;
}

/** Nothing more is decided about a recording that is sent, or refused for good. */
export function isAtItsEnd(notes: SendingNotes): boolean {
  return isSent(notes) || isRefused(notes);
}

export function uploadBegunBy(notes: SendingNotes, person: number): UploadNote | null {
  return notes.uploads.find((upload) => upload.person === person) ?? null;
}

export function holdsEveryByte(
  { bytes }: Pick<SendingNotes, 'bytes'>,
  { sentBytes }: UploadNote,
): boolean {
  return bytes > 0 && sentBytes === bytes;
}

function textIn(record: FinishingRecord, key: string): string | null {
  return isNull(record, key) ? null : anyTextIn(record, key);
}

function listIn(record: FinishingRecord, key: string): unknown[] {
  const value = record[key];
  return Array.isArray(value) ? value : [];
}

function countIn(record: FinishingRecord, key: string): number | null {
  const value = record[key];
  return isAWholeNumber(value) && value >= 0 ? value : null;
}

/** Gives the upload in a list, which is empty for a note that is not whole. */
function uploadNoteIn(value: unknown): UploadNote[] {
  if (!isARecord(value) || isNull(value, 'address')) return [];
  const person = numberIn(value, 'person', 0);
  if (person < 1) return [];
  const sentBytes = Math.max(0, numberIn(value, 'sentBytes', 0));
  return [{ person, address: anyTextIn(value, 'address'), sentBytes }];
}

function whoDecidedIn(value: unknown): WhoDecidedAt | null {
  if (!isARecord(value)) return null;
  const { person, name, atClock } = value;
  if (!isAWholeNumber(person) || person < 1 || typeof name !== 'string') return null;
  return { person, name, atClock: isAWholeNumber(atClock) ? atClock : 0 };
}

function holdsAnsweredBeforeIn(value: unknown): HoldsAnswered {
  if (!isARecord(value)) return {};
  const times = HELD_WORDS.map((word) => [word, value[word]] as const);
  return Object.fromEntries(times.filter(([, atClock]) => isAWholeNumber(atClock)));
}

function isAWholeNumber(value: unknown): value is number {
  return Number.isSafeInteger(value);
}
