/** Sleeps, wakes and the computer's power events. */
import type { PowerEvent } from '../../../shared/protocol/captureProtocol.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import type { Host } from '../host.ts';

export type SleepFound = {
  readonly lostAtClock: number;
  /** Null while the computer is not yet back. */
  readonly backAtClock: number | null;
  readonly toldBy: 'suspend' | 'waking' | 'ticks';
};

export function power(_host: Host, _event: PowerEvent, _atClock: number, _number: number): void {}

export function sleepFound(_host: Host, _under: BroadcastUnderWay, _found: SleepFound): void {}

export function computerIsBack(
  _host: Host,
  _under: BroadcastUnderWay,
  _backAtClock: number,
): void {}
