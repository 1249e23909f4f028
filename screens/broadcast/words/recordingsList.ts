/**
 * Words for the list of this device's recordings, and for choosing which meeting a recording
 * belongs to.
 */
import { KEPT_FOR_MILLISECONDS, type Recording } from '../../../protocol/finishProtocol.ts';
import { isolated } from '../../words/names.ts';
import { durationWords, londonClock, londonDay, shortLength } from '../../words/times.ts';

export const LABEL_WHAT_BECAME_OF_THE_RECORDINGS = 'What became of the recordings';
export const LABEL_NO_MEETING_CHOSEN = 'No meeting chosen yet';
export const MESSAGE_WHEN_RECORDED_NOT_KNOWN = 'When it was recorded is not known';
export const MESSAGE_LENGTH_NOT_KNOWN = 'Length not known';
export const MESSAGE_SENT_AT_THE_NEXT_TRY = 'It is sent at the next try.';
export const MESSAGE_NOT_NOTED = 'This device could not note that. Try again.';
export const MESSAGE_WHICH_MEETING_FILE = 'Which meeting is this file of?';
export const MESSAGE_MEETING_NOT_KEPT = 'This device could not keep the meeting chosen. Try again.';

export const RECORDINGS_WORDS = {
  madeWithoutOndraval: 'Recorded on this device while Ondraval was not answering.',
  sentByHand: 'A file sent by hand from this device.',
  itsThisCouncils: "It is this council's recording",
  leaveIt: 'Leave it',
  sendItAnyway: 'Send it anyway',
  sendIt: 'Send it',
  doNotSendIt: 'Do not send it',
  chooseItsMeeting: 'Choose its meeting',
  takeItOff: 'Take it off this list',
  takeItOffYes: 'Take it off',
  keepItOn: 'Keep it on the list',
  thisMeeting: 'This meeting',
  meetingsNotRead: 'The meetings could not be read. Try again.',
  noMeetingsForTheFile:
    'Ondraval has no meetings of this council, so none can be chosen for this file.',
  noMeetingsForTheRecording:
    'Ondraval has no meetings of this council, so none can be chosen for this recording.',
} as const;

export function groupHeading(name: string, n: number): string {
  return n === 1 ? `${name}, ${n} recording` : `${name}, ${n} recordings`;
}

export function recordedOnLine(beganAt: number): string {
  return `Recorded on ${londonDay(beganAt)} at ${londonClock(beganAt)}`;
}

export function lengthLine(seconds: number): string {
  return `Length ${shortLength(seconds)}`;
}

export function unknownCouncilLine(council: string): string {
  return `Recorded for a council Ondraval does not know: ${council}.`;
}

export function silenceFilledLine(seconds: number): string {
  return `This device recorded nothing for ${durationWords(seconds)} of it, which are silence.`;
}

export function sendAnywayQuestion(meeting: string): string {
  return `Send this device's recording of ${meeting}? It will become the meeting's recording in place of the one Ondraval has.`;
}

export function thisCouncilsQuestion(council: string, signedInCouncil: string): string {
  return `This recording was made for ${council}, which Ondraval does not know. Make it a recording of ${signedInCouncil}?`;
}

export function takeOffQuestion(recording: Recording, meeting: string, now: number): string {
  const { lastSoundAt, lastRecordedAt, beganAt } = recording;
  const recordedAt = lastSoundAt || lastRecordedAt || beganAt;
  const isRemovedAtOnce = recordedAt > 0 && now - recordedAt >= KEPT_FOR_MILLISECONDS;
  const until = isRemovedAtOnce
    ? 'It was recorded more than 30 days ago, so this device removes it at once'
    : 'This device keeps it for 30 days after it was recorded, then removes it';
  return `Take this device's recording of ${meeting} off the list? It has not been sent to Ondraval. ${until}, and it cannot be got back.`;
}

export function recordingsToLookAtLine(n: number): string {
  return n === 1
    ? `This device has ${n} recording to look at`
    : `This device has ${n} recordings to look at`;
}

export function whichMeetingQuestion(beganAt: number): string {
  return `Which meeting was recorded on ${londonDay(beganAt)} at ${londonClock(beganAt)}?`;
}

const MONTHS = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
];

/** Turns a day such as "2026-03-05" into "5 March". */
function meetingDayWords(day: string): string {
  const [, month, dayOfTheMonth] = day.split('-').map(Number);
  return `${dayOfTheMonth} ${MONTHS[(month ?? 0) - 1] ?? ''}`;
}

type MeetingToChoose = { title: string; day: string; time: string };

export function meetingAndItsDay(meeting: MeetingToChoose): string {
  return `${isolated(meeting.title)}, ${meetingDayWords(meeting.day)} at ${meeting.time}`;
}

export function thisMeetingLabel(meeting: MeetingToChoose): string {
  return `This meeting: ${meetingAndItsDay(meeting)}`;
}
