/**
 * The word that the officer is told about a live meeting. "onAir" alone says that listeners hear
 * it, and it rests on vorbels's figures from Wowza: this computer's own connection proves too
 * little.
 */
import type { OnAirJudgement } from '../../../protocol/captureProtocol.ts';
import { STATE_LIVE, type VorbelsStreamAnswer } from './streamAnswer.ts';

/** All times are whole ticks in milliseconds. */
export type OnAirFacts = {
  vorbelsStillHasTheMeeting: boolean;
  pausedOnThisDevice: boolean;
  /** Counted from the end of this device's last pause, if that is shorter. */
  millisecondsSinceGoLive: number;
  connectedToWowza: boolean;
  /**
   * True until this broadcast's first connection, or first failed try. A try that was stopped has
   * not failed.
   */
  connectionNeitherUpNorFailedYet: boolean;
  millisecondsConnected: number;
  lastAnswer: VorbelsStreamAnswer | null;
  millisecondsSinceLastAnswer: number;
};

/** Just after the start, vorbels has not checked the stream yet. */
const STARTING_ALLOWANCE_MILLISECONDS = 20_000;
/** The stream is asked about every 3 seconds: after this long, two answers or more are missing. */
export const ANSWER_FRESH_FOR_MILLISECONDS = 8000;
/** vorbels's figures lag behind a fresh connection. */
const CONNECTION_SETTLING_MILLISECONDS = 20_000;

export function judgeOnAir(facts: OnAirFacts): OnAirJudgement {
  if (!facts.vorbelsStillHasTheMeeting) return 'noLongerLive';
  if (facts.pausedOnThisDevice) return 'paused';

  const justStarted = facts.millisecondsSinceGoLive <= STARTING_ALLOWANCE_MILLISECONDS;
  if (!facts.connectedToWowza) {
    return facts.connectionNeitherUpNorFailedYet && justStarted ? 'starting' : 'notReaching';
  }

  const notConfirmed = justStarted ? 'starting' : 'notConfirmed';
  const answer = facts.lastAnswer;
  const isFresh = facts.millisecondsSinceLastAnswer <= ANSWER_FRESH_FOR_MILLISECONDS;
  if (answer === null || !isFresh || answer.bytesInRate === null) return notConfirmed;

  const nothingArrives = answer.bytesInRate === 0;
  const pushIsDown = answer.pushConnected === false;
  const isSettling = facts.millisecondsConnected <= CONNECTION_SETTLING_MILLISECONDS;
  if (isSettling && (nothingArrives || pushIsDown)) return notConfirmed;

  // vorbels goes on saying "live" for up to half a minute after sound stops arriving or being
  // passed on, so the figures are asked before the state.
  if (nothingArrives) return 'notReaching';
  if (pushIsDown) return justStarted ? 'starting' : 'notReachingListeners';
  return answer.state === STATE_LIVE ? 'onAir' : notConfirmed;
}
