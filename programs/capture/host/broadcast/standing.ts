/** How the broadcast stands: its phase, the On air word told of it, and for how long. */
import type { CapturePhase, OnAirJudgement } from '../../../../protocol/captureProtocol.ts';

export type BroadcastPhase = Exclude<CapturePhase, 'idle'>;

type Written = {
  phase: BroadcastPhase;
  onAir: OnAirJudgement | null;
  /** Since the phase, the On air word or, outside live, the link changed. */
  ticksAsItIs: number;
  ticksLive: number;
  /** This capture took the meeting live itself, and has held it since. */
  heldFromGoingLive: boolean;
};

export type Standing = Readonly<Written>;

export function standingFrom(phase: BroadcastPhase): Standing {
  return { phase, onAir: null, ticksAsItIs: 0, ticksLive: 0, heldFromGoingLive: false };
}

export function countTheTickAsItIs(standing: Written): void {
  standing.ticksAsItIs += 1;
  if (standing.phase === 'live') standing.ticksLive += 1;
}

export function becomeLive(standing: Written): void {
  standing.heldFromGoingLive = standing.phase === 'prepared';
  standing.phase = 'live';
  standing.ticksLive = 0;
  standing.ticksAsItIs = 0;
}

/** Takes a live meeting back to resuming: nothing is sent until it is known to be going on. */
export function becomeResuming(standing: Written): void {
  standing.phase = 'resuming';
  standing.onAir = null;
  standing.heldFromGoingLive = false;
  standing.ticksAsItIs = 0;
}

export function tellOnAir(standing: Written, judged: OnAirJudgement): void {
  standing.onAir = judged;
  standing.ticksAsItIs = 0;
}

/** While live the screens are told how long the On air word has stood, whatever the link does. */
export function countAnewForAnotherLink(standing: Written): void {
  if (standing.phase !== 'live') standing.ticksAsItIs = 0;
}
