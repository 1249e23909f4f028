/** What the lamp says while a meeting is on air. It never says more than is known. */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import type { Lamp } from '../console/Lamp.tsx';
import type { BroadcastControllerState, PublicBroadcast } from '../controller/controllerState.ts';
import { ANOTHER_SYSTEM_JUDGEMENT_IN_WORDS } from '../words/anotherSystem.ts';
import {
  BROWSER_RELAY_WORDS,
  type HeardOnAir,
  MESSAGE_CAPTURE_NOT_ANSWERING,
  MESSAGE_RECONNECTING,
  JUDGEMENT_IN_WORDS,
} from '../words/capture.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { BROADCAST_STEPS_IN_WORDS } from '../words/steps.ts';

type Broadcast = Pick<BroadcastControllerState, 'capture' | 'captureNotAnswering'>;
type PublicAsKnown = Pick<PublicBroadcast, 'on' | 'streamNotStopped'>;
type BroadcastToThePublic = Broadcast & { publicBroadcast: PublicAsKnown };

/** A shorter loss is over before anybody could do something about it. */
const LOST_AFTER_MILLISECONDS = 5000;

const NOT_ANSWERING: Lamp = { says: MESSAGE_CAPTURE_NOT_ANSWERING, tally: 'not-heard' };

export function connectionIsLost(
  { capture, captureNotAnswering }: Broadcast,
  now: number,
): boolean {
  const { paused, lostAt, link } = capture;
  if (captureNotAnswering || paused || lostAt <= 0 || link === 'connected') return false;
  return now - lostAt >= LOST_AFTER_MILLISECONDS;
}

/** The state of a meeting on air, as the whole screen shows it. */
export type Standing = 'live' | 'paused' | 'lost';

export function standingOf(broadcast: Broadcast, now: number): Standing {
  if (broadcast.capture.paused) return 'paused';
  return connectionIsLost(broadcast, now) ? 'lost' : 'live';
}

/**
 * Public broadcast may have been switched off for one item. If nobody noticed that it stayed off,
 * listeners would miss the rest of the meeting.
 */
export function heardOnAir<Judgement extends OnAirJudgement | null>(
  onAir: Judgement,
  { on, streamNotStopped }: PublicAsKnown,
): Judgement | 'notPublic' {
  return onAir === 'onAir' && on === false && !streamNotStopped ? 'notPublic' : onAir;
}

export function onAirLamp(
  broadcast: BroadcastToThePublic,
  standing: Standing,
  isResuming: boolean,
): Lamp {
  if (standing === 'lost') return { says: MESSAGE_RECONNECTING, tally: 'not-heard', reads: 'word' };
  return standing === 'paused' ? pausedLamp(broadcast) : liveLamp(broadcast, isResuming);
}

/**
 * `isResuming` is true after a pause, until the capture reports that the meeting is on air again.
 */
export function liveLamp(
  { capture, captureNotAnswering, publicBroadcast }: BroadcastToThePublic,
  isResuming: boolean,
): Lamp {
  if (captureNotAnswering) return NOT_ANSWERING;
  if (capture.muted) return { says: ON_AIR_WORDS.muted, tally: 'not-heard', reads: 'word' };
  const judgement = heardOnAir(capture.onAir ?? 'starting', publicBroadcast);
  if (judgement === 'starting' && isResuming) {
    return { says: BROADCAST_STEPS_IN_WORDS.endingThePause };
  }
  // The lamp says so because listeners would miss the meeting if the sound stayed on after a break.
  if (judgement === 'onAir' && capture.adjournmentSound) {
    return { says: ON_AIR_WORDS.adjournmentSound, tally: 'not-heard', reads: 'phrase' };
  }
  const says =
    judgement === 'notReaching' ? whyNotReaching(capture) : JUDGEMENT_IN_WORDS[judgement];
  return lampOf(judgement, says);
}

/** A pause on this device can go on after vorbels has ended the broadcast. */
function pausedLamp({ capture, captureNotAnswering }: Broadcast): Lamp {
  if (captureNotAnswering) return NOT_ANSWERING;
  const judgement = capture.onAir === 'noLongerLive' ? 'noLongerLive' : 'paused';
  return lampOf(judgement, JUDGEMENT_IN_WORDS[judgement]);
}

export function anotherSystemLamp(judgement: HeardOnAir): Lamp {
  return lampOf(judgement, ANOTHER_SYSTEM_JUDGEMENT_IN_WORDS[judgement]);
}

/** True if the browser can't reach its relay, as only a new page connects again. */
export function aReloadHelps({ capture, captureNotAnswering }: Broadcast): boolean {
  const isUnheard = !captureNotAnswering && !capture.muted && capture.onAir === 'notReaching';
  return isUnheard && capture.soundNotTaken === true;
}

function whyNotReaching(capture: Broadcast['capture']): string {
  if (capture.soundNotTaken) return BROWSER_RELAY_WORDS.soundNotTaken;
  if (capture.soundTakenNothingArriving) return BROWSER_RELAY_WORDS.soundTakenButNotHeard;
  return capture.link === 'connected'
    ? BROWSER_RELAY_WORDS.linkConnected
    : JUDGEMENT_IN_WORDS.notReaching;
}

/** `onAirReads` is for Teams, whose sentence for being on air is longer. */
export function lampOf(
  judgement: HeardOnAir,
  says: string,
  onAirReads: 'word' | 'phrase' = 'word',
): Lamp {
  switch (judgement) {
    case 'onAir':
      return { says, tally: 'on-air', reads: onAirReads };
    case 'notPublic':
      return { says, tally: 'not-heard', reads: 'phrase' };
    case 'starting':
    case 'paused':
      return { says };
    default:
      return { says, tally: 'not-heard' };
  }
}
