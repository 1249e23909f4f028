/**
 * What the capture host does once a second. Nothing here waits: what takes time is asked for, and
 * its answer comes in a turn of its own.
 */
import { countTheTickConnected } from './broadcast/connectionAsTold.ts';
import { countTheTickSinceTheAnswer } from './broadcast/heardFromVorbels.ts';
import type { HostBroadcast } from './broadcast/hostBroadcast.ts';
import { writeTheNotesWhenDue } from './broadcast/recordingUnderWay.ts';
import { countTheTickAsItIs } from './broadcast/standing.ts';
import { waitForTheStart } from './course/takingLive.ts';
import type { Host } from './host.ts';
import { lookForAGapInTheTicks } from './losses/gapsInTheTicks.ts';
import { lookAtTheClocks } from './losses/missedTicks.ts';
import { judgeWhatTheOfficerIsTold } from './onAir/onAirAsTold.ts';
import { askAgainForTheStartWhenDue } from './onAir/startAtVorbels.ts';
import { listTheInputsWhenDue } from './sound/listings.ts';
import { countTheTickOfThePause } from './sound/replacingTheRoom.ts';
import {
  countTheSound,
  readTheFreeBytesWhenDue,
  workOutTheWarnings,
} from './sound/soundAndWarnings.ts';
import { tellTheScreens } from './status.ts';

/** Runs before the core's tick: what it finds must be known before the link makes another try. */
export function beforeTheCoresTick(host: Host): void {
  endTheFailuresOnSound(host);
  lookForAGapInTheTicks(host);
}

/** Runs after the core's tick, whose link and counts are then this second's. */
export function tick(host: Host): void {
  lookAtTheClocks(host);
  const broadcast = host.broadcast;
  if (broadcast === null) return;
  if (broadcast.ending.because === null) tickOf(host, broadcast);
  // Told while a broadcast ends too: a capture that is stopping must not look like one that hangs.
  tellTheScreens(host);
}

function tickOf(host: Host, broadcast: HostBroadcast): void {
  countTheTickAsItIs(broadcast);
  countTheTickConnected(broadcast.connection);
  countTheTickSinceTheAnswer(broadcast.heard);
  countTheTickOfThePause(broadcast);
  waitForTheStart(host, broadcast);
  writeTheNotesWhenDue(broadcast);
  if (broadcast.phase === 'live') {
    judgeWhatTheOfficerIsTold(host, broadcast);
    askAgainForTheStartWhenDue(broadcast);
  }
  listTheInputsWhenDue(host, broadcast);
  readTheFreeBytesWhenDue(host, broadcast);
  countTheSound(host, broadcast);
  workOutTheWarnings(host, broadcast);
}

/** Runs before the core says that the input is mended, so that the log's lines keep their order. */
function endTheFailuresOnSound(host: Host): void {
  const samplesRead = host.core.status().sound?.samplesRead ?? 0;
  if (host.broadcast !== null && samplesRead > host.broadcast.sound.samplesRead) {
    host.repeatedFailures.over();
  }
}
