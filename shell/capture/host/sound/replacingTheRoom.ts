/** What the officer puts in the room's place: the pause, Mute and the adjournment sound. */
import type { CaptureAnswer } from '../../../shared/protocol/captureProtocol.ts';
import { TAKEN } from '../answers.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import type { Host } from '../host.ts';

export function pause(_host: Host, _under: BroadcastUnderWay): CaptureAnswer {
  return TAKEN;
}

export function endThePause(
  _host: Host,
  _under: BroadcastUnderWay,
  _startedAgain: boolean,
): CaptureAnswer {
  return TAKEN;
}

export function holdMute(_host: Host, _under: BroadcastUnderWay): CaptureAnswer {
  return TAKEN;
}

export function letGoOfMute(_host: Host, _under: BroadcastUnderWay): CaptureAnswer {
  return TAKEN;
}

export function adjournmentSoundOn(_host: Host, _under: BroadcastUnderWay): CaptureAnswer {
  return TAKEN;
}

export function adjournmentSoundOff(_host: Host, _under: BroadcastUnderWay): CaptureAnswer {
  return TAKEN;
}
