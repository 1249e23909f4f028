/**
 * How the finishing reads vorbels's answers. A reader never fails: whatever cannot be read counts
 * as no answer, and without an answer nothing is decided about a recording.
 */
import {
  isStreamingOrPaused,
  meetingNamed,
  type ControlRow,
} from '../../../protocol/controlRow.ts';
import { isARecord } from '../../../tools/records.ts';
import { answerIn, saysSuccess, type RawAnswer } from '../../shared/servers/vorbelsAnswers.ts';
import {
  anyTextIn,
  isNull,
  neededNumberIn,
  neededTextIn,
  NotAnAnswer,
  numberIn,
  objectIn,
  smallNumberIn,
} from './vorbelsJson.ts';
import {
  A_DEVICES_COPY,
  wowzaRecordingNoneShown,
  wowzaRecordingNotRead,
  wowzaRecordingShown,
  wowzaRecordingWithheld,
  type WowzaRecording,
} from './wowzaRecording.ts';

export type ShownByTheControlRow =
  | 'nothingOnAir'
  | 'anotherMeetingOnAir'
  | 'thisBroadcastOnAir'
  | 'aBroadcastNotKnownToBeThisOne';

/** Person 0 and no council, unless somebody is signed in. */
export type SignedInPerson = {
  readonly kind: 'signedIn' | 'ended' | 'notSaid';
  readonly person: number;
  readonly council: string | null;
};

export type StopAnswer = 'stopped' | 'sessionEnded' | 'meetingUnknown' | 'notSaid';

export const signedInNotSaid: SignedInPerson = { kind: 'notSaid', person: 0, council: null };
export const signedInEnded: SignedInPerson = { kind: 'ended', person: 0, council: null };

const HTTP_SIGNED_OUT = 401;

const NO_SUCH_MEETING = 'Events Not Found';

/**
 * What is on the air is known to be this recording's broadcast only by its start, as a meeting can
 * be broadcast twice; and resuming a paused meeting gives its broadcast a new start.
 */
export function showsOf(
  row: ControlRow,
  meetingId: number,
  startedAtMs: number,
): ShownByTheControlRow {
  if (!isStreamingOrPaused(row)) return 'nothingOnAir';
  const named = meetingNamed(row);
  if (named !== null && named !== meetingId) return 'anotherMeetingOnAir';
  return startedAtMs > 0 && row.startedAtMs === startedAtMs
    ? 'thisBroadcastOnAir'
    : 'aBroadcastNotKnownToBeThisOne';
}

export function parseRecordingAnswer(raw: RawAnswer, askedAtClock: number): WowzaRecording {
  const notRead = wowzaRecordingNotRead(askedAtClock);
  return read(raw, notRead, (answer) => {
    if (!saysSuccess(answer)) {
      // A meeting that was deleted has no recording at vorbels, and the computer's must not wait
      // for one for ever.
      const isUnknown = anyTextIn(answer, 'message') === NO_SUCH_MEETING;
      return isUnknown ? wowzaRecordingNoneShown(askedAtClock) : notRead;
    }
    const event = objectIn(answer, 'event');
    if (event === null) return notRead;
    if (smallNumberIn(event, 'withheld') === 1) return wowzaRecordingWithheld(askedAtClock);
    if (isNull(event, 'assetid')) return wowzaRecordingNoneShown(askedAtClock);
    return wowzaRecordingShown(
      askedAtClock,
      isNull(event, 'recordedatms') ? 0 : neededNumberIn(event, 'recordedatms'),
      anyTextIn(event, 'path').includes(A_DEVICES_COPY),
    );
  });
}

/**
 * When people made each version of a meeting's recording, 0 for a time not known. Versions that
 * vorbels made by itself, from the pieces that a restart left, don't count. Null when vorbels does
 * not say, or while a version is being made.
 */
export function parseVersionsAnswer(raw: RawAnswer): readonly number[] | null {
  return read(raw, null, (answer) => {
    if (!saysSuccess(answer)) return null;
    const { recordingAvailable, versions, busy } = answer;
    if (recordingAvailable === false) return [];
    // Looking for a recording's key frames makes no version.
    const isMakingOne = isARecord(busy) && busy['kind'] !== 'keyframes';
    if (!Array.isArray(versions) || isMakingOne) return null;
    const byPeople = versions.filter(isARecord).filter((version) => !isNull(version, 'madeBy'));
    return byPeople.map((version) => numberIn(version, 'madeAtMs', 0));
  });
}

export function parseSignedInAnswer(raw: RawAnswer): SignedInPerson {
  if (raw.status === HTTP_SIGNED_OUT) return signedInEnded;
  return read(raw, signedInNotSaid, (answer) => {
    const person = objectIn(answer, 'person');
    const account = objectIn(answer, 'account');
    const isWhole = saysSuccess(answer) && person !== null && account !== null;
    if (!isWhole || numberIn(person, 'id', 0) <= 0) return signedInNotSaid;
    return {
      kind: 'signedIn',
      person: neededNumberIn(person, 'id'),
      council: neededTextIn(account, 'uid'),
    };
  });
}

export function isAt(answer: SignedInPerson, council: string): boolean {
  return answer.kind === 'signedIn' && answer.council === council;
}

export function parseStopAnswer(raw: RawAnswer): StopAnswer {
  if (raw.status === HTTP_SIGNED_OUT) return 'sessionEnded';
  return read(raw, 'notSaid', (answer) => {
    if (saysSuccess(answer)) return 'stopped';
    switch (anyTextIn(answer, 'message')) {
      case 'Account Not Found':
        return 'sessionEnded';
      case 'Event Not Found':
        return 'meetingUnknown';
      default:
        return 'notSaid';
    }
  });
}

function read<Answer>(
  raw: RawAnswer,
  notRead: Answer,
  reader: (answer: Record<string, unknown>) => Answer,
): Answer {
  const answer = answerIn(raw);
  if (answer === null) return notRead;
  try {
    return reader(answer);
  } catch (error) {
    if (error instanceof NotAnAnswer) return notRead;
    throw error;
  }
}
