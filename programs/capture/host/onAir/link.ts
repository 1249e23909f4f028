/** What the host makes of the core's own status, and of how each try to publish to Wowza ends. */
import type { LinkAsTold } from '../../../../protocol/captureProtocol.ts';
import type { BroadcastCoreStatus } from '../../core/broadcastCoreParts.ts';
import type { PublishEnding, PublisherListener } from '../../rtmp/publishing.ts';
import {
  aTryHasFailed,
  loseTheConnection,
  tellOfTheLink,
  tellOfTheTest,
} from '../broadcast/connectionAsTold.ts';
import { listenForANewConnection } from '../broadcast/heardFromVorbels.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import { seeALossOfTheLink } from '../broadcast/seenSinceGoingLive.ts';
import { countAnewForAnotherLink } from '../broadcast/standing.ts';
import { closeTheBroadcast, endBecause } from '../course/ending.ts';
import type { Host } from '../host.ts';
import { sleepFound } from '../losses/sleeps.ts';
import { judgeWhatTheOfficerIsTold } from './onAirAsTold.ts';
import { linkForTheScreens, tellTheScreens } from '../status.ts';

/**
 * Status that comes with no broadcast under way is dropped. An idle core closes the broadcast. In
 * other phases the link is compared with the one last told, so linkChanged runs on a change and
 * not on each repeated status.
 */
export function coreSays(host: Host, said: BroadcastCoreStatus): void {
  const broadcast = host.broadcast;
  if (broadcast === null) return;
  if (said.phase === 'idle') {
    // A reason the host has already set for the ending wins over the one the core gives; 'stopped'
    // is left for when neither has one.
    const reason = broadcast.ending.because ?? said.ended ?? 'stopped';
    void closeTheBroadcast(host, broadcast, reason, said);
    return;
  }
  const link = linkForTheScreens(said.link);
  // While resuming nothing is sent: the link can only still be closing the connection before.
  const isNews = link !== broadcast.connection.link && broadcast.phase !== 'resuming';
  // A null link changes nothing: the link last told stays as it was.
  if (link !== null && isNews) linkChanged(host, broadcast, link);

  // Outside the prepared phase null is told in place of the core's test, whatever the status
  // holds.
  const test = broadcast.phase === 'prepared' ? said.test : null;
  if (tellOfTheTest(broadcast.connection, test)) tellTheScreens(host);
}

/**
 * The caller has checked that the link differs from the one before, so wasConnected here means
 * that a connection has just been left. Both flags are read before tellOfTheLink is given the new
 * link.
 */
function linkChanged(host: Host, broadcast: HostBroadcast, link: LinkAsTold): void {
  const wasConnected = broadcast.connection.link === 'connected';
  const isEnding = broadcast.ending.because !== null;
  countAnewForAnotherLink(broadcast);
  if (link === 'connected') listenForANewConnection(broadcast.heard);
  tellOfTheLink(broadcast.connection, link);

  if (wasConnected && broadcast.phase === 'live' && !isEnding) {
    seeALossOfTheLink(broadcast.sinceGoingLive);
    // A loss lasts until the meeting is judged on air again, not until the link is up. If the link
    // comes back and drops once more before that, the drop is seen as another loss of the link,
    // but the moment of the first one stands.
    if (broadcast.connection.lost === null) {
      loseTheConnection(
        broadcast.connection,
        host.parts.wallClockMilliseconds(),
        host.core.status(),
      );
      host.parts.log(
        'the connection to Wowza was lost while live: the screens are told when it is back on air',
      );
    }
  }
  // A test takes the meeting's connection away, which is no sign of a sleep.
  const isFoundClosed = wasConnected && !isEnding && !host.core.sendsToATest();
  // Only a gap already suspected from the ticks turns a closed connection into a sleep. The return
  // leaves the rest to sleepFound: no judging and no telling of the screens is done here.
  if (isFoundClosed && broadcast.sleep.state === 'suspected') {
    host.parts.log('the connection to Wowza is found closed after the gap in the ticks');
    const { lostAtClock, backAtClock } = broadcast.sleep;
    sleepFound(host, broadcast, { lostAtClock, backAtClock, toldBy: 'ticks' });
    return;
  }
  // The judging comes before the telling, so that the screens get the status that belongs to the
  // new link.
  if (broadcast.phase === 'live' && !isEnding) judgeWhatTheOfficerIsTold(host, broadcast);
  tellTheScreens(host);
}

/** Lets the host hear of a try's end too, once the link has dealt with it. */
export function watchingTheAttempt(host: Host, listener: PublisherListener): PublisherListener {
  // The broadcast is remembered as the listener is made. A try that ends after its broadcast has
  // given way to another is then not counted against the new one.
  const madeFor = host.broadcast;
  return {
    ...listener,
    ended(how) {
      // The wrapped listener hears of it first, so attemptEnded finds the core's status as that
      // listener left it.
      listener.ended(how);
      if (madeFor !== null && host.broadcast === madeFor) attemptEnded(host, madeFor, how);
    },
  };
}

function attemptEnded(host: Host, broadcast: HostBroadcast, how: PublishEnding): void {
  // A try that was stopped is no failure; every other ending counts as one, also while live or
  // ending.
  if (how.how !== 'stopped') aTryHasFailed(broadcast.connection);
  if (how.how !== 'refused' || broadcast.phase !== 'prepared' || broadcast.ending.because !== null)
    return;
  const { log } = host.parts;
  // The test is asked about first: a refused test would otherwise reach the branch below and end a
  // broadcast that is only prepared.
  if (host.core.sendsToATest()) {
    log(
      `Wowza refused the test (${how.refusal}): the test is over, and the broadcast goes on prepared`,
    );
  } else if (how.refusal !== 'other') {
    log(
      `Wowza refused the credential (${how.refusal}) before the meeting started: that is final, as on the tablet`,
    );
    endBecause(host, broadcast, 'refused');
  } else if (host.core.status().wowzaHasAccepted) {
    // A refusal of kind 'other' ends nothing here. It is logged if Wowza had accepted this
    // broadcast before, and passed over in silence if not.
    log(
      `Wowza refused (${how.refusal}) after it had accepted this broadcast: tried again, as a stream name it has yet to let go of passes`,
    );
  }
}
