/**
 * A prepared broadcast goes live once the meeting has started, on the word of the screens or of
 * vorbels's control row, and once Wowza has accepted it.
 */
import type { CaptureAnswer } from '../../../../protocol/captureProtocol.ts';
import { SAMPLE_RATE } from '../../../shared/sound/soundFormat.ts';
import { newRecordingNotes } from '../../../recordings/noteOperations.ts';
import { recordingId } from '../../../recordings/recordingsFolder.ts';
import { MESSAGE_NOT_YET_ACCEPTED, TAKEN } from '../answers.ts';
import { hearUntil, loseTheConnection } from '../broadcast/connectionAsTold.ts';
import { listenWhileLive } from '../broadcast/heardFromVorbels.ts';
import type { HostBroadcast, StartWatched } from '../broadcast/hostBroadcast.ts';
import { settleTheSleep } from '../broadcast/lastSleep.ts';
import {
  keepTheRecording,
  recordingWith,
  theRoomIsRecorded,
  writeTheNotes,
} from '../broadcast/recordingUnderWay.ts';
import { lookAnew, seeALossOfTheLink } from '../broadcast/seenSinceGoingLive.ts';
import { becomeLive } from '../broadcast/standing.ts';
import { framesNotSentBy } from './evidence.ts';
import type { Host } from '../host.ts';
import { judgeWhatTheOfficerIsTold } from '../onAir/onAirAsTold.ts';
import { askVorbelsWhenTheBroadcastStarted } from '../onAir/startAtVorbels.ts';
import { tellTheScreens } from '../status.ts';

/** How long vorbels's control row is watched for the start. */
const START_DUE_TICKS = 60;

export function startAsked(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  if (host.core.sendsToATest()) {
    host.parts.log('asked to watch for the start while a test is being sent: nothing done');
    return TAKEN;
  }
  const start: StartWatched = broadcast.start;
  if (start.ticksSinceAsked !== null) return TAKEN;
  start.ticksSinceAsked = 0;
  broadcast.watch.watchTheControlRow();
  host.parts.log(
    "the screens are asking vorbels to start the meeting: watching vorbels' control row",
  );
  return TAKEN;
}

/** Once a tick. The officer's Go live still acts after the watch has given up. */
export function waitForTheStart(host: Host, broadcast: HostBroadcast): void {
  const start: StartWatched = broadcast.start;
  if (start.ticksSinceAsked === null) return;
  start.ticksSinceAsked += 1;
  if (start.ticksSinceAsked < START_DUE_TICKS) return;
  start.ticksSinceAsked = null;
  broadcast.watch.stopWatching();
  host.parts.log('vorbels did not show the meeting started within a minute; still sending silence');
}

export function goLive(host: Host, broadcast: HostBroadcast): CaptureAnswer {
  if (host.core.sendsToATest()) {
    host.parts.log('asked to go live while a test is being sent: nothing done');
    return TAKEN;
  }
  if (!goLiveBecause(host, broadcast, 'the screens say vorbels has started the meeting', 0)) {
    return { ok: false, message: MESSAGE_NOT_YET_ACCEPTED };
  }
  // The screens heard of the start from vorbels, and this capture has yet to ask when it was.
  askVorbelsWhenTheBroadcastStarted(broadcast);
  return TAKEN;
}

/** False when the core did not go live. */
export function goLiveBecause(
  host: Host,
  broadcast: HostBroadcast,
  reason: string,
  alreadyGoneMilliseconds: number,
): boolean {
  // The recording's notes are made while the core goes live, and read this.
  const start: StartWatched = broadcast.start;
  start.silenceBeforeMilliseconds = alreadyGoneMilliseconds;
  host.core.goLive();
  if (host.core.status().phase !== 'live') {
    host.parts.log(
      `${reason}, and the capture did not go live: Wowza has not yet accepted this broadcast`,
    );
    return false;
  }
  start.ticksSinceAsked = null;
  host.parts.log(`live: ${reason}`);
  theRoomIsRecorded(broadcast);
  beLive(host, broadcast);
  void writeTheNotes(broadcast);
  return true;
}

/** Called by the core while it goes live. */
export function folderForTheRecording(host: Host): string {
  const broadcast = host.broadcast;
  if (broadcast === null) throw new Error('a recording was to begin with no broadcast under way');
  const { notesClocks, log } = host.parts;
  const { council, meetingId, meetingTitle } = broadcast.meeting;
  const id = recordingId(council, meetingId, host.parts.wallClockMilliseconds());
  const notes = newRecordingNotes(
    {
      council,
      meetingId,
      meetingTitle,
      sampleRate: SAMPLE_RATE,
      silenceBeforeMilliseconds: broadcast.start.silenceBeforeMilliseconds,
    },
    notesClocks,
    host.powerEventsKnown,
  );
  const recording = recordingWith(host.parts, id, notes);
  keepTheRecording(host.parts, broadcast, recording);
  log(`the meeting's recording goes to ${recording.folder}, with its notes beside it`);
  return recording.folder;
}

/** Used for a meeting that this capture takes live, and for one that it carries on. */
export function beLive(host: Host, broadcast: HostBroadcast): void {
  const coreStatus = host.core.status();
  const atClock = host.parts.wallClockMilliseconds();
  if (broadcast.phase === 'prepared') hearUntil(broadcast.connection, atClock);
  settleTheSleep(broadcast.sleep);
  becomeLive(broadcast);
  lookAnew(broadcast.sinceGoingLive, {
    atMonotonicMilliseconds: host.parts.monotonicMilliseconds(),
    framesNotSentBefore: framesNotSentBy(coreStatus),
  });
  if (coreStatus.link !== 'connected') {
    // What is recorded while the link is down does not reach Wowza, so that is a loss too.
    seeALossOfTheLink(broadcast.sinceGoingLive);
    if (broadcast.connection.lost === null)
      loseTheConnection(broadcast.connection, atClock, coreStatus);
  }
  listenWhileLive(broadcast.heard, broadcast.watch.rowQuestionsAsked());
  broadcast.watch.watchTheStream();
  judgeWhatTheOfficerIsTold(host, broadcast);
  tellTheScreens(host);
}
