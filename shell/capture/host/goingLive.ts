/**
 * A prepared broadcast goes live once the meeting has started, on the word of the screens or of
 * vorbels's control row, and once Wowza has accepted it.
 */
import type { CaptureAnswer } from '../../../protocol/captureProtocol.ts';
import { SAMPLE_RATE } from '../../shared/sound/soundFormat.ts';
import { newRecordingNotes } from '../../recordings/noteOperations.ts';
import { recordingFolder, recordingId } from '../../recordings/recordingsFolder.ts';
import { MESSAGE_NOT_YET_ACCEPTED, TAKEN } from './answers.ts';
import { keepTheRecording, nothingSeenYet, writeTheNotes } from './broadcastSteps.ts';
import type { BroadcastUnderWay } from './broadcastUnderWay.ts';
import { framesNotSentBy } from './ending.ts';
import type { Host } from './host.ts';
import { theConnectionIsLost } from './onAir/link.ts';
import { judgeWhatTheOfficerIsTold } from './onAir/onAirAsTold.ts';
import { askVorbelsWhenTheBroadcastStarted } from './onAir/startAtVorbels.ts';
import { tellTheScreens } from './status.ts';

/** How long vorbels's control row is watched for the start. */
const START_DUE_TICKS = 60;

export function startAsked(host: Host, under: BroadcastUnderWay): CaptureAnswer {
  if (host.capture.sendsToATest()) {
    host.parts.log('asked to watch for the start while a test is being sent: nothing done');
    return TAKEN;
  }
  if (under.ticksSinceStartAsked !== null) return TAKEN;
  under.ticksSinceStartAsked = 0;
  under.watch.watchTheControlRow();
  host.parts.log(
    "the screens are asking vorbels to start the meeting: watching vorbels' control row",
  );
  return TAKEN;
}

/** Once a tick. The officer's Go live still acts after the watch has given up. */
export function waitForTheStart(host: Host, under: BroadcastUnderWay): void {
  if (under.ticksSinceStartAsked === null) return;
  under.ticksSinceStartAsked += 1;
  if (under.ticksSinceStartAsked < START_DUE_TICKS) return;
  under.ticksSinceStartAsked = null;
  under.watch.stopWatching();
  host.parts.log('vorbels did not show the meeting started within a minute; still sending silence');
}

export function goLive(host: Host, under: BroadcastUnderWay): CaptureAnswer {
  if (host.capture.sendsToATest()) {
    host.parts.log('asked to go live while a test is being sent: nothing done');
    return TAKEN;
  }
  if (!goLiveBecause(host, under, 'the screens say vorbels has started the meeting', 0)) {
    return { ok: false, message: MESSAGE_NOT_YET_ACCEPTED };
  }
  // vorbels told the screens of the start, and so this capture has no row that gives its time.
  askVorbelsWhenTheBroadcastStarted(under);
  return TAKEN;
}

/** False when the core did not go live. */
export function goLiveBecause(
  host: Host,
  under: BroadcastUnderWay,
  reason: string,
  alreadyGoneMilliseconds: number,
): boolean {
  // The notes begin while the core goes live, and take it from here.
  under.silenceBeforeMilliseconds = alreadyGoneMilliseconds;
  host.capture.goLive();
  if (host.capture.status().phase !== 'live') {
    host.parts.log(
      `${reason}, and the capture did not go live: Wowza has not yet accepted this broadcast`,
    );
    return false;
  }
  under.ticksSinceStartAsked = null;
  host.parts.log(`live: ${reason}`);
  under.heldFromGoingLive = true;
  under.recordingTheRoom = true;
  beLive(host, under);
  void writeTheNotes(under);
  return true;
}

/** Asked by the core from within its own going live. */
export function folderForTheRecording(host: Host): string {
  const under = host.broadcast;
  if (under === null) throw new Error('a recording was to begin with no broadcast under way');
  const { runFolder, notesClocks, log } = host.parts;
  const { council, meetingId, meetingTitle } = under.meeting;
  const id = recordingId(council, meetingId, host.parts.wallClockMilliseconds());
  const folder = recordingFolder(runFolder, id);
  const notes = newRecordingNotes(
    {
      council,
      meetingId,
      meetingTitle,
      sampleRate: SAMPLE_RATE,
      silenceBeforeMilliseconds: under.silenceBeforeMilliseconds,
    },
    notesClocks,
    host.powerEventsKnown,
  );
  keepTheRecording(host, under, id, folder, notes);
  log(`the meeting's recording goes to ${folder}, with its notes beside it`);
  return folder;
}

/** The same for a meeting that this capture takes live and for one that it carries on. */
export function beLive(host: Host, under: BroadcastUnderWay): void {
  const core = host.capture.status();
  const isConnected = core.link === 'connected';
  under.gapSeen = null;
  under.phase = 'live';
  under.ticksLive = 0;
  under.ticksAsItIs = 0;
  // What is recorded while the link is down does not reach Wowza, so that is a loss too.
  under.sinceGoingLive = nothingSeenYet(
    host.parts.monotonicMilliseconds(),
    framesNotSentBy(core),
    isConnected ? 0 : 1,
  );
  if (!isConnected && under.lost === null) theConnectionIsLost(host, under);
  under.ticksUntilTheStartIsAskedAgain = null;
  under.vorbelsStillHasTheMeeting = true;
  under.lastStreamAnswer = null;
  under.rowQuestionsBeforeGoingLive = under.watch.rowQuestionsAsked();
  under.quietConnectionRule.forget();
  under.watch.watchTheStream();
  judgeWhatTheOfficerIsTold(host, under);
  tellTheScreens(host);
}
