/** Counts the sound of each tick, and works out what the officer is warned of. */
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import type { Host } from '../host.ts';

export function countTheSound(_host: Host, _under: BroadcastUnderWay): void {}

export function workOutTheWarnings(_host: Host, _under: BroadcastUnderWay): void {}

export function readTheRoomOnTheDisk(_host: Host, _under: BroadcastUnderWay): void {}

export function readTheRoomOnTheDiskWhenDue(_host: Host, _under: BroadcastUnderWay): void {}
