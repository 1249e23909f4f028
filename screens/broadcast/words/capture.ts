/** Sentences for what the capture reports about a broadcast. */
import type {
  AnswerWanted,
  CapturePhase,
  LinkAsTold,
  OnAirJudgement,
} from '../../../protocol/captureProtocol.ts';
import { lengthInWords, londonClock, londonClockWithSeconds, whenSaid } from '../../words/times.ts';
import { meetingName } from '../../words/names.ts';

export const LINK_IN_WORDS: Readonly<Record<LinkAsTold, string>> = {
  connecting: 'Connecting to Ondraval…',
  retrying: 'Cannot reach Ondraval. Trying again.',
  connected: 'Ready to go live. The room is not being broadcast yet.',
};

/** What listeners hear of a meeting. With public broadcast off, they hear none that is on air. */
export type HeardOnAir = OnAirJudgement | 'notPublic';

export const JUDGEMENT_IN_WORDS: Readonly<Record<HeardOnAir, string>> = {
  starting: 'Starting…',
  onAir: 'On air',
  notPublic: 'Nobody can listen',
  notConfirmed: 'Sending. Ondraval has not confirmed it is arriving.',
  notReaching: 'Not reaching Ondraval. Trying again.',
  notReachingListeners: 'Arriving, but not reaching listeners. Call support.',
  noLongerLive: 'Ondraval no longer shows this meeting as live.',
  paused: 'Paused. Nothing from the room is being sent.',
};

/** Replaces every line about the connection and about being on air, as neither is known then. */
export const MESSAGE_CAPTURE_NOT_ANSWERING =
  "This device's broadcast is not answering, so whether it is on air is not known. If this lasts, call support.";

export type BusyPhase = Exclude<CapturePhase, 'idle'>;

export const CAPTURE_PHASES_IN_WORDS: Readonly<Record<BusyPhase, string>> = {
  prepared:
    'This device is connected to Ondraval, ready to broadcast a meeting. Nothing from the room is being sent.',
  live: 'This device is broadcasting a meeting.',
  resuming: 'This device is recording a meeting it was broadcasting. It is not sending it.',
  recordingOnly:
    'This device is recording a meeting while Ondraval is not answering. Nobody is hearing it.',
};

const OTHER_COUNCIL_PHASES_IN_WORDS: Readonly<Record<Exclude<BusyPhase, 'recordingOnly'>, string>> =
  {
    prepared: 'is still connected, ready to broadcast a meeting for another council',
    live: 'is still sending a meeting for another council',
    resuming: 'is recording a meeting it was broadcasting for another council',
  };

/** Says that this device is busy with another council than the one signed in to. */
export function otherCouncilSentence(
  phase: BusyPhase,
  councilGiven: string | null,
  meeting: string,
): string {
  const council = councilGiven ?? '';
  if (phase === 'recordingOnly') {
    return `This device is recording a meeting for ${council} with Ondraval not answering. Stopping it here stops this device's recording only.`;
  }
  return `This device ${OTHER_COUNCIL_PHASES_IN_WORDS[phase]} (${council}): ${meeting}. Stopping it here stops this device's broadcast only. Someone signed in to that council must then end the meeting.`;
}

export const MESSAGE_BROADCAST_REFUSED =
  "Ondraval refused this device's broadcast, so the meeting cannot be started from here. Call support.";
export const MESSAGE_MICROPHONE_NOT_OPENED =
  'The microphone could not be opened. Another app may be using it. Close other apps and try again.';
export const MESSAGE_DEVICE_WOULD_NOT_START =
  'This device would not start the broadcast. Open Ondraval on the screen and try again.';
export const MESSAGE_STOPPED_UNASKED =
  'The broadcast stopped on this device without being asked to. Nothing is being sent from here.';

/** Shown on the on-air screen while the connection is lost. */
export const MESSAGE_RECONNECTING = 'Reconnecting';
export const MESSAGE_LISTENERS_NOT_HEARING = 'Listeners are not hearing the meeting.';
export const MESSAGE_CONNECTION_DROPPED = 'The connection to Ondraval dropped.';
export const MESSAGE_STILL_RECORDING = 'This device keeps recording the whole meeting.';
export const MESSAGE_RECONNECTING_BY_ITSELF = 'It is reconnecting by itself.';
export const MESSAGE_GAP_FILLED_AFTERWARDS =
  "Any gap is filled from this device's recording after the meeting.";
export const LABEL_SOUND_IN_THE_ROOM = 'Sound in the room';

export function connectionLostLine(lostAt: number, attempt: number): string {
  const time = londonClockWithSeconds(lostAt);
  return attempt > 0
    ? `Connection lost at ${time}. Trying again, attempt ${attempt}.`
    : `Connection lost at ${time}. Trying again.`;
}

export function backOnAirLine(backOnAirAt: number, lostForSeconds: number): string {
  return `Back on air at ${londonClockWithSeconds(backOnAirAt)}. Lost for ${lengthInWords(lostForSeconds)}.`;
}

export function sleptAndBackLine(
  sleptAt: number,
  backOnAirAt: number,
  lostForSeconds: number,
): string {
  const slept = `This device slept at ${londonClockWithSeconds(sleptAt)}. `;
  return slept + backOnAirLine(backOnAirAt, lostForSeconds);
}

/** Shown when a broadcast made by the web browser isn't reaching listeners. */
export const BROWSER_RELAY_WORDS = {
  linkConnected:
    'This device is connected, but Ondraval reads nothing arriving from it. Trying again.',
  soundNotTaken:
    'Ondraval is not receiving the sound from this browser. Reload this page to carry on broadcasting.',
  soundTakenButNotHeard:
    'Ondraval is receiving the sound from this browser, but listeners may not be hearing it. Carry on, and call support.',
} as const;

export function stoppedSentence(stoppedAt: number): string {
  return `The broadcast stopped on this device at ${londonClock(stoppedAt)}.`;
}

export function recordingAgainSentence(stoppedAt: number, beganAgainAt: number): string {
  return `${stoppedSentence(stoppedAt)} The device has been recording again since ${londonClock(beganAgainAt)}.`;
}

/** The question that the officer is asked after a broadcast was lost. */
export function lostBroadcastSentence(
  { because, lostAtClock, backAtClock }: AnswerWanted,
  title: string | null,
  meetingId: number,
  now: number,
): string {
  const meeting = meetingName(title, meetingId);
  const lost = whenSaid(lostAtClock, now);
  const back = whenSaid(backAtClock, now);
  const asks = ', and has sent nothing since. Is the meeting still going on?';
  const cameBack = ` It came back to the meeting${back}${asks}`;
  const sentences: Record<AnswerWanted['because'], string> = {
    slept: `This device slept${lost} and woke${back} while broadcasting ${meeting}${asks}`,
    computerWentDown: `This device began to shut down, restart or log out${lost} while broadcasting ${meeting}.${cameBack}`,
    computerRestarted: `This device has been restarted since it stopped broadcasting ${meeting}${lost}.${cameBack}`,
    wokeWhileNotRunning: `This device stopped broadcasting ${meeting}${lost}, and has slept since.${cameBack}`,
    couldNotTell: `This device stopped broadcasting ${meeting}${lost}, and cannot tell whether it has slept since.${cameBack}`,
  };
  return sentences[because];
}

export const LABEL_LISTENERS = 'Listeners';

/** Says what listeners hear, and how many there are if that is known. */
export function listenersHearingLine(judgement: HeardOnAir | null, now: number | null): string {
  switch (judgement) {
    case 'onAir':
      return now === null ? 'Hearing it' : `Hearing it · ${now} now`;
    case 'notPublic':
    case 'notReachingListeners':
    case 'notReaching':
      return 'Not reaching listeners';
    case 'paused':
      return 'Hearing silence';
    default:
      return 'Not known';
  }
}
