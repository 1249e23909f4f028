/**
 * Words for what has become of this device's recordings, and the notices while one is being sent.
 */
import type { HeldWord, Recording, SendingState } from '../../../protocol/finishProtocol.ts';
import type { DeviceKind } from '../../capture/deviceKind.ts';
import { meetingName } from '../../words/names.ts';

export type SendingNotice = {
  recording: string;
  sentence: string;
  sentSoFar: string | null;
  /** True when the officer must act: the sentence is then shown as a warning. */
  forTheOfficer: boolean;
};

/** The reasons, as vorbels gives them, for which a recording filled a gap in vorbels's own. */
const GAP_REASONS: readonly string[] = [
  'connectionReplaced',
  'framesDropped',
  'framesNotSent',
  'framesWaitingAtStop',
  'vorbelsDroppedTheMeeting',
  'notReachingAfterOnAir',
  'neverOnAir',
  'recordingBeganElsewhere',
];
/** The reasons for which a recording was sent because vorbels had made none. */
const NO_OWN_RECORDING_REASONS: readonly string[] = [
  'recordedWithoutOndraval',
  'sentByHand',
  'noRecordingAtVorbels',
];

const CALL_SUPPORT_BY_KIND: Readonly<Record<DeviceKind, string>> = {
  tablet: 'Call support, and keep the app on this device: removing the app removes the recording.',
  computer: 'Call support.',
};
const MESSAGE_KEEP_OPEN_UNTIL_SENT =
  'Keep Ondraval open until this says sent. If this device locks or you leave the app, sending carries on for a short while, then waits until you open Ondraval again.';
const MESSAGE_KEEP_ON_UNTIL_SENT =
  'Keep the device switched on and connected until it has been sent.';
const MESSAGE_KEEP_THE_APP_WHILE_WAITING = 'Keep the app on this device while it is waiting.';

/**
 * Gives the state of sending as the officer should see it. A join that failed is only tried again
 * after an hour or at the next start, so the officer isn't told that the recording is still being
 * finished.
 */
export function sendingForTheOfficer(recording: Recording): SendingState {
  const { sending, over, joining, joinFailed } = recording;
  const isLeftUnjoined = sending === 'undecided' && over && joinFailed && !joining;
  return isLeftUnjoined ? 'cannotBeJoined' : sending;
}

/** Gives null when there is nothing to say about the recording now. */
export function sendingNoticeFor(
  recording: Recording,
  signedInCouncil: string,
  kind: DeviceKind,
  sendsOnlyWhileOpen = false,
): SendingNotice | null {
  const meeting = meetingName(recording.meetingTitle, recording.meetingId);
  const notice = { recording: recording.id, sentSoFar: null, forTheOfficer: false };
  const sentSoFar = sentSoFarLine(recording.sentBytes, recording.totalBytes);
  const sending = sendingForTheOfficer(recording);
  switch (sending) {
    case 'waiting':
      return {
        ...notice,
        sentence: waitingSentence(recording, meeting, signedInCouncil),
        sentSoFar: recording.sentBytes > 0 ? sentSoFar : null,
        forTheOfficer: waitingIsForTheOfficer(recording, signedInCouncil),
      };
    case 'going':
      return {
        ...notice,
        sentence:
          `This device's own recording of ${meeting} is being sent to Ondraval. ` +
          (sendsOnlyWhileOpen ? MESSAGE_KEEP_OPEN_UNTIL_SENT : MESSAGE_KEEP_ON_UNTIL_SENT),
        sentSoFar,
      };
    case 'sent':
      return recording.sentLineShown
        ? {
            ...notice,
            sentence: `This device's own recording of ${meeting} has all been sent to Ondraval.`,
          }
        : null;
    case 'refused':
    case 'cannotBeJoined':
      return {
        ...notice,
        sentence: neverSentSentence(sending, meeting, kind),
        forTheOfficer: true,
      };
    default:
      return null;
  }
}

/** Says in the list after a meeting what has become of a recording. */
export function recordingFateSentence(
  recording: Recording,
  signedInCouncil: string,
  kind: DeviceKind,
): string {
  const sending = sendingForTheOfficer(recording);
  switch (sending) {
    case 'notNeeded':
      return "Not needed: the recording Ondraval made itself is the meeting's archive.";
    case 'waiting':
      return joined(
        'Waiting to be sent to Ondraval.',
        waitingReasonSentence(recording, signedInCouncil),
      );
    case 'going':
      return 'Being sent to Ondraval.';
    case 'sent':
      if (recording.dueBecause.some((word) => GAP_REASONS.includes(word))) {
        return 'Sent. It filled a gap in the recording Ondraval made itself.';
      }
      // A recording that somebody released may have replaced the meeting's earlier one.
      return !recording.released &&
        recording.dueBecause.some((word) => NO_OWN_RECORDING_REASONS.includes(word))
        ? 'Sent. Ondraval had no recording of its own of this meeting.'
        : "Sent. It is the meeting's recording at Ondraval.";
    case 'undecided':
      return 'Not decided yet: this device is still finishing it.';
    case 'noMeeting':
      return 'Not sent yet: choose the meeting it is of.';
    case 'held':
      return heldInWords(recording.heldBecause);
    case 'refused':
    case 'cannotBeJoined': {
      const meeting = meetingName(recording.meetingTitle, recording.meetingId);
      return neverSentSentence(sending, meeting, kind);
    }
    default:
      return '';
  }
}

const HELD_IN_WORDS: Readonly<Record<HeldWord, string>> = {
  laterBroadcast:
    'Held: the meeting was broadcast again later, and sending this recording would put it in place of the later one.',
  recordingAtVorbelsNotDated:
    'Held: Ondraval has a recording of this meeting from another device, and cannot tell which is the later.',
  tabletsCopyShort:
    "Held: this device's recording is shorter than the meeting, so the recording Ondraval made is the better one.",
  copyShort:
    "Held: this device's recording is shorter than the meeting, so the recording Ondraval made is the better one.",
  partsLeftOutWowzaHasIt:
    "Held: parts of this device's recording were left out of it, and the recording Ondraval made may be the longer.",
  meetingHasARecording: 'Held: the meeting already has a recording at Ondraval.',
};

function heldInWords(heldBecause: HeldWord | null): string {
  const said = heldBecause === null ? undefined : HELD_IN_WORDS[heldBecause];
  return said ?? 'Held: this device is keeping it until someone decides.';
}

/** Says why the recording waits. The text is empty if there is nothing to add. */
function waitingReasonSentence(recording: Recording, signedInCouncil: string): string {
  const { council } = recording;
  const isOfThisCouncil = council === signedInCouncil;
  const forAnother = `It was recorded for ${council}, and the device needs someone at ${council} signed in. It is asked to try again each time someone signs in, and each time the app is opened.`;
  const asksAgain = `The device will ask again by itself while the person who sent it is signed in. If someone else at ${council} signs in, the device sends the recording again as them.`;
  switch (recording.waitingFor) {
    case 'signIn':
      return isOfThisCouncil
        ? `The device needs someone at ${council} signed in, and when it last tried nobody was, or their sign-in had ended. It is asked to try again each time someone signs in, and each time the app is opened. If it stays waiting, sign out and sign in again.`
        : forAnother;
    case 'anotherCouncil':
      return isOfThisCouncil
        ? `It was recorded for ${council}, and when the device last tried, the person signed in was at another council. It is asked to try again each time someone signs in, and each time the app is opened.`
        : forAnother;
    case 'ondraval':
      return isAllSent(recording)
        ? asksAgain
        : 'Ondraval is not answering, or has asked the device to wait. The device will try again by itself. If it stays waiting, call support.';
    case 'theBroadcast':
      return 'The device leaves it while it is broadcasting a meeting, and tries again once the broadcast is over.';
    case 'network':
      return (
        networkReason(recording, asksAgain) + " If it stays waiting, check the device's connection."
      );
    default:
      return '';
  }
}

const KILOBYTE = 1000;
const TENTH_OF_A_MEGABYTE = 100_000;
const MEGABYTE = 1_000_000;

/** Gives null while the size to send isn't known. */
export function sentSoFarLine(sentBytes: number, totalBytes: number): string | null {
  if (totalBytes <= 0) return null;
  const inUnits = (unit: number) => {
    const total = Math.max(1, Math.round(totalBytes / unit));
    // Rounding down keeps the line from saying that everything is sent before it is.
    const sent =
      sentBytes >= totalBytes ? total : Math.min(total, Math.floor(Math.max(0, sentBytes) / unit));
    return { s: sent, t: total };
  };
  if (totalBytes < MEGABYTE) {
    const { s, t } = inUnits(KILOBYTE);
    return `${s} of ${t} kB sent so far.`;
  }
  if (totalBytes < 10 * MEGABYTE) {
    const { s, t } = inUnits(TENTH_OF_A_MEGABYTE);
    return `${(s / 10).toFixed(1)} of ${(t / 10).toFixed(1)} MB sent so far.`;
  }
  const { s, t } = inUnits(MEGABYTE);
  return `${s} of ${t} MB sent so far.`;
}

function waitingSentence(recording: Recording, meeting: string, signedInCouncil: string): string {
  const reason = waitingReasonSentence(recording, signedInCouncil);
  return isAllSent(recording)
    ? joined(
        `Ondraval has all of this device's own recording of ${meeting}, and the device is waiting to hear that it is in the archive.`,
        reason,
        MESSAGE_KEEP_THE_APP_WHILE_WAITING,
      )
    : joined(
        `This device's own recording of ${meeting} is waiting to be sent to Ondraval.`,
        reason,
      );
}

function waitingIsForTheOfficer(recording: Recording, signedInCouncil: string): boolean {
  switch (recording.waitingFor) {
    case 'signIn':
      return true;
    case 'anotherCouncil':
      return recording.council !== signedInCouncil;
    case 'network':
      return recording.sentBytes <= 0;
    default:
      return false;
  }
}

function neverSentSentence(
  sending: 'refused' | 'cannotBeJoined',
  meeting: string,
  kind: DeviceKind,
): string {
  const sentence =
    sending === 'refused'
      ? `Ondraval would not take this device's own recording of ${meeting}, and the device will not send it again. The recording is still on this device. `
      : `This device could not put its own recording of ${meeting} together, so it has not been sent to Ondraval. What it recorded is still on this device. `;
  return sentence + CALL_SUPPORT_BY_KIND[kind];
}

function networkReason(recording: Recording, asksAgain: string): string {
  if (isAllSent(recording)) return asksAgain;
  return recording.sentBytes > 0
    ? 'The device will carry on sending it by itself.'
    : 'The device will send it by itself.';
}

function isAllSent({ sentBytes, totalBytes }: Recording): boolean {
  return totalBytes > 0 && sentBytes >= totalBytes;
}

function joined(...sentences: string[]): string {
  return sentences.filter((sentence) => sentence !== '').join(' ');
}
