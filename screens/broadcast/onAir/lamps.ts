/** What the lamp says while a meeting is on air: never more than is known. */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import type { Lamp } from '../console/Lamp.tsx';
import type { BroadcastControllerState } from '../controller/controllerState.ts';
import { ANOTHER_SYSTEM_JUDGEMENT_IN_WORDS } from '../words/anotherSystem.ts';
import {
  BROWSER_RELAY_WORDS,
  MESSAGE_CAPTURE_NOT_ANSWERING,
  MESSAGE_RECONNECTING,
  JUDGEMENT_IN_WORDS,
} from '../words/capture.ts';
import { ON_AIR_WORDS } from '../words/onAir.ts';
import { BROADCAST_STEPS_IN_WORDS } from '../words/steps.ts';

type Broadcast = Pick<BroadcastControllerState, 'capture' | 'captureNotAnswering'>;

/** A shorter loss mends itself before anybody could act on it. */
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

/** How a meeting on air stands, as far as the whole screen speaks of it. */
export type Standing = 'live' | 'paused' | 'lost';

export function standingOf(broadcast: Broadcast, now: number): Standing {
  if (broadcast.capture.paused) return 'paused';
  return connectionIsLost(broadcast, now) ? 'lost' : 'live';
}

export function onAirLamp(broadcast: Broadcast, standing: Standing, isResuming: boolean): Lamp {
  if (standing === 'lost') return { says: MESSAGE_RECONNECTING, tally: 'not-heard', reads: 'word' };
  return standing === 'paused' ? pausedLamp(broadcast) : liveLamp(broadcast, isResuming);
}

/** `isResuming`: it has been paused, and nothing was said of it since. */
export function liveLamp({ capture, captureNotAnswering }: Broadcast, isResuming: boolean): Lamp {
  if (captureNotAnswering) return NOT_ANSWERING;
  if (capture.muted) return { says: ON_AIR_WORDS.muted, tally: 'not-heard', reads: 'word' };
  const judgement = capture.onAir ?? 'starting';
  if (judgement === 'starting' && isResuming) {
    return { says: BROADCAST_STEPS_IN_WORDS.endingThePause };
  }
  // Left on after a break, it would play in place of the whole meeting.
  if (judgement === 'onAir' && capture.adjournmentSound) {
    return { says: ON_AIR_WORDS.adjournmentSound, tally: 'not-heard', reads: 'phrase' };
  }
  const says =
    judgement === 'notReaching' ? whyNotReaching(capture) : JUDGEMENT_IN_WORDS[judgement];
  return lampOf(judgement, says);
}

/** Of a pause, which may outlive the broadcast at vorbels. */
function pausedLamp({ capture, captureNotAnswering }: Broadcast): Lamp {
  if (captureNotAnswering) return NOT_ANSWERING;
  const judgement = capture.onAir === 'noLongerLive' ? 'noLongerLive' : 'paused';
  return lampOf(judgement, JUDGEMENT_IN_WORDS[judgement]);
}

export function anotherSystemLamp(judgement: OnAirJudgement): Lamp {
  return lampOf(judgement, ANOTHER_SYSTEM_JUDGEMENT_IN_WORDS[judgement]);
}

/** A browser's broadcast that does not reach its relay only begins again with the page. */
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

/** `onAirReads`: Teams says more than that it is on air. */
export function lampOf(
  judgement: OnAirJudgement,
  says: string,
  onAirReads: 'word' | 'phrase' = 'word',
): Lamp {
  switch (judgement) {
    case 'onAir':
      return { says, tally: 'on-air', reads: onAirReads };
    case 'starting':
    case 'paused':
      return { says };
    default:
      return { says, tally: 'not-heard' };
  }
}
