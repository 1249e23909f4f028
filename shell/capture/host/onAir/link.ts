/** What the host makes of the core's own status, and of how each try to publish to Wowza ends. */
import type { LinkAsTold } from '../../../../protocol/captureProtocol.ts';
import type { BroadcastCoreStatus } from '../../core/broadcastCore.ts';
import type { PublishEnding, PublisherListener } from '../../rtmp/publishing.ts';
import type { BroadcastUnderWay } from '../broadcastUnderWay.ts';
import { broadcastIsOver, endBecause } from '../ending.ts';
import type { Host } from '../host.ts';
import { sleepFound } from '../losses/sleeps.ts';
import { linkForTheScreens, tellTheScreens } from '../status.ts';
import { judgeWhatTheOfficerIsTold } from './onAirAsTold.ts';

/** The log and the names call the broadcast core step one: it was the first to be built. */
export function stepOneSays(host: Host, said: BroadcastCoreStatus): void {
  const under = host.broadcast;
  if (under === null) return;
  if (said.phase === 'idle') {
    const reason = under.endingBecause ?? said.ended ?? 'stopped';
    void broadcastIsOver(host, under, reason, said);
    return;
  }
  const link = linkForTheScreens(said.link);
  // While resuming nothing is sent: the link can only still be closing the connection before.
  const isNews = link !== under.link && under.phase !== 'resuming';
  if (link !== null && isNews) linkChanged(host, under, link);

  const test = JSON.stringify(under.phase === 'prepared' ? said.test : null);
  if (test === under.testTold) return;
  under.testTold = test;
  tellTheScreens(host);
}

function linkChanged(host: Host, under: BroadcastUnderWay, link: LinkAsTold): void {
  const wasConnected = under.link === 'connected';
  const isEnding = under.endingBecause !== null;
  if (under.phase !== 'live') under.ticksAsItIs = 0;
  if (link === 'connected') {
    under.ticksConnected = 0;
    under.connectionCameUpOrFailed = true;
    under.quietConnectionRule.forget();
  }
  under.link = link;

  if (wasConnected && under.phase === 'live' && !isEnding) {
    under.sinceGoingLive.linkLosses += 1;
    if (under.lost === null) {
      theConnectionIsLost(host, under);
      host.parts.log(
        'the connection to Wowza was lost while live: the screens are told when it is back on air',
      );
    }
  }
  // A test takes the meeting's connection away, which shows nothing of a sleep.
  const isFoundClosed = wasConnected && !isEnding && !host.capture.sendsToATest();
  if (isFoundClosed && under.gapSeen !== null) {
    host.parts.log('the connection to Wowza is found closed after the gap in the ticks');
    const { lostAtClock, backAtClock } = under.gapSeen;
    sleepFound(host, under, { lostAtClock, backAtClock, toldBy: 'ticks' });
    return;
  }
  if (under.phase === 'live' && !isEnding) judgeWhatTheOfficerIsTold(host, under);
  tellTheScreens(host);
}

/** One loss lasts until the meeting is on air again, however often the link comes and goes. */
export function theConnectionIsLost(host: Host, under: BroadcastUnderWay): void {
  const { link, sending } = host.capture.status();
  const attempts = sending?.attempts ?? 0;
  under.lost = {
    atClock: host.parts.wallClockMilliseconds(),
    // A link that connects again at once has made the first of the loss's tries already.
    attemptsBefore: Math.max(link === 'connecting' ? attempts - 1 : attempts, 0),
  };
  under.backOnAir = null;
}

/** The listener of one try, whose end the host hears of once the link has dealt with it. */
export function watchingTheAttempt(host: Host, listener: PublisherListener): PublisherListener {
  const madeFor = host.broadcast;
  return {
    ...listener,
    ended(how) {
      listener.ended(how);
      if (madeFor !== null && host.broadcast === madeFor) attemptEnded(host, madeFor, how);
    },
  };
}

function attemptEnded(host: Host, under: BroadcastUnderWay, how: PublishEnding): void {
  if (how.how !== 'stopped') under.connectionCameUpOrFailed = true;
  if (how.how !== 'refused' || under.phase !== 'prepared' || under.endingBecause !== null) return;
  const { log } = host.parts;
  if (host.capture.sendsToATest()) {
    log(
      `Wowza refused the test (${how.refusal}): the test is over, and the broadcast goes on prepared`,
    );
  } else if (how.refusal !== 'other') {
    log(
      `Wowza refused the credential (${how.refusal}) before the meeting started: that is final, as on the tablet`,
    );
    endBecause(host, under, 'refused');
  } else if (host.capture.status().wowzaHasAccepted) {
    log(
      `Wowza refused (${how.refusal}) after it had accepted this broadcast: tried again, as a stream name it has yet to let go of passes`,
    );
  }
}
